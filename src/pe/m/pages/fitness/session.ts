import { computed, batch as inOneStep, type ReadonlySignal, signal } from '@preact/signals'
import type { MHub } from '../../hub/mhub-api.ts'
import { followDay } from '../../recording/day.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { createReceiptChecks } from '../../recording/sending/receipt-checks.ts'
import { isWaiting } from '../../recording/sending/receipts.ts'
import { followComputerRows } from '../../score-page/computer-rows.ts'
import { createSending } from '../../score-page/sending.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { ownTiming, type StopwatchState } from '../../timing/stopwatch/record.ts'
import type { Desk } from './desk.ts'
import { type ItemTest, openItem } from './item-test.ts'
import { createModes } from './modes.ts'
import { openBatchChoice } from './opening/batch-choice.ts'
import { type Batch, type BatchOffer, isDayBatch } from './opening/batches.ts'
import type { FitnessTest } from './opening/open-test.ts'
import type { FitnessProject } from './opening/projects.ts'
import { scoreContext } from './overview/computer-values.ts'
import { fitnessTimerMatches, timedItem } from './timed/own-timing.ts'
import { createVoice } from './voice.ts'
import { unsentIn } from './work/sending.ts'
import { openShelf } from './work/shelf.ts'
import { tidyDrafts } from './work/tidy.ts'
import { type Elsewhere, unfinishedBatches, unfinishedElsewhere, unfinishedIn } from './work/unfinished.ts'
import { hasResults } from './work/work.ts'

/** One class going through its items. Signals are what the screen shows, functions what a tap does. */
export interface FitnessSession {
  readonly desk: Desk
  readonly item: ReadonlySignal<ItemTest>
  readonly offers: ReadonlySignal<readonly BatchOffer[]>
  /** Results of the class that nobody has handed in, and that are not on the screen. */
  readonly elsewhere: ReadonlySignal<Elsewhere | undefined>
  /** An open timing that this page must not use. */
  readonly foreignTiming: ReadonlySignal<StopwatchState | undefined>
  /** Why numbered results could not leave their draft; empty while nothing holds them up. */
  readonly stuck: ReadonlySignal<string>
  /** Tries again to hand them over. */
  retry(): void
  /** A timing is open, or the item has results that can still be submitted. */
  isUnderWay(): boolean
  switchProject(project: FitnessProject): void
  switchBatch(batch: Batch): boolean
  goTo(place: Elsewhere): void
  chooseMode(timingMode: boolean): void
  /** Puts a doubtful draft out of the way, after asking, and begins anew. */
  setDraftAside(): Promise<void>
}

export interface SessionDeps {
  env: Desk['env']
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  test: FitnessTest
  /** The item to open with where neither a timing nor the address names one. */
  firstProject: FitnessProject
  /** The phone's one open timing, whoever started it. */
  openTiming: ReadonlySignal<StopwatchState | null>
}

/** After the page is usable. */
const TIDY_MS = 3000
const RETRY_MS = 8000

export function createSession(deps: SessionDeps): FitnessSession {
  const { env, hub, drafts, life, test, openTiming } = deps
  const { formScope } = life.binding
  const query = env.page.address().searchParams
  const voice = createVoice(env, { hub, life })
  const shelf = openShelf(env, drafts, formScope)
  const timingIn = (batchId: string) => {
    const open = ownTiming(openTiming.value)
    return open && fitnessTimerMatches({ env, formScope }, test, batchId, open) ? open : undefined
  }
  const batches = openBatchChoice(test, {
    env,
    hub,
    drafts,
    asked: () => env.page.address().searchParams.get('b') ?? '',
    unfinished: () => unfinishedBatches(shelf, test),
    isTimed: (batchId) => timingIn(batchId) !== undefined,
  })

  const batch = signal(batches.open())
  const timing = computed(() => timingIn(batch.value.id))
  const wanted = timing.value ? timedItem(timing.value) : query.get('p')
  const project = signal(test.projects.find(({ k }) => k === wanted) ?? deps.firstProject)

  const handOver = createHandOver(env, { hub, life })
  const checks = createReceiptChecks(env, { hub, life }, () => waitingRecords(item.peek()))
  const sending = createSending({ handOver, checks })
  const sentFrom = new Set<string>()
  const sendAll = () => sending.send(() => unsentIn({ hub, life, shelf, say: voice.say }, sentFrom))

  const desk: Desk = {
    ...voice,
    env,
    hub,
    life,
    test,
    shelf,
    timing,
    timingMode: signal(false),
    candidateSort: signal('plan'),
    news: checks.news,
    computer: followComputerRows(
      computed(() => scoreContext(test, batch.value, project.value, life.ended.value)),
    ),
    number: handOver.number,
    send(draftId) {
      sentFrom.add(draftId)
      return sendAll()
    },
    committed: () => batches.remember(batch.peek()),
  }
  const modes = createModes(desk)
  const item = signal(openItem(desk, batch.peek(), project.peek()))
  let unfollow = begin(item.peek())

  function begin({ sheet, standing }: ItemTest) {
    modes.open(sheet)
    void desk.send(sheet.id)
    return standing.follow()
  }

  function turnTo(nextBatch: Batch, nextProject: FitnessProject): void {
    inOneStep(() => {
      unfollow()
      voice.dialog.value = undefined
      voice.hush()
      batch.value = nextBatch
      project.value = nextProject
      item.value = openItem(desk, nextBatch, nextProject)
      unfollow = begin(item.peek())
    })
  }

  /** As at an opening, but in place: out of the Wi-Fi a phone's browser could not load the page again. */
  function turnToToday(): void {
    const before = batch.peek()
    const isHeld = timing.peek() !== undefined || unfinishedIn(shelf, test, before.id).length > 0
    // The way back to a timing names the day's batch, which is no choice of the teacher's.
    if (!isHeld && isDayBatch(before.id)) forgetAskedBatch()
    const now = batches.open(isHeld ? before : undefined)
    if (now.id !== before.id) turnTo(now, project.peek())
  }

  function forgetAskedBatch(): void {
    const address = env.page.address()
    if (!address.searchParams.has('b')) return
    address.searchParams.delete('b')
    env.page.rewriteAddress(address.href)
  }

  function switchProject(next: FitnessProject): void {
    if (next === project.peek() || !life.holds()) return
    if (timing.peek()) voice.refuse('请先停表，再切换项目')
    else if (!item.peek().sheet.keep()) voice.refuse('当前项目草稿保存失败，未切换项目')
    else turnTo(batch.peek(), next)
  }

  function switchBatch(next: Batch, nextProject = project.peek()): boolean {
    if (!life.holds()) return false
    if (isUnderWay()) {
      return voice.refuse('当前考试还有计时或待提交成绩，请先处理后再切换')
    }
    if (!item.peek().sheet.keep()) return voice.refuse('当前考试草稿保存失败，未切换考试')
    turnTo(next, nextProject)
    batches.remember(next)
    forgetAskedBatch()
    return true
  }

  const isUnderWay = () =>
    timing.peek() !== undefined || (!batch.peek().unavailable && hasResults(item.peek().sheet.work.peek()))
  const retry = () => void (life.holds() && sendAll())
  followDay({ clock: env.clock, page: env.page, life }, turnToToday)
  env.clock.every(RETRY_MS, () => sending.stuck.peek() && retry())
  env.clock.after(TIDY_MS, () => void tidyDrafts(desk, (id) => id === item.peek().sheet.id))

  return {
    desk,
    item,
    offers: batches.offers,
    elsewhere: computed(() => unfinishedElsewhere(shelf, test, batches.offers.value, item.value.sheet)),
    foreignTiming: computed(() => (timing.value ? undefined : (openTiming.value ?? undefined))),
    stuck: sending.stuck,
    retry,
    isUnderWay,
    chooseMode: (timingMode) => modes.choose(item.peek().sheet, timingMode),
    switchProject,
    switchBatch,
    goTo(place) {
      if (place.batch === batch.peek()) switchProject(place.project)
      else switchBatch(place.batch, place.project)
    },
    async setDraftAside() {
      const { sheet } = item.peek()
      if (timing.peek()) return void voice.refuse('请先处理正在运行的计时，再封存旧草稿')
      const question = '旧成绩单位或来源无法确认。保留原草稿，再从空白成绩重新录入？'
      const agreed = await voice.confirm(question, { label: '保留旧草稿并重新录入' })
      if (!agreed || sheet !== item.peek().sheet || !sheet.setAside()) return
      turnTo(batch.peek(), project.peek())
      voice.flash('旧草稿已在手机保留，请重新录入实际成绩')
    },
  }
}

/** The numbers of the item's records of which the computer may have news. */
function waitingRecords({ sheet, standing }: ItemTest): string[] {
  const records = [...standing.sent.peek().values(), ...sheet.marks.deletions.peek().values()]
  return [...new Set(records.map(({ qid }) => qid))].filter((qid) => qid && isWaiting(standing.verdict(qid)))
}
