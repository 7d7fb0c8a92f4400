/*
 * Checks what a stopwatch race holds and where its time may go. A race is known by its key, and
 * one for a class, another page or another team must not bar any switch tried here. The page's own
 * race, running or paused, bars a change of day and event, and its time is accepted only for the
 * day on which it began.
 */
import { expect, test } from 'vitest'
import { pairedPhone, type World } from '../../recording/testing/open-recording.ts'
import { openTeam } from './testing/open-team.ts'

const [MONDAY, TUESDAY] = ['2026-09-07', '2026-09-08']

/** The same open page, on the next morning. */
async function sleep({ phone }: World, { tab }: Awaited<ReturnType<typeof openTeam>>): Promise<void> {
  // Hidden before the clock jumps, so that showing the tab again is what makes the page look at
  // the new day.
  tab.hide()
  phone.clock.setWall(`${TUESDAY}T08:00`)
  tab.show()
  await phone.clock.advance(1000)
}

test.each([
  ['a class', 'class-run:["class-1","50米"]'],
  ['another page', 'fitness:run_50m_s'],
  ['another team', 'team:team-ball:100m'],
])('a stopwatch that was paused for %s holds nothing here', async (_, key) => {
  const world = await pairedPhone({ now: `${MONDAY}T16:00` })
  const page = await openTeam(world)
  const { session, watch } = page
  const { choices, editor, work, sheet } = session
  watch.start('50米', key)
  watch.pause()
  choices.chooseTab('record')
  editor.chooseEvent('lj')
  choices.chooseDate('2026-09-06')
  choices.chooseTab('attend')
  // The three switches went through. The key of the other team differs from this page's only in
  // the team, which is enough.
  expect([work.value.event, work.value.date, work.value.tab]).toEqual(['lj', '2026-09-06', 'attend'])
  choices.chooseTeam('team-ball')
  // There its own race is in sight.
  expect([sheet.value.team.id, editor.stopwatchOpen.value]).toEqual(['team-ball', key.includes('team-ball')])
  await sleep(world, page)
  expect(work.value.date).toBe(TUESDAY)
})

test.each(['paused', 'running'])('a %s race holds its day, and no other one gets its time', async (state) => {
  const world = await pairedPhone({ now: `${MONDAY}T16:00` })
  const page = await openTeam(world)
  const { session, race, said } = page
  const { choices, editor, work, times } = session
  choices.chooseTab('record')
  race()
  await world.phone.clock.advance(12_500)
  if (state === 'paused') page.watch.pause()
  // This and the next call are both refused, also while the race is paused, so day and event stay
  // as they were.
  choices.chooseDate('2026-09-06')
  editor.chooseEvent('lj')
  expect([work.value.date, work.value.event, said()]).toEqual([
    MONDAY,
    '100m',
    '请先结束计时再切换，已有成绩会保留',
  ])

  await sleep(world, page)
  expect([work.value.date, times.isLeftOver()]).toEqual([TUESDAY, true])
  // Taken from the stopwatch itself, because a running race has gone on past the 12.5 seconds and
  // a paused one has not.
  const seconds = (page.watch.stop()?.ms ?? 0) / 1000
  times.takeLast()
  expect([said(), editor.list.value.rawValue]).toEqual([
    `这次计时是 ${MONDAY} 开始的，不能登记到 ${TUESDAY}`,
    '',
  ])
  // The refusal has not used up the result: on its own day the same time is accepted.
  choices.chooseDate(MONDAY)
  times.takeLast()
  expect(editor.list.value.rawValue).toBe(String(seconds))
})

test('a race belongs to the session in which it began, also when the page is opened anew', async () => {
  const world = await pairedPhone({ now: `${MONDAY}T16:00` })
  const { session, race } = await openTeam(world)
  session.choices.chooseTab('record')
  // The page was opened on Monday and turns to the new day before the race begins, which puts the
  // race into that morning's session.
  world.phone.clock.setWall('2026-09-09T07:00')
  race()
  // Five hours later a fresh opening still goes to the early session, because the race that began
  // there is open.
  world.phone.clock.setWall('2026-09-09T12:00')
  const { work, editor } = (await openTeam(world)).session
  expect([work.value.date, work.value.sessionId, editor.stopwatchOpen.value]).toEqual([
    '2026-09-09',
    'session-2026-09-09-early',
    true,
  ])
})
