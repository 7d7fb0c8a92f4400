/*
 * Runs `show` on small feeds built by hand and checks the people, caveats and sections that come
 * out. Where the wording matters, a story is turned into text with `reportText`, so those tests
 * also cover the body of a saved report. The cases go through fitness, term-end, entrance and team
 * data, mostly where students, classes or rules are hard to match.
 */
import { expect, test } from 'vitest'
import { emptyFeed } from '../../../analysis/feed/empty-feed.ts'
import type { AnalysisFeed, FeedFitnessRecord } from '../../../analysis/feed/feed.ts'
import { createCatalogue } from '../../../entrance/catalogue/catalogue.ts'
import { standardFingerprint, standardSnapshotKey } from '../../../entrance/scoring/identity.ts'
import type { AnalysisKind } from '../../score-page/analysis-route.ts'
import { reportText } from './reports/report-text.ts'
import { show } from './shown.ts'

/**
 * Makes one batch, `autumn`. A row's fields replace the defaults whole: a row with its own `items`
 * does not keep the default 50-metre time.
 */
function fitnessFeed(...rows: Partial<FeedFitnessRecord>[]): AnalysisFeed {
  const feed = emptyFeed('file')
  const records = rows.map((row) => ({ name: '王明', grade: 5, gender: 1, items: { run_50m_s: 9 }, ...row }))
  feed.fitness.batches = [{ batch_id: 'autumn', records }]
  return feed
}

// The columns are the hinted class, the number of people expected, and whether a caveat says the
// class is missing. Class `b` shares its name with `a`, so a search by name would give three
// people instead of two. An unknown id does not fall back on a name that exists: all four people
// are shown, with the caveat.
test.each([
  ['by id among namesakes', { id: 'b', name: '五(3)班' }, 2, false],
  ['by id under a new name', { id: 'c', name: '五年级4班' }, 1, false],
  ['by name without an id', { id: '', name: '五(4)班' }, 1, false],
  ['not at all, which is said', { id: 'z', name: '五(4)班' }, 4, true],
])('a hinted class is found %s', (_, hinted, count, said) => {
  const feed = fitnessFeed(
    { classId: 'a', class_text: '五(3)班' },
    { classId: 'b', class_text: '五(3)班' },
    { classId: 'b', class_text: '五(3)班' },
    { classId: 'c', class_text: '五(4)班' },
  )
  const { findings, caveats } = show({ feed, remarks: [] }, 'fitness', { class: hinted })
  // With `?.`, missing findings give undefined and fail the comparison instead of throwing.
  expect([findings?.people.length, caveats.some((caveat) => caveat.includes('没有「'))]).toEqual([
    count,
    said,
  ])
})

test('a class without an id in a workbook’s spelling is found, and compared with a batch that has ids', () => {
  const feed = fitnessFeed(
    { classId: 'c', class_text: '五年级3班' },
    { classId: 'd', class_text: '五年级4班' },
  )
  // The first two are spellings of the hinted class. The third is class 13, which must not be
  // taken for class 3, hence two people below.
  const rows = ['5年级3班', '五(3)班', '5年级13班'].map((class_text) => ({ class_text, grade: 5, items: {} }))
  feed.fitness.batches.push({ batch_id: 'workbook', records: rows })
  const { findings, caveats } = show({ feed, remarks: [] }, 'fitness', {
    class: { id: 'c', name: '五年级3班' },
    against: 'autumn',
  })
  // No caveat at all may appear, so the class has to count as found although these rows carry no
  // id.
  expect([findings?.people.length, caveats]).toEqual([2, []])
  expect(JSON.stringify(findings?.sections[0])).toContain('没有足够的共同学生')
})

test('the numbers under a filter do not depend on the filters before it', () => {
  // The cast lets a score record of the wrong type into the feed.
  const damaged = { gender: 2, _scoreMeta: 'torn' } as Partial<FeedFitnessRecord>
  for (const girl of [{ gender: 2, items: { run_50m_s: 11 } }, damaged]) {
    // Both feeds have the same rows. One is shown under two filters before the comparison, the
    // other is not, so anything that a filter leaves behind in the feed would make the last
    // results differ.
    const [filtered, fresh] = [fitnessFeed({}, girl), fitnessFeed({}, girl)]
    const told = (feed: AnalysisFeed, sex: string) => {
      const { findings, caveats } = show({ feed, remarks: [] }, 'fitness', { sex })
      // Serializing drops functions, so the comparison covers the findings' data and caveats but
      // not what each person's `story` would return.
      return JSON.stringify([findings, caveats])
    }
    told(filtered, '男生')
    told(filtered, '女生')
    expect(told(filtered, '')).toBe(told(fresh, ''))
    expect(told(filtered, '').includes('判分没有完成')).toBe(girl === damaged)
  }
})

// Both rows have the same `student_uid`. The second is flagged, so its time of 3.2 seconds is
// shown but gets no score.
test('a student who is there twice is pointed out, and each row shows its own results', () => {
  const feed = fitnessFeed(
    { student_uid: 'u' },
    { student_uid: 'u', flags: ['异常'], items: { run_50m_s: 3.2 } },
  )
  const { findings, caveats } = show({ feed, remarks: [] }, 'fitness', {})
  expect(caveats.join()).toContain('不止一次')
  // `story` is a function and is called for each person; the people are expected in the order of
  // their rows.
  const [first, second] = findings?.people.map(({ story }) => reportText(story(), [])) ?? []
  expect(first).toContain('50米跑：成绩 9 秒')
  expect(second).toContain('50米跑：成绩 3.2 秒，得分 —，等级 异常')
})

// Each case puts the same three rows into the place where its business keeps students or members.
test.each<[AnalysisKind, (feed: AnalysisFeed, namesakes: object[]) => void]>([
  ['fitness', (feed, records) => Object.assign(feed.fitness, { batches: [{ batch_id: 'b', records }] })],
  ['final', (feed, students) => Object.assign(feed.final, { batches: [{ id: 'b', items: [], students }] })],
  ['team', ({ team }, members) => Object.assign(team, { teams: [{ team_id: 't' }], members })],
])('namesakes of one class have the numbers of their rows, under a filter too (%s)', (business, fill) => {
  const feed = emptyFeed('file')
  // Carries the class and team fields of all three businesses at once, so that one set of rows
  // fits each.
  const classmate = { class_text: '五(3)班', className: '五(3)班', team_id: 't', grade: 5, items: {} }
  fill(feed, [
    { ...classmate, name: '李华', gender: 2, member_id: 'a' },
    { ...classmate, name: '王明', gender: 1, member_id: 'b', flags: ['免测'], status: '免测' },
    { ...classmate, name: '王明', gender: 1, member_id: 'c' },
  ])
  // The filter removes the girl in row 1. The two boys must keep the numbers 2 and 3 of the
  // unfiltered rows, not become 1 and 2.
  const { findings } = show({ feed, remarks: [] }, business, { sex: '男生' })
  // Puts the exempt boy first, whatever the order of the people, so that `first` is the one from
  // row 2.
  const [first, second] = (findings?.people ?? [])
    .filter(({ name }) => name === '王明')
    .map(({ note, story }) => `${note} / ${story().title}`)
    .sort((one, other) => Number(other.includes('免测')) - Number(one.includes('免测')))
  // The number has to stand both in the note and at the end of the story's title.
  expect(first).toMatch(/第 2 行 .* 第 2 行$/)
  expect(second).toMatch(/第 3 行 .* 第 3 行$/)
})

test.each([
  ['students without an id', 'file'],
  ['batches under different frozen rules', 'native-queue'],
] as const)('a comparison of %s gives no trend, and shows the records of both sides', (_, kind) => {
  const feed = emptyFeed(kind)
  // The two batches share no student and are bound to different rule keys.
  feed.fitness.batches = ['春', '秋'].map((id) => ({
    batch_id: id,
    boundRuleKey: id,
    records: [{ name: `${id}生`, grade: 5, gender: 1, items: {}, total: {} }],
  }))
  const [comparison] = show({ feed, remarks: [] }, 'fitness', { against: '春' }).findings?.sections ?? []
  expect(comparison?.blocks[0]).toMatchObject({ entries: [{ title: '只能对照，不判断进退' }] })
  // The last block is a fold, whose sections are made only when called for. If the kind is
  // another, the expression gives false and the match fails.
  const sides = comparison?.blocks.at(-1)
  expect(sides?.kind === 'fold' && sides.sections()).toMatchObject([
    { title: '春', blocks: [{ rows: [expect.arrayContaining(['春生'])] }] },
    { title: '秋', blocks: [{ rows: [expect.arrayContaining(['秋生'])] }] },
  ])
})

test('a bar of term-end levels shows its share, and one below all lines is a bad one', () => {
  const feed = emptyFeed('file')
  const items = [{ name: '跑', maxScore: 100, weight: 100 }]
  const scheme = { mode: 'percent', maxTotal: 100, bands: { pass: { value: 60, op: 'gte' } } } as const
  // Passing starts at 60, so 70 and 80 count as passed and 50 falls below the only line: bars of 2
  // and 1 out of 3.
  const students = [70, 80, 50].map((score) => ({
    name: '生',
    className: '',
    raws: {},
    scores: { 跑: score },
  }))
  feed.final.batches = [{ id: 'b', items, scheme, students }]
  const [totals] = show({ feed, remarks: [] }, 'final', {}).findings?.sections ?? []
  expect(totals?.blocks[0]).toMatchObject({
    whole: 3,
    bars: [{ value: 2 }, { value: 1, label: '未达已设等级', tone: 'bad' }],
  })
})

test('two entrance tests of a student show a change only when the projects are the same', () => {
  // A standard from the catalogue is needed because the records carry its fingerprint and snapshot
  // key, which are computed from it.
  const standard = createCatalogue().getStandard('331000', 2026)
  const { region_code, cohort_year, standard_id } = standard
  const student = {
    region_code,
    cohort_year,
    standard_id,
    standard_fingerprint: standardFingerprint(standard) ?? '',
    standard_snapshot_key: standardSnapshotKey(standard),
    student_uid: 'u',
    gender: '男',
  }
  const core = { tz_volleyball: 30, tz_m_1000m: 250, tz_m_pullup: 6 }
  // The first test has four projects, the rope among them; `raw` is the second test of the same
  // student a month later.
  const storyAfter = (raw: Record<string, number>) => {
    const feed = emptyFeed('file')
    feed.entrance.records = [
      { ...student, test_date: '2026-03-01', raw: { ...core, tz_rope: 130 } },
      { ...student, test_date: '2026-04-01', raw },
    ]
    const [person] = show({ feed, remarks: [] }, 'entrance', {}).findings?.people ?? []
    return person && reportText(person.story(), [])
  }
  // With the same four projects and a better rope result, the total changes by a positive number.
  // Without the rope, four projects stand against three, and the tests are only put side by side.
  expect(storyAfter({ ...core, tz_rope: 195 })).toMatch(/总分变化 \+\d/)
  expect(storyAfter(core)).toContain('只并排对照，不判断进退')
})

test('waiting team messages give boards with names, and no attendance rate', () => {
  const feed = emptyFeed('queue')
  const team = { teamId: 't', teamName: '田径队', date: '2026-09-01' }
  // The same row serves as a result in one message and as a late arrival in the other.
  const rows = [{ member_id: 'm1', name: '李华', rawInput: '1.85' }]
  feed.team.recordPayloads = [{ ...team, qid: 'q1', event: 'slj', sid: '', rows }]
  // The message lists the absent, the late and those on leave, but nobody who was present, and the
  // text must say that no rate is counted.
  feed.team.attendPayloads = [{ ...team, qid: 'q2', mode: 'exceptions', absent: [], late: rows, leave: [] }]
  const { findings } = show({ feed, remarks: [] }, 'team', {})
  const text = findings && reportText(findings, [])
  expect(text).toContain('1. 李华：最好成绩 1.85 m')
  expect(text).toContain('田径队 不计出勤率')
})
