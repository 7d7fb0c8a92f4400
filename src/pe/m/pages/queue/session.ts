/*
 * Builds the state behind the line-up page and ties its parts to the life of the page. The opened
 * class gives a first view, which goes into the shared `work`; labelling and signing both act on
 * that object, so each sees what the other has on the screen. Three followers then keep the
 * session current: news of the config, the change of day, and the return to the page, which looks
 * for a roll call made elsewhere.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { followConfig } from '../../recording/class/watch.ts'
import { followDay } from '../../recording/day.ts'
import { checkLesson } from '../../recording/lesson-check.ts'
import { onReturn } from '../../recording/on-return.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { markedInList } from '../../recording/roll-call-drafts.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { createLabelling, type Labelling, type LabellingDeps } from './labelling/labelling.ts'
import { type LineUpClass, openLineUp } from './line-up-class.ts'
import { type Face, faceOf } from './signing/faces.ts'
import { followCall } from './signing/lesson.ts'
import { createSigning, type Signing } from './signing/signing.ts'
import { computerView, type LineUpPoint, localView } from './view.ts'
import { createWork, type Work } from './work.ts'

export interface LineUpSession {
  readonly group: ReadonlySignal<LineUpClass>
  /** The page was opened from the phone's copy, which has no photos, and has not heard the computer since. */
  readonly viewUnknown: ReadonlySignal<boolean>
  readonly ended: PageLife['ended']
  readonly work: Work
  readonly labelling: Labelling
  readonly signing: Signing
  readonly press: MHub['press']
  faceOf(point: LineUpPoint): Face
}

interface Deps extends Pick<LabellingDeps, 'makePhoto' | 'tell'> {
  env: Env
  hub: MHub
  life: PageLife
  group: LineUpClass
}

const HAS_ROLL_CALL = '本节已点过名，不用再签到；再提交会多记一条'

export function createSession({ env, hub, life, group: opened, makePhoto, tell }: Deps): LineUpSession {
  let { config } = life
  const group = signal(opened)
  const found = opened.local ? localView(hub, opened) : computerView(config, opened)
  const handOver = createHandOver(env, { hub, life })
  const work = createWork(life, handOver, found)
  const lesson = checkLesson(config, env.page.address().search, { ...opened, date: hub.localDate() })
  const lessonCalls = { env, hub, handOver }
  const labelling = createLabelling({ hub, life, group, work, base: found.base, makePhoto, tell })

  // The page counts as unknown only if the config has no `queueViews`, the phone is not connected
  // and the class is not local. The first news of the config ends that state.
  const isCopy = !config['queueViews'] && hub.connection().mode !== 'connected'
  const viewUnknown = signal(!opened.local && isCopy)
  // Kept to be compared by identity: another screen object later means that work was begun, and
  // news must not replace it.
  const first = work.screen.peek()
  followConfig({ page: env.page, hub, life }, (news) => {
    viewUnknown.value = false
    // As long as nothing was begun, the page is as if it had been opened with the news.
    const begun = work.screen.peek() !== first || labelling.processing.peek()
    if (opened.local || first.mode !== 'capture' || begun) return
    const now = openLineUp(news, opened)
    if (now.state !== 'open') return
    // The config changes together with the group, so that `faceOf` does not look up new pupils in
    // old data.
    config = news
    group.value = now.group
    labelling.show(computerView(news, now.group))
  })

  // Without a valid lesson the call is followed by class and day instead.
  const call = followCall(lessonCalls, opened, lesson.ok ? lesson.context : undefined, hub.localDate)
  const signing = createSigning({
    clock: env.clock,
    hub,
    group,
    work,
    noteLesson: call.note,
    // Asked at each press, so marks made in the list after this page was opened still count.
    markedInList: (date) => markedInList({ ...lessonCalls, life }, opened, date),
  })
  followDay({ clock: env.clock, page: env.page, life }, () => {
    // That was yesterday's lesson.
    if (work.notice.peek()?.text === HAS_ROLL_CALL) work.notice.value = undefined
    signing.turnDay()
  })

  /** The page keeps no marks, and the list may be handed in meanwhile: nobody could tell that the class is called. */
  const tellOfCall = () => {
    // The order matters: `isNews` remembers the call it finds and reports it once. Asking while a
    // sign-in is marked as sent would use up the news unseen.
    if (signing.sent.peek() || !call.isNews()) return
    signing.menu.value = undefined
    work.notice.value = { text: HAS_ROLL_CALL }
  }
  // Run once at the start as well, since the class may have been called before the page was
  // opened.
  tellOfCall()
  onReturn(env.page, life, tellOfCall)

  return {
    group,
    viewUnknown,
    ended: life.ended,
    work,
    labelling,
    signing,
    press: hub.press,
    // Reads config and pupils when called and subscribes to neither, so a caller sees newer ones
    // only when it asks again.
    faceOf: (point) => faceOf(config, group.peek().pupils, point),
  }
}
