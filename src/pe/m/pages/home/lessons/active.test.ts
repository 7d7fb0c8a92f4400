/*
 * Tests which lesson a visit to the home page begins with, and when an entered one is dropped.
 * Each visit opens a new tab on one test phone, so visits share storage and a clock that the tests
 * set by hand, and what one page keeps the next can find.
 */
import { expect, it } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { createContext, type LessonContext, withLesson } from '../../../shell/lessons/resolution.ts'
import { createActiveLesson, keptLesson } from './active.ts'

const MONDAY = '2026-09-07'
/**
 * Has to equal the key in active.ts, since the tests fill and inspect the storage directly.
 */
const KEY = 'pe-m-current-lesson.v1'
const entry = (id: string, classId: string) => ({
  id,
  weekday: 1,
  startTime: `${id}:00`,
  endTime: `${id}:45`,
  classId,
  className: `${classId}班`,
})
/**
 * Class 7 has lessons at 8 and at 14, with class 8 in between at 9. So 09:10 tries another class's
 * lesson, and 14:00 the next one of the same class.
 */
const config: HubConfig = {
  ok: true,
  owner: { accountId: 'a1', workspaceId: 's1' },
  schedule: [entry('8', '7'), entry('9', '8'), entry('14', '7')],
}

function lessonOf(id: string, classId: string, date = MONDAY): LessonContext {
  const lesson = createContext(config, date, entry(id, classId), classId, `p${classId}`)
  // Stops the run at once if the timetable and the wanted lesson do not fit together, instead of
  // testing with undefined.
  if (!lesson) throw new Error('no lesson')
  return lesson
}

const own = lessonOf('8', '7')
const others = lessonOf('9', '8')
/**
 * The same timetable entry one week earlier: only the date tells it from `own`.
 */
const lastWeeks = lessonOf('8', '7', '2026-08-31')

const HOME = 'https://school.test/pe/m/index.html'
const at = (clock: string) => new Date(`${MONDAY}T${clock}`).getTime()

function phoneAt(clock: string, local: Record<string, string> = {}) {
  const phone = testPhone({ local })
  phone.clock.setWall(at(clock))
  return phone
}

function visit(phone: ReturnType<typeof testPhone>, address = HOME) {
  const { env } = phone.openTab({ address })
  // Keys pass through unchanged, so that KEY finds what the page has stored.
  const hub = { ownedKey: (key: string) => key, localDate: () => localDate(env.clock) }
  const scope = { classId: '7', className: '7班', peClassId: 'p7' }
  return createActiveLesson({ env, hub, config, kept: keptLesson({ env, hub }), scope })
}

it.each<[string, { given?: LessonContext; kept?: LessonContext }, string | undefined, boolean]>([
  ['the lesson in the address', { given: own, kept: others }, '8', true],
  ['the kept one without it', { kept: own }, '8', true],
  [
    'none when the address names another class’s, and the kept one stays',
    { given: others, kept: own },
    undefined,
    true,
  ],
  ['none when the kept one is another class’s', { kept: others }, undefined, false],
  ['none when the kept one is of another day', { kept: lastWeeks }, undefined, false],
])('begins with %s', (_, { given, kept }, expected, stays) => {
  const phone = phoneAt('08:10', kept ? { [KEY]: JSON.stringify(kept) } : {})
  const { lesson } = visit(phone, withLesson(HOME, given))
  expect([lesson.value?.scheduleId, phone.storage.has(KEY)]).toEqual([expected, stays])
})

// The time of entry decides. Entered at 08:05, the lesson gives way at 14:00 because 14:00 is
// later than 08:05; entered at 14:01 it stays, as the other lesson had already begun.
it.each([
  ['goes on while another class has its lesson', '08:05', '09:10', '8'],
  ['ends when its class has begun the next one', '08:05', '14:00', undefined],
  ['stays when it was entered again since', '14:01', '14:30', '8'],
])('an entered lesson %s', (_, entered, now, expected) => {
  const phone = phoneAt(entered)
  const home = visit(phone, withLesson(HOME, own))
  home.take(own)
  phone.clock.setWall(at(now))
  // Opened without a lesson in its address, so it can only go by what the first page left in
  // storage.
  const later = visit(phone)
  home.check()
  expect([home, later].map(({ lesson }) => lesson.value?.scheduleId)).toEqual([expected, expected])
  expect(phone.storage.has(KEY)).toBe(expected !== undefined)
})

it('a page that was left open with an earlier lesson does not drop the one that another page has entered', () => {
  const phone = phoneAt('08:05')
  const [open, other] = [visit(phone), visit(phone)]
  open.take(own)
  phone.clock.setWall(at('14:01'))
  const next = lessonOf('14', '7')
  other.take(next)
  // The open page sees its own lesson followed and lets go of it, but the storage now holds
  // `next`, which it must leave alone.
  open.check()
  expect([open, visit(phone)].map(({ lesson }) => lesson.value)).toEqual([undefined, next])
})
