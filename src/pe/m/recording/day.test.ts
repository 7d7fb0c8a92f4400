/*
 * Checks for which day a result is booked when a page is opened on one day and still open on the
 * next. `pages` gives the term-end page and the fitness page one common face, `OpenPage`, so that
 * the same story can be played on both. A story may act in the evening, in the morning or not at
 * all; the clock moves to the second day in between, and the day on which the page then stands is
 * compared with the one the story names.
 */
import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import { openFinalPage } from '../pages/final/opening.ts'
import { dayBatchId } from '../pages/fitness/opening/batches.ts'
import { openTest } from '../pages/fitness/opening/open-test.ts'
import { createSession } from '../pages/fitness/session.ts'
import { openRecording, pairedPhone, type World } from './testing/open-recording.ts'

interface OpenPage {
  /** Into the field of the item on the screen. */
  type(text: string): void
  /** Another day's exam, or another date. */
  choose(): void
  toNextItem(): void
  /** What a result that is saved now is booked for. */
  standsOn(): string
}

const ADDRESS = '?c=五年级3班&cid=c503'
/**
 * The phone's clock stands on FIRST when a page opens. CHOSEN is earlier than both, so a page that
 * follows the clock cannot be mistaken for one that kept the choice.
 */
const [FIRST, SECOND] = ['2026-09-07', '2026-09-08']
const CHOSEN = '2026-09-04'

const pages = {
  async final(world: World): Promise<OpenPage> {
    const { parts } = await openRecording(world, `https://localhost/pe/m/final.html${ADDRESS}`)
    const { session } = openFinalPage({ ...parts, timing: () => null, isReloaded: false, showTop() {} })
    if (!session) throw new Error('The class has no exam')
    const { book, choice, entry } = session
    return {
      type: entry.type,
      choose: () => void choice.chooseDate(CHOSEN),
      toNextItem: () => void choice.switchItem(book.exam.peek().items[1] ?? book.item.peek()),
      standsOn: () => book.sheet.peek().date,
    }
  },
  async fitness(world: World): Promise<OpenPage> {
    const address = `https://localhost/pe/m/fitness.html${ADDRESS}`
    const { parts } = await openRecording(world, address)
    const opened = openTest(parts.life.config, new URL(address))
    const sprint = opened.state === 'open' && opened.test.projects.find(({ k }) => k === 'run_50m_s')
    if (opened.state !== 'open' || !sprint) throw new Error(opened.state)
    const { test } = opened
    const session = createSession({ ...parts, test, firstProject: sprint, openTiming: signal(null) })
    const { item, offers } = session
    // Fitness books by batch and not by date, so this turns a batch's id back into its day. An id
    // that is not listed gives an empty text, which no story expects.
    const days: Record<string, string> = { 'fit-school': CHOSEN }
    for (const day of [FIRST, SECOND]) days[dayBatchId(day)] = day
    return {
      type: (text) => item.peek().entry.type(text),
      choose() {
        const chosen = offers.peek().find(({ id }) => id === 'fit-school')
        if (chosen) session.switchBatch(chosen)
      },
      toNextItem: () => session.switchProject(test.projects.find((one) => one !== sprint) ?? sprint),
      standsOn: () => days[item.peek().sheet.batch.id] ?? '',
    }
  },
}

interface Story {
  evening?(page: OpenPage): void
  morning?(page: OpenPage): void
  final: string
  fitness: string
}

test.each<[string, Story]>([
  ['nothing', { final: SECOND, fitness: SECOND }],
  ['work', { evening: ({ type }) => type('8'), final: FIRST, fitness: FIRST }],
  ['a chosen day', { evening: ({ choose }) => choose(), final: CHOSEN, fitness: CHOSEN }],
  // Term-end sheets have a date each; a fitness batch is that of all items.
  [
    'work, and another item first opened on the second day',
    {
      evening: ({ type }) => type('8'),
      morning: ({ toNextItem }) => toNextItem(),
      final: SECOND,
      fitness: FIRST,
    },
  ],
  [
    'a draft emptied again',
    {
      evening({ type }) {
        type('8')
        type('')
      },
      final: SECOND,
      fitness: SECOND,
    },
  ],
])('left open over night with %s, a page stands on the right day', async (_, story) => {
  for (const name of ['final', 'fitness'] as const) {
    // A phone for either page: the draft and the moved clock of the first would otherwise reach
    // the second.
    const world = await pairedPhone()
    const page = await pages[name](world)
    story.evening?.(page)
    await world.phone.clock.advance(10_000)
    // The page is not hidden in between, so it has to turn the day while in view. The ten seconds
    // that follow are the interval at which `followDay` looks at the date.
    world.phone.clock.setWall(`${SECOND}T08:00`)
    await world.phone.clock.advance(10_000)
    story.morning?.(page)
    expect([name, page.standsOn()]).toEqual([name, story[name]])
  }
})
