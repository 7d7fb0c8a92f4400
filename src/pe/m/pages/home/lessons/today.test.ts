/*
 * Checks the lesson rules against one small timetable: the day's rows, the match between lesson
 * and class, the timing of prompts, the actions offered and the refusal to open an unclear class.
 * The cases share one config and change it by spreading, which replaces a member whole and leaves
 * the shared object as it was. Time and storage come from a test phone, so a prompt can be
 * followed through the minutes and across a reload.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { findHomeClass, homeClasses } from '../classes/classes.ts'
import type { HomeContext } from '../context.ts'
import { lessonClassOf } from './class.ts'
import type { DayClock } from './day-clock.ts'
import { takeLessonClass } from './entry.ts'
import { promptView } from './prompt-view.ts'
import { createLessonReminders, dueLesson } from './reminders.ts'
import { lessonDay } from './rows.ts'

/**
 * Must be a Monday, for the lessons below have weekday 1 unless they say otherwise.
 */
const MONDAY = '2026-09-07'

const student = (classId: string, className: string) => ({ student_uid: '', name: '', classId, className })
/**
 * The period is taken from the id, so 'l2' is period 2. The class is 三班 unless overridden.
 */
const lesson = (id: string, startTime: string, endTime: string, more: object = {}) => ({
  id,
  weekday: 1,
  period: Number(id.slice(1)),
  startTime,
  endTime,
  classId: '3',
  className: '三班',
  ...more,
})

/**
 * On Monday l1 and l2 take place, l3 is cancelled, and l4 comes over from Tuesday at 16:00. 三班 has
 * one of three lessons done, so lesson 2 is the one to suggest. The time of the cancellation is
 * built from local parts, month 8 being September, so that 20:15 is expected in whatever zone the
 * test runs.
 */
const config = {
  ok: true,
  students: [student('3', '三班'), student('3', '三班'), student('4', '四班')],
  classes: [
    { id: '3', name: '三班' },
    { id: '4', name: '四班' },
  ],
  peClasses: [{ peClassId: 'p3', rosterClassId: '3', name: '三班' }],
  classProgress: [
    {
      rosterClassId: '3',
      peClassId: 'p3',
      doneLessons: 1,
      totalLessons: 3,
      lessons: [{ no: 2, content: '起跳' }],
    },
  ],
  schedule: [
    lesson('l1', '8:50', '9:45'),
    lesson('l2', '10:05', '10:50'),
    lesson('l3', '14:00', '14:40', { classId: '4', className: '四班' }),
    lesson('l4', '15:00', '15:40', { weekday: 2 }),
  ],
  scheduleOverrides: [
    { type: 'cancel', date: MONDAY, lesson_id: 'l3', created_at: new Date(2026, 8, 6, 20, 15).toISOString() },
    {
      type: 'move',
      date: '2026-09-08',
      lesson_id: 'l4',
      to_date: MONDAY,
      to_start: '16:00',
      to_end: '16:40',
    },
  ],
} satisfies HubConfig

test('the day shows what is over, what comes next, what was moved and what is off', () => {
  // At 10:00 the lesson that ended at 9:45 is past. Compared as text, '9:45' would come after
  // '10:00', so this also holds the code to comparing minutes.
  const { lessons, exceptions } = lessonDay(config, MONDAY, '10:00')
  expect(lessons.map(({ start, state, place, teaching }) => [start, state, place, teaching])).toEqual([
    ['8:50', 'past', '第1节', ''],
    ['10:05', 'next', '第2节', '建议第2课：起跳'],
    ['16:00', 'later', '第4节 · 调入（原 09-08）', '建议第2课：起跳'],
  ])
  expect(exceptions).toMatchObject([{ title: '四班', note: '第3节 · 停课 · 调整记录 2026-09-06 20:15' }])
  // The starting minute already belongs to the lesson.
  expect(lessonDay(config, MONDAY, '10:05').lessons[1]?.state).toBe('current')
})

test.each<[string, Partial<Pick<HubConfig, 'students' | 'classes'>>, object]>([
  ['nobody of that name', {}, { className: '五班' }],
  ['a number that belongs to another name', {}, { classId: '4', className: '三班' }],
  [
    'pupils under two numbers',
    { students: [student('3', '三班'), student('9', '三班')] },
    { className: '三班' },
  ],
  [
    'a pupil without a number',
    { students: [student('3', '三班'), student('', '三班')] },
    { className: '三班' },
  ],
  ['another number on the class list', { classes: [{ id: '7', name: '三班' }] }, { className: '三班' }],
  [
    'two classes of the name',
    {
      classes: [
        { id: '3', name: '三班' },
        { id: '8', name: '三班' },
      ],
    },
    { classId: '3' },
  ],
])('no class for a lesson: %s', (_, changes, asked) => {
  // The unchanged config does find the class, so the undefined below comes from the change under
  // test.
  expect(lessonClassOf(config, { className: '三班' })).toEqual({ id: '3', name: '三班' })
  expect(lessonClassOf({ ...config, ...changes }, asked)).toBeUndefined()
})

test('a prompt comes once in a lesson, again after a while on request, and not for an unclear class', () => {
  const phone = testPhone({ now: `${MONDAY}T10:04:00` })
  const { env } = phone.openTab()
  // The suffix is the same for each set of reminders, so a new one finds what the earlier one
  // stored.
  const hub = { localDate: () => localDate(env.clock), ownedKey: (key: string) => `${key}:a1` }
  // Sets the phone's clock along with the returned time: held reads the former, while duePrompt is
  // given the latter.
  const at = (clock: string): DayClock => {
    phone.clock.setWall(`${MONDAY}T${clock}:00`)
    return { date: MONDAY, clock }
  }
  let reminders = createLessonReminders({ env, hub })
  expect(dueLesson({ config }, reminders, at('10:04'))).toBeUndefined()
  const due = dueLesson({ config }, reminders, at('10:05'))
  expect(due?.lesson.id).toBe('l2')
  // Without pupils the class is unclear, and the lesson is held back although it has begun.
  expect(dueLesson({ config: { ...config, students: [] } }, reminders, at('10:05'))).toBeUndefined()

  reminders.hold(due?.key ?? '')
  // New reminders on the same storage stand for a reload.
  reminders = createLessonReminders({ env, hub })
  // Put off at 10:05 for ten minutes: still held at 10:14, due again at 10:15 sharp.
  expect(dueLesson({ config }, reminders, at('10:14'))).toBeUndefined()
  expect(dueLesson({ config }, reminders, at('10:15'))).toEqual(due)

  reminders.markTold(due?.key ?? '')
  reminders = createLessonReminders({ env, hub })
  expect(dueLesson({ config }, reminders, at('10:16'))).toBeUndefined()
  // A changed room makes a different prompt key, so a lesson already told is announced once more.
  const [first, second, ...others] = config.schedule
  const schedule = [first, { ...second, room: '体育馆' }, ...others]
  expect(dueLesson({ config: { ...config, schedule } }, reminders, at('10:16'))?.lesson.room).toBe('体育馆')
})

// The order counts as well, since the first action becomes the main button.
test.each([
  ['a PE class with a unit', config, ['rollcall', 'fitness', 'test', 'plan']],
  ['a class that has left PE', { ...config, peClasses: [], removedPeClasses: config.peClasses }, ['fitness']],
  ['a class that nobody knows', { ...config, students: [] }, ['class']],
])('what a lesson offers: %s', (_, drawnFrom, actions) => {
  const [first] = config.schedule
  expect(promptView({ config: drawnFrom }, first ?? {}).actions.map(({ action }) => action)).toEqual(actions)
})

test('a lesson of a class that the class list lacks opens nothing, and says so', () => {
  const drawnFrom = { ...config, classes: [] }
  const entries = homeClasses(drawnFrom)
  const said: string[] = []
  // Has only what the refusal needs. Going on to peScope or takeLesson would throw, as they are
  // absent.
  const home = {
    config: drawnFrom,
    hub: { sheet: async (title: string) => void said.push(title) },
    findClass: (name: string, id: string) => findHomeClass(drawnFrom, entries, { name, id }),
    selectClass: () => said.push('selected'),
  }
  expect(takeLessonClass(home as unknown as HomeContext, config.schedule[0] ?? {})).toBe(false)
  // A selection would have left 'selected' in the same list, so this also shows that no class was
  // chosen.
  expect(said).toEqual(['课表班级与学生名单尚未对应，请先核对班级。'])
})
