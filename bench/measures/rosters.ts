/*
 * Measures pages that show a class's photos, with the photos slipped into the configuration on its
 * way to the phone. Preparation draws the pictures in the browser and installs a route that adds
 * them to each configuration reply. Then the empty page and each listed page go through the same
 * visit, which returns medians for becoming usable and for one action. The empty page's medians
 * serve as the reference for the others.
 */
import type { Page } from 'playwright-core'
import type { Bench } from '../bench.ts'
import { type Figure, median, type PageMeasure } from '../measure.ts'
import { type PageProbe, watchPages } from '../page-probe.ts'

const ROUNDS = 7
const CLASS = { className: '五年级3班', classId: 'c503' }
const SEARCH = `?${new URLSearchParams({ c: CLASS.className, cid: CLASS.classId, uid: 'stu-50301' })}`

/**
 * Resolves to milliseconds, or to undefined when there was nothing to time.
 */
type Action = (tab: Page, probe: PageProbe) => Promise<number | undefined>

/**
 * The keys decide which pages are visited. An undefined entry still has its page measured, but for
 * becoming usable alone.
 */
const ACTIONS: Record<string, { act: Action; times: number } | undefined> = {
  'pe/m/local-roster.html': undefined,
  'pe/m/student.html': undefined,
  'pe/m/roster.html': { act: typeKey, times: 2 },
  // Only the one head is drawn, but the photo under it with it.
  'pe/m/queue.html': { act: (tab, probe) => probe.tap(tab, '.queue-marker'), times: 4 },
}

/** The pages that carry a class's photos: 45 faces and a labelled line-up in the configuration. */
const rosters: PageMeasure = {
  async measure(bench) {
    const paths = Object.keys(ACTIONS).filter((path) => bench.pages.includes(path))
    if (paths.length === 0) return []
    const phone = await bench.phone()
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    // Only this phone's configuration has them: other measures use the same computer.
    const photos = await tab.evaluate(makePhotos)
    // Must be in place before the first visit, whose load fills the phone's copy. The request goes
    // on to the secure address with its path and query unchanged, and just the reply is altered.
    await phone.context.route('**/__pe/hub/config*', async (route) => {
      const { pathname, search } = new URL(route.request().url())
      const reply = await route.fetch({ url: bench.address(pathname + search, 'secure') })
      await route.fulfill({ json: withPhotos(await reply.json(), photos) })
    })
    const empty = await visit(bench, tab, probe, bench.emptyPage, () => probe.tap(tab, 'button'))
    const figures: Figure[] = []
    for (const path of paths) {
      const { act, times } = ACTIONS[path] ?? {}
      const { usable, action } = await visit(bench, tab, probe, path, act)
      const of = `${path} with 45 photos`
      figures.push({
        of,
        what: 'usable',
        value: usable,
        unit: 'ms',
        reference: empty.usable,
        limit: { times: 3 },
      })
      // A page without an action gets no second row.
      if (action === undefined) continue
      figures.push({
        of,
        what: 'key or tap',
        value: action,
        unit: 'ms',
        reference: empty.action,
        limit: { times },
      })
    }
    await phone.context.close()
    return figures
  },
}

export default rosters

async function visit(bench: Bench, tab: Page, probe: PageProbe, path: string, act: Action | undefined) {
  // The empty page gets the same query as the others.
  const address = bench.address(path) + SEARCH
  const usable: number[] = []
  const actions: number[] = []
  // This visit warms the browser up, and brings the photos into the phone's copy of the configuration.
  await tab.goto(address, { waitUntil: 'networkidle' })
  for (let round = 0; round < ROUNDS; round++) {
    await tab.goto(address)
    usable.push(await probe.usable(tab))
    // The time to usable is already taken, so a page without an action can go straight to its next
    // round.
    if (!act) continue
    // Loading still under way would otherwise compete with the action and be counted in it.
    await tab.waitForLoadState('networkidle')
    const drawn = await act(tab, probe)
    if (drawn !== undefined) actions.push(drawn)
  }
  // Without an action this stays undefined, so no median of an empty list is taken.
  return { usable: median(usable), action: act && median(actions) }
}

/** From the second letter of a search by initials until the list is drawn. */
async function typeKey(tab: Page): Promise<number> {
  // The first letter is filled in before any listener exists, so its input event cannot end the
  // measurement.
  await tab.getByLabel('搜索学生名册').fill('z')
  const listening = await tab.evaluateHandle(() => ({
    drawn: new Promise<number>((resolve) => {
      // The clock starts at the keydown, but the list follows the input event that comes after it,
      // so the frame is awaited from there. Listeners left behind go with the page at the next
      // round's load.
      addEventListener('keydown', ({ timeStamp }) => {
        const done = () =>
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)))
        addEventListener('input', done)
      })
    }),
  }))
  await tab.keyboard.press('z')
  return listening.evaluate(({ drawn }) => drawn)
}

/** Grain makes them about as long as real ones. */
function makePhotos(): { faces: string[]; lineUp: string } {
  const grain = (width: number, height: number, quality: number) => {
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D
    // A face of 280 by 210 gets 588 spots of 18 by 18, over three times its area, so hardly any
    // plain ground is left for JPEG to shrink.
    for (let spot = 0; spot < (width * height) / 100; spot++) {
      pen.fillStyle = `hsl(${Math.random() * 360} 30% ${30 + Math.random() * 40}%)`
      pen.fillRect(Math.random() * width, Math.random() * height, 18, 18)
    }
    return canvas.toDataURL('image/jpeg', quality)
  }
  return { faces: Array.from({ length: 45 }, () => grain(280, 210, 0.62)), lineUp: grain(1280, 960, 0.55) }
}

function withPhotos(
  config: { students: { student_uid: string; name: string; classId: string }[] },
  { faces, lineUp }: ReturnType<typeof makePhotos>,
) {
  // Faces are dealt out by position in this filtered list, and the line-up's points use the same
  // order and the same student ids.
  const students = config.students.filter(({ classId }) => classId === CLASS.classId)
  // Twelve to a row, with x from 5 to 93: the student at index 13 stands at x 13, y 40. With 45
  // students the fourth and last row is at y 80.
  const points = students.map(({ student_uid: key, name }, at) => ({
    key,
    name,
    x: 5 + (at % 12) * 8,
    y: 20 + Math.floor(at / 12) * 20,
  }))
  return {
    ...config,
    avatars: Object.fromEntries(students.map(({ student_uid }, at) => [student_uid, faces[at]])),
    queueViews: { [`id:${CLASS.classId}`]: { photo: lineUp, points } },
  }
}
