/*
 * Turns one sentence into a command to confirm, a parked command or a refusal. The sentence is
 * first matched against fixed patterns, then its name part is looked up in the roster, and
 * sentences that mean something else are turned away before an action is built. Attendance, leave
 * and health need only a student, while points and growth also read the words behind the name. The
 * branches share one `Reading`, so they all work with the same mentions and the same moment.
 */
import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { addDays, dayOf, timeOrNow } from '../points/days.ts'
import type { ParseResult, QuickAction, StudentAction, StudentSlot } from './command.ts'
import { commandOf } from './confirm-card.ts'
import { HINT_LINES } from './examples.ts'
import { freshId } from './fresh-id.ts'
import { type Mentions, mentionsIn } from './mentions.ts'
import { beginsWithName, meansOtherwise } from './otherwise.ts'
import type { QuickContext, QuickRosterEntry } from './roster.ts'
import { projectIn, readSentence, reasonIn, type Sentence } from './sentences.ts'
import { timerFor } from './timers.ts'
import { classPoints, matchClass, ofNamedClass } from './whole-class.ts'

interface Reading extends QuickContext {
  /** The sentence as it was typed. */
  input: string
  students: QuickRosterEntry[]
  mentions: Mentions
  now: Date
}

type About<Form> = Extract<Sentence, { form: Form }>

/** What a sentence asks for: a command to confirm, one that waits for its student, or a refusal. Writes nothing. */
export function parse(input: unknown, context?: QuickContext | null): ParseResult {
  // The patterns have to match the whole sentence and allow no white space, so 王浩宇 请假两天 is read as
  // 王浩宇请假两天. The typed form is kept for `input`.
  const said = trimmed(input).replace(/\s/g, '')
  if (!said) return notUnderstood('empty')
  // Keyboards that listen close a sentence.
  const sentence = readSentence(said.replace(/[。！？]+$/, ''))
  if (!sentence) return notUnderstood()
  // Timers need no roster. An unknown word ends here and is not tried as another form.
  if (sentence.form === 'timer') {
    const timer = timerFor(sentence.word)
    return timer ? executable(timer) : notUnderstood()
  }

  const students = mapsIn(context?.students)
  // A day or lesson in the reason for points, as in 上节课没来扣1分, does not move the booking, so only
  // the other forms take it into account.
  const daysCount = sentence.form !== 'points' && sentence.form !== 'growth'
  const mentions = mentionsIn(sentence.who, students, context?.matcher, daysCount)
  // This has to come before the switch, since the student helpers below can only execute or park.
  if (meansOtherwise(sentence, mentions.beside)) return notUnderstood()
  // The context is spread first so that the cleaned values replace its own.
  const reading = { ...context, input: trimmed(input), students, mentions, now: timeOrNow(context?.now) }
  const date = dayOf(reading.now)
  switch (sentence.form) {
    case 'leave': {
      const { who, days } = sentence
      // The first day counts, so two days from 30 September end on 1 October.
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

function needStudent(
  name: string,
  reading: Reading,
  actionFor: (slot: StudentSlot) => StudentAction,
): ParseResult {
  const found = ofNamedClass(reading.mentions.found, reading.mentions.before, reading)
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
  const { before, rest, beside } = reading.mentions
  const first = ofNamedClass(reading.mentions.first, before, reading)
  if (first.status !== 'ok' || !beginsWithName(beside)) {
    // No candidates are passed, even when two students share the name. The whole of `who` is kept
    // as raw text, so the words can be split off after a student is picked.
    return parked(actionFor({ status: 'none', raw: who }), who, reading)
  }
  return executable(actionFor(first, rest))
}

function points({ who, delta }: About<'points'>, reading: Reading): ParseResult {
  // Classes are tried first; only a text that names none is read as a student.
  const className = matchClass(who, reading)
  if (className !== undefined) return classPoints(className, delta, reading)
  return needStudentAndWords(who, reading, (student, words) => {
    // `undefined` means the words are not known yet and the reason stays empty. An empty text
    // means there were none, and `reasonIn` then gives 课堂表现.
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
