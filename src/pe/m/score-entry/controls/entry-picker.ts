/*
 * Finds and orders the students who can be picked next, and asks what to do with unsaved input
 * before a switch. Filtering drops students by key, matches the query against name, number and
 * initials, then sorts what is left. Sorting and searching share the same initials, taken from the
 * roster row first, then from a Latin name, and last from the pinyin source passed in.
 */
import { publish } from '../../../../kit/publish.ts'
import { PE_PINYIN, type Pinyin } from '../pinyin/pinyin.ts'

/** What the picker reads of a roster row. */
export interface PickerStudent {
  student_uid?: string | number | undefined
  id?: string | number | undefined
  name?: string | undefined
  student_number?: string | number | undefined
  /** Initials that the computer sends along, under one of these names. */
  pinyin_initials?: unknown
  name_initials?: unknown
  nameInitials?: unknown
}

export type StudentSort = 'number' | 'name' | 'initial'

/**
 * Both options may be left out: then everybody is allowed and the order is by number.
 */
export interface CandidateOptions {
  /** When given, nobody else is a candidate. */
  allowedIds?: readonly string[] | undefined
  sort?: StudentSort | undefined
}

export type SwitchAnswer = 'keep' | 'save' | 'discard'

type AskSheet = (
  title: string,
  actions: readonly { k: SwitchAnswer; label: string; tone?: string }[],
) => Promise<string | null | undefined>

/** The rules by which a page finds the student whose result comes next. */
export interface EntryPicker {
  /** The student's identity in the page. */
  key(student: PickerStudent): string
  initialsOf(student: PickerStudent): string
  compareStudents(a: PickerStudent, b: PickerStudent, sort?: StudentSort): number
  /** Who may be picked and fits the query, sorted; students that compare equal keep their order. */
  filterCandidates<Student extends PickerStudent>(
    students: readonly Student[],
    taken: readonly string[],
    query: string,
    options?: CandidateOptions,
  ): Student[]
  /** Asks what becomes of input that is not saved, before another student is picked; nothing: stay. */
  confirmStudentSwitch(
    sheet: AskSheet,
    owned: boolean,
    keepDraft?: boolean,
  ): Promise<SwitchAnswer | undefined>
}

const byName = new Intl.Collator('zh-Hans-CN-u-co-pinyin').compare
/**
 * Compares digits by value, so 2 comes before 10 and 012 after it.
 */
const byNumber = new Intl.Collator('zh-CN', { numeric: true }).compare
const byText = new Intl.Collator().compare

export function createEntryPicker(pinyin: Pick<Pinyin, 'initialsOf'>): EntryPicker {
  function initialsOf(student: PickerStudent): string {
    // The first filled member wins. If it is not a string or holds no Latin letters, the name
    // decides instead.
    const sent = student.pinyin_initials || student.name_initials || student.nameInitials
    const letters = lettersIn(typeof sent === 'string' ? sent : '')
    if (letters) return letters
    const name = student.name ?? ''
    // A Latin name counts with all its letters, so `Tom Li` gives `tomli` and not `tl`. An empty
    // name does not match the pattern and goes to the pinyin source.
    return /^[a-z\s.·-]+$/i.test(name) ? lettersIn(name) : pinyin.initialsOf(name)
  }

  function compareStudents(a: PickerStudent, b: PickerStudent, sort?: StudentSort): number {
    const first =
      sort === 'name'
        ? byName(a.name ?? '', b.name ?? '')
        : sort === 'initial'
          ? byText(initialsOf(a), initialsOf(b))
          : 0
    // Number order also settles ties in the other two sorts, such as students whose initials are
    // still empty.
    return first || compareNumbers(a, b)
  }

  return {
    key: keyOf,
    initialsOf,
    compareStudents,
    filterCandidates(students, taken, query, { allowedIds, sort } = {}) {
      const wanted = query.trim().toLowerCase()
      const gone = new Set(taken)
      // An empty list allows nobody; only a missing one lifts the limit.
      const allowed = allowedIds && new Set(allowedIds)
      // The filter makes a new array, so the sort leaves the caller's roster in its own order.
      return students
        .filter((student) => {
          const key = keyOf(student)
          if (gone.has(key) || (allowed && !allowed.has(key))) return false
          return (
            !wanted ||
            (student.name ?? '').toLowerCase().includes(wanted) ||
            numberOf(student).toLowerCase().includes(wanted) ||
            initialsOf(student).includes(wanted)
          )
        })
        .sort((a, b) => compareStudents(a, b, sort))
    },
    async confirmStudentSwitch(sheet, owned, keepDraft = false) {
      const keep = keepDraft
        ? { k: 'keep' as const, label: '保留草稿并换人' }
        : { k: 'save' as const, label: '保存后换人' }
      const discard = { k: 'discard' as const, label: '放弃本次成绩', tone: 'bad' }
      const answer = await sheet(
        owned ? '当前学生还有未保存的成绩' : '旧草稿尚未确认属于哪位学生',
        owned ? [keep, discard] : [discard],
      )
      // Only a key that was offered passes. Closing the sheet, or `save` while the draft choice
      // was shown, gives `undefined`, and the page stays with the student.
      return answer === 'discard' || (owned && answer === keep.k) ? answer : undefined
    },
  }
}

function compareNumbers(a: PickerStudent, b: PickerStudent): number {
  const [one, other] = [numberOf(a), numberOf(b)]
  // A student without a number goes after those with one. Two without compare as 0, and the stable
  // sort then keeps their roster order.
  if (!one || !other) return Number(!one) - Number(!other)
  return byNumber(one, other) || byName(a.name ?? '', b.name ?? '') || byText(keyOf(a), keyOf(b))
}

function keyOf(student: PickerStudent): string {
  // An empty or zero id falls through to the next member. Entries in `taken` and `allowedIds` must
  // be these same keys, as strings.
  return String(student.student_uid || student.id || student.name || '')
}

function numberOf(student: PickerStudent): string {
  // A numeric 0 is kept as `0`; only a missing or blank number becomes empty.
  return String(student.student_number ?? '').trim()
}

function lettersIn(text: string): string {
  return text.replace(/[^a-z]/gi, '').toLowerCase()
}

export const PE_ENTRY_PICKER = publish('PE_ENTRY_PICKER', createEntryPicker(PE_PINYIN))
