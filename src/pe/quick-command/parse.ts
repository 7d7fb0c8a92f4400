import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { addDays, dayOf, timeOrNow } from '../points/days.ts'
import type { ParseResult, QuickAction, StudentAction, StudentSlot } from './command.ts'
import { commandOf } from './confirm-card.ts'
import { HINT_LINES } from './examples.ts'
import { freshId } from './fresh-id.ts'
import { besideNames, goesOnWithName, namedFirst, studentIn } from './names.ts'
import type { QuickContext, QuickRosterEntry } from './roster.ts'
import { projectIn, readSentence, reasonIn, type Sentence } from './sentences.ts'
import { timerFor } from './timers.ts'
import { classPoints, matchClass } from './whole-class.ts'

interface Reading extends QuickContext {
  /** The sentence as it was typed. */
  input: string
  students: QuickRosterEntry[]
  now: Date
}

type About<Form> = Extract<Sentence, { form: Form }>

/** Beside a name these deny the rest, or tell of another day or person: 甲不能, 甲明天, 甲和乙, 甲妈妈. */
const OTHER_DAY_OR_PERSON = /[不没未别除和跟与妈爸天]|取消|同桌/
const OTHERWISE: Record<Exclude<Sentence['form'], 'timer'>, RegExp> = {
  leave: OTHER_DAY_OR_PERSON,
  attendance: OTHER_DAY_OR_PERSON,
  adaptation: OTHER_DAY_OR_PERSON,
  // A reason may hold a denial, as in 不认真, but not end in one.
  points: /(?:没有?|未|不(?:能|要|用|该|应该|可以)?)$/,
  // 没什么进步, 没有明显进步: here the denial does not stand last.
  // 有待提高 and 不再下降 tell of no change.
  growth: /[没未]|不(?:能|要|用|该|应该|可以)?$|有待|(?:需要?|继续|不再)(?:进一步|明显)?$/,
}

const UNWELL = /不太?舒服|不适/g

/** Nobody gives a reason for being there: other words than these tell of something else, as in 快到了 or 奶奶来了. */
const BESIDE_PRESENT = new RegExp(
  [
    '已经?|刚[刚才]?|也|都|又|回|终于|后来|病好了?|[按准]时|提前|正常|全勤|[签报]',
    '现在|早[上就早]?|[上中下]午|今[日早]|[本这]节课|第.节课|体育课|第.个|最后(?:一个)?',
    '同学|小朋友|学生|(?:我们?|[初高一二三四五六七八九十\\d年级()（）]+)班|的|[\\s，,]',
  ].join('|'),
  'g',
)

/** What a sentence asks for: a command to confirm, one that waits for its student, or a refusal. Writes nothing. */
export function parse(input: unknown, context?: QuickContext | null): ParseResult {
  const said = trimmed(input).replace(/\s/g, '')
  if (!said) return notUnderstood('empty')
  // Keyboards that listen close a sentence.
  const sentence = readSentence(said.replace(/[。！？]+$/, ''))
  if (!sentence) return notUnderstood()
  if (sentence.form === 'timer') {
    const timer = timerFor(sentence.word)
    return timer ? executable(timer) : notUnderstood()
  }

  const reading = {
    ...context,
    input: trimmed(input),
    students: mapsIn(context?.students),
    now: timeOrNow(context?.now),
  }
  if (meansOtherwise(sentence, reading)) return notUnderstood()
  const date = dayOf(reading.now)
  switch (sentence.form) {
    case 'leave': {
      const { who, days } = sentence
      const endDate = addDays(reading.now, days - 1)
      return needStudent(who, reading, (student) => ({ type: 'leave', student, days, date, endDate }))
    }
    case 'attendance': {
      const { who, status, reason } = sentence
      return needStudent(who, reading, (student) => ({ type: 'attendance', student, status, reason, date }))
    }
    case 'adaptation': {
      const { who, word } = sentence
      return needStudent(who, reading, (student) => ({ type: 'peadapt', student, word, date }))
    }
    case 'points':
      return points(sentence, reading)
    case 'growth':
      return growth(sentence, reading)
  }
}

/** The patterns take whatever stands around a name for a part of it: 王浩宇没到 would mark him present. */
function meansOtherwise(sentence: Exclude<Sentence, About<'timer'>>, reading: Reading): boolean {
  const said = sentence.who.replaceAll('今天', '')
  const beside = (words: string) => besideNames(words, reading.students, reading.matcher)
  if (sentence.form === 'attendance' && sentence.status === '到') {
    const others = beside(said)
    // Where nobody is named, the teacher is asked who is meant.
    if (others !== said && others.replace(BESIDE_PRESENT, '')) return true
  }
  const isOtherwise = (words: string) => OTHERWISE[sentence.form].test(words)
  const claimed = said.replace(UNWELL, '')
  return isOtherwise(claimed) && isOtherwise(beside(claimed))
}

function needStudent(
  name: string,
  reading: Reading,
  actionFor: (slot: StudentSlot) => StudentAction,
): ParseResult {
  const found = studentIn(name, reading.students, reading.matcher)
  if (found.status === 'ok') return executable(actionFor(found))
  const candidates = found.status === 'ambiguous' ? found.candidates : []
  return parked(actionFor({ status: found.status, raw: name }), name, reading, candidates)
}

/** For a name with more words behind it; they are read only once it is known where the name ends. */
function needStudentAndWords(
  who: string,
  reading: Reading,
  actionFor: (slot: StudentSlot, words?: string) => StudentAction,
): ParseResult {
  const first = namedFirst(who, reading.students, reading.matcher)
  if (first && goesOnWithName(first, reading.students, reading.matcher)) return notUnderstood()
  if (first?.found.status !== 'ok') return parked(actionFor({ status: 'none', raw: who }), who, reading)
  return executable(actionFor(first.found, first.rest))
}

function points({ who, delta }: About<'points'>, reading: Reading): ParseResult {
  const className = matchClass(who, reading)
  if (className !== undefined) return classPoints(className, delta, reading)
  return needStudentAndWords(who, reading, (student, words) => {
    const reason = words === undefined ? '' : reasonIn(words)
    return { type: 'behavior', student, delta, reason }
  })
}

function growth({ who, dir }: About<'growth'>, reading: Reading): ParseResult {
  return needStudentAndWords(who, reading, (student, words) => {
    if (words === undefined) return { type: 'growth', student, dir, project: '' }
    return { type: 'growth', student, dir, project: projectIn(words), date: dayOf(reading.now) }
  })
}

function executable(action: QuickAction): ParseResult {
  return { ok: true, cmd: commandOf(action) }
}

function parked(
  action: StudentAction,
  rawName: string,
  { input, now }: Reading,
  candidates: QuickRosterEntry[] = [],
): ParseResult {
  return {
    ok: false,
    reason: candidates.length ? 'ambiguous' : 'no_student',
    pending: { id: freshId('pd', now), text: input, rawName, cmd: commandOf(action), candidates },
  }
}

function notUnderstood(reason: 'empty' | 'no_match' = 'no_match'): ParseResult {
  return { ok: false, reason, hint: HINT_LINES() }
}
