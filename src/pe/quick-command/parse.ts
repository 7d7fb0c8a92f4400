import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { addDays, dayOf, timeOrNow } from '../points/days.ts'
import type { ParseResult, QuickAction, StudentAction, StudentSlot } from './command.ts'
import { commandOf } from './confirm-card.ts'
import { HINT_LINES } from './examples.ts'
import { freshId } from './fresh-id.ts'
import { resolveStudent, splitStudent } from './names.ts'
import type { QuickContext, QuickRosterEntry } from './roster.ts'
import { readSentence, type Sentence } from './sentences.ts'
import { timerFor } from './timers.ts'
import { classPoints, matchClass } from './whole-class.ts'

interface Reading extends QuickContext {
  /** The sentence as it was typed. */
  input: string
  students: QuickRosterEntry[]
  now: Date
}

type About<Form> = Extract<Sentence, { form: Form }>

const DENIAL = /(?:没有?|未|不)$/
/** 没什么进步, 没有明显进步: here the denial does not stand last. */
const DENIED_GROWTH = /[没未]/
const REASON_LEAD_INS = /^(?:因为|因|由于|在|的|表现好|表现)+/
const PROJECT_LEAD_INS = /^[的在]+/

/** What a sentence asks for: a command to confirm, one that waits for its student, or a refusal. Writes nothing. */
export function parse(input: unknown, context?: QuickContext | null): ParseResult {
  const said = trimmed(input).replace(/\s/g, '')
  if (!said) return notUnderstood('empty')
  const sentence = readSentence(said)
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
  if (endsInDenial(sentence.who, reading)) return notUnderstood()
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

/** In 王浩宇没到 the patterns take the 没 for part of the name, and would mark him present. */
function endsInDenial(who: string, { students }: Reading): boolean {
  return DENIAL.test(who) && !students.some((student) => trimmed(student.name) === who)
}

function needStudent(
  name: string,
  reading: Reading,
  actionFor: (slot: StudentSlot) => StudentAction,
): ParseResult {
  const found = resolveStudent(name, reading.students, reading.matcher)
  if (found.status === 'ok') return executable(actionFor(found))
  const candidates = found.status === 'ambiguous' ? found.candidates : []
  return parked(actionFor({ status: found.status, raw: name }), name, reading, candidates)
}

function points({ who, delta }: About<'points'>, reading: Reading): ParseResult {
  const className = matchClass(who, reading)
  if (className !== undefined) return classPoints(className, delta, reading)
  const split = splitStudent(who, reading.students, reading.matcher)
  if (!split)
    return parked(
      { type: 'behavior', student: { status: 'none', raw: who }, delta, reason: '' },
      who,
      reading,
    )
  return executable({
    type: 'behavior',
    student: { status: 'ok', student: split.student },
    delta,
    reason: split.rest.replace(REASON_LEAD_INS, '') || '课堂表现',
  })
}

function growth({ who, dir }: About<'growth'>, reading: Reading): ParseResult {
  const split = splitStudent(who, reading.students, reading.matcher)
  if (DENIED_GROWTH.test(split?.rest ?? who)) return notUnderstood()
  if (!split)
    return parked({ type: 'growth', student: { status: 'none', raw: who }, dir, project: '' }, who, reading)
  return executable({
    type: 'growth',
    student: { status: 'ok', student: split.student },
    dir,
    project: split.rest.replace(PROJECT_LEAD_INS, '') || '综合表现',
    date: dayOf(reading.now),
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
