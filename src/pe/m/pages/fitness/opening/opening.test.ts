/*
 * Runs the steps that open a fitness test on plain data, without a screen: reading grades, opening
 * a test from the page's address, choosing a batch, recalling which test a class was in,
 * describing a day's batch and checking pupils for mix-ups. Most tests are tables whose rows end
 * in the expected outcome, folded into a short text or a list so that one comparison covers
 * several properties. The clock plays no part, because each date is fixed around 10 September
 * 2026.
 */
import { expect, test } from 'vitest'
import { makeSchool, type School } from '../../../../../../stand-ins/computer/school/school.ts'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'
import { type BatchSources, chooseBatch, phoneBatchMeta } from './batches.ts'
import { gradeNumber } from './grades.ts'
import { readTests, storedTests, testFor, withTest } from './known-tests.ts'
import { openTest } from './open-test.ts'
import { pupilsOf, rosterIdentityText } from './pupils.ts'

/**
 * Each call builds a new school, so a case may change it freely without touching the next one. The
 * change must run before the tasks are mapped: a task that it pushes or edits then also gets the
 * same owner as the config.
 */
function configOf(change: (school: School) => void = () => undefined): HubConfig {
  const school = makeSchool(new Date(2026, 8, 10))
  change(school)
  const owner = { accountId: 'a', workspaceId: 'w' }
  return {
    ...school,
    ok: true,
    owner,
    testTasks: school.testTasks.map((task) => ({ ...task, owner })),
  } as never
}

test('grades are read from numbers and from the names of classes', () => {
  const grades = {
    7: 7,
    15: null,
    123: 12,
    '12班': 1,
    '五（3）班': 5,
    小学六年级: 6,
    十一年级2班: 11,
    '初一(2)班': 7,
    高三: 12,
    初四: null,
    大三: 14,
    '六年级3班（体育）': 6,
    初二3班体育: 8,
    '2019级3班': null,
    十三: null,
  }
  // Integer-like keys such as 7 and 123 come first when an object is listed, but keys and values
  // share that order, so the pairs still match. Each key arrives as text, so 7 is tested as '7'.
  expect(Object.keys(grades).map(gradeNumber)).toEqual(Object.values(grades))
})

// The columns are the name, the query, a change to the school whose return value is ignored, and
// the outcome. '45 in 6' means 45 pupils and 6 items. A task listed twice is blocked because
// `pageTasks` takes only ids that occur once, and does not look for a doubled id among the older
// tasks either. `task=` with nothing after it blocks too, although the same class opens without
// it.
test.each<[string, string, (school: School) => unknown, string]>([
  ['a class', 'c=五年级3班', () => 0, '45 in 6'],
  ['no class', '', () => 0, 'class-blocked'],
  [
    'grades that disagree',
    'c=五年级3班',
    ({ students }) => Object.assign(students[0] ?? {}, { grade: 6 }),
    'no-grade',
  ],
  ['a published task', 'task=task-fitness', () => 0, '40 in 2'],
  ['an empty task', 'c=五年级3班&task=', () => 0, 'task-blocked'],
  [
    'a task that is listed twice',
    'task=task-fitness',
    ({ testTasks }) => testTasks.push(...testTasks),
    'task-blocked',
  ],
  [
    'a task whose batch is gone',
    'task=task-fitness',
    (school) => school.fitnessBatches.shift(),
    'task-blocked',
  ],
  [
    'a task in other units',
    'task=task-fitness',
    ({ testTasks }) => Object.assign(testTasks[0]?.projects[1] ?? {}, { unit: '米' }),
    'task-blocked',
  ],
  [
    'an older task with a class id alone',
    'task=ft-rope',
    ({ fitnessTasks }) => Object.assign(fitnessTasks[0] ?? {}, { class_text: '' }),
    '45 in 4',
  ],
])('%s', (_, query, change, expected) => {
  const opened = openTest(configOf(change), new URL(`https://localhost/fitness.html?${query}`))
  // Only an open test has pupils and items; the empty lists let the line below print the bare
  // state otherwise.
  const { pupils, projects } = opened.state === 'open' ? opened.test : { pupils: [], projects: [] }
  expect(opened.state === 'open' ? `${pupils.length} in ${projects.length}` : opened.state).toBe(expected)
})

const TODAY = 'm-2026-09-10'
const EARLIER = 'm-2026-09-08'

// The fourth column is the chosen batch, the fifth the phone's own offers. The two can differ: a
// day of last term stays on offer while today's batch is chosen.
test.each<[string, Partial<BatchSources>, string, string, string[]]>([
  ['nothing asked', {}, '', `${TODAY} new`, [TODAY]],
  ['a locked one', {}, 'fit-trial', 'fit-trial unavailable', [TODAY]],
  [
    'one of the computer',
    { remembered: { id: 'fit-school', temporaryPending: false } },
    '',
    'fit-school',
    [TODAY],
  ],
  [
    'an earlier day',
    { remembered: { id: EARLIER, temporaryPending: true } },
    '',
    `${EARLIER} new`,
    [EARLIER, TODAY],
  ],
  [
    'a day of last term',
    { remembered: { id: 'm-2026-06-24', temporaryPending: true } },
    '',
    `${TODAY} new`,
    ['m-2026-06-24', TODAY],
  ],
  ['an earlier day with results', { unfinished: [EARLIER] }, '', `${TODAY} new`, [EARLIER, TODAY]],
  ["today's, gone", { remembered: { id: TODAY, temporaryPending: false } }, '', `${TODAY} unavailable`, []],
])('the batch for %s', (_, sources, asked, expected, own) => {
  // `sources` is spread after these defaults, so a case names only what it changes.
  const plain = { config: configOf(), today: '2026-09-10', remembered: undefined, unfinished: [] }
  const { batch, offers } = chooseBatch({ ...plain, ...sources }, asked)
  expect(`${batch.id}${batch.isNew ? ' new' : ''}${batch.unavailable ? ' unavailable' : ''}`).toBe(expected)
  expect(offers.map(({ id }) => id)).toEqual([...own, 'fit-school'])
})

// Each use reads as day, class and test id, and the question is always what class b goes on in.
test.each([
  ['its own', '1 a trial, 1 b school, 2 a trial', 'school'],
  ['one that was begun on a later day', '1 a trial, 1 b trial, 2 a school', 'school'],
  ['the same after a class has made up for the old one', '1 b trial, 2 a school, 3 c trial', 'school'],
  ['none that was chosen by mistake', '1 b trial, 2 a school, 2 a trial', 'trial'],
  [
    "its own, to which the phone has gone back from a single day's test",
    '1 b school, 2 c m-2026-09-08, 3 a school',
    'school',
  ],
  [
    "a newer single day's test, where its own is such a test too",
    '1 b m-2026-09-07, 2 c m-2026-09-08, 3 a m-2026-09-07',
    'm-2026-09-08',
  ],
  ["the phone's last, two weeks later", '1 a trial, 1 b school, 8 a trial, 16 c trial', 'trial'],
  ["the phone's last, if new here", '1 a school, 2 c trial', 'trial'],
])('a class goes on in %s', (_, uses, expected) => {
  let [known, day] = [readTests(null), 0]
  for (const [date, classKey = '', id = ''] of uses.split(', ').map((use) => use.split(' '))) {
    // The 50 keeps the day numbers here at two digits, also after 14 is taken off, so they sort
    // alike as text and as numbers.
    day = Number(date) + 50
    const test = { id, isNew: false, round: '' }
    // Going through the stored form before each use shows that nothing needed is lost between
    // visits.
    known = withTest(readTests(storedTests(known)), classKey, test, `day ${day}`)
  }
  // The limit lies 14 days before the last use. With a last use on 16 it is day 52, so b's own use
  // on day 51 is too old and the phone's last test counts.
  expect(testFor(known, 'b', `day ${day - 14}`)?.id).toBe(expected)
})

test.each([
  ['m-2026-09-01', '2026-2027', 1, '手机登记 9月1日'],
  ['m-2027-01-10', '2026-2027', 1, '手机登记 1月10日'],
  ['m-2027-03-05', '2026-2027', 2, '手机登记 3月5日'],
  ['other', '', 1, '手机登记'],
])('%s is described', (id, school_year, term, round) => {
  expect(phoneBatchMeta(id)).toEqual({ school_year, term, round })
})

// Issues are tested in a fixed order, so a row without a uid but with an id gets past
// 'duplicate-uid' and is caught as 'duplicate-id'. The numbers 1 and '1' count as equal. Namesakes
// without a number raise no issue; their labels tell them apart by class and ID.
test.each<[string | undefined, Partial<StudentRow>, Partial<StudentRow>]>([
  ['duplicate-uid', { student_uid: 'a' }, { student_uid: 'a' }],
  ['duplicate-id', { id: 1 }, { id: 1 }],
  ['same-name-number', { student_uid: 'a', student_number: 1 }, { student_uid: 'b', student_number: '1' }],
  ['missing-id', {}, {}],
  [undefined, { student_uid: 'a' }, { student_uid: 'b' }],
])('two namesakes with the issue %s', (issue, one, other) => {
  const pupils = pupilsOf(
    [one, other].map((row) => ({ student_uid: '', name: '张伟', ...row })),
    '五3',
  )
  expect(pupils.map((pupil) => pupil.issue)).toEqual([issue, issue])
  expect(rosterIdentityText(pupils) === '').toBe(issue === undefined)
  if (!issue) expect(pupils[1]?.label).toBe('张伟 · 五3 · ID b')
})
