import { listOf, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../../hub/records.ts'

/** A class that the configuration names, in its list of classes or on a student. The id may be empty. */
export interface ClassChoice {
  key: string
  name: string
  id: string
}

/** What became of the class that was asked for. */
export type ClassSelection =
  /** None or several of the choices fit. */
  | { state: 'invalid'; choice?: undefined; students: readonly [] }
  /** It is uncertain who belongs to the class. */
  | { state: 'blocked'; choice: ClassChoice; students: readonly [] }
  | { state: 'valid'; choice: ClassChoice; students: readonly StudentRow[] }

type Source = Pick<HubConfig, 'classes' | 'students'>

/** Every class once, by name and then by id. */
export function classChoices({ classes, students }: Source): ClassChoice[] {
  const choices = new Map<string, ClassChoice>()
  const add = (name: string, id: string) => {
    const key = id ? `id:${id}` : `name:${name}`
    if (name && !choices.has(key)) choices.set(key, { key, name, id })
  }
  for (const row of listOf(classes)) add(textOf(row.name || row.className), textOf(row.id || row.class_id))
  for (const student of listOf(students)) add(classNameOf(student), textOf(student.classId))
  return [...choices.values()].sort((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id))
}

/** The one class of this id (and name, when one is given), or of this name, with its students. */
export function selectClass(
  config: Source,
  { name, id }: { name: string; id: string },
  choices: readonly ClassChoice[] = classChoices(config),
): ClassSelection {
  const [choice, another] = choices.filter((each) =>
    id ? each.id === id && (!name || each.name === name) : each.name === name,
  )
  if (!choice || another) return { state: 'invalid', students: [] }
  const students = listOf(config.students)
  if (choice.id && students.some((student) => contradicts(student, choice))) {
    return { state: 'blocked', choice, students: [] }
  }
  return { state: 'valid', choice, students: students.filter((student) => belongsTo(student, choice)) }
}

function belongsTo(student: StudentRow, { name, id }: ClassChoice): boolean {
  return id ? textOf(student.classId) === id : classNameOf(student) === name
}

/** The student carries the class's name without an id, or its id under another name. */
function contradicts(student: StudentRow, { name, id }: ClassChoice): boolean {
  const [ownName, ownId] = [textOf(student.className), textOf(student.classId)]
  return ownId ? ownId === id && ownName !== '' && ownName !== name : ownName === name
}

const classNameOf = ({ className, classId }: StudentRow) => textOf(className) || textOf(classId)
