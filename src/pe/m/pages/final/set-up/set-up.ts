/*
 * Keeps a class's exam request in a draft on the phone and follows it until the computer confirms
 * the exam. It all hangs on `binding`: its scope picks the draft, and without one nothing can be
 * edited or submitted. `rebind` reads it at the start and after each wait of a step; a changed
 * binding swaps the draft and stops the step. Submitting and checking share `run`, one at a time,
 * while a timer asks again. Signals carry the results to the page.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { textOf } from '../../../../../kit/plain-data.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { PE_M_FINAL_CONFIG } from '../../../../final/published/config.ts'
import type { Eligibility } from '../../../../final/set-up/eligibility.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import type { Message } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import { createHandOver } from '../../../recording/sending/hand-over.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { PROJECTS_ARRIVED } from '../words.ts'
import { acceptScopeReset, type FinalConfigBinding, type Obstacle, readSyncBinding } from './binding.ts'
import { DRAFT_KIND, draftIdOf, draftOf, type FinalConfigDraft } from './draft.ts'
import type { SetUpForm } from './form.ts'
import { checkRequest, type Step, submitRequest } from './request.ts'

/** Asks the computer for a new exam for the class, and follows the request until that exam is there. */
export interface SetUp {
  readonly roster: ClassRoster
  /** Nothing where it is not offered at all. */
  readonly eligibility: ReadonlySignal<Eligibility | undefined>
  readonly obstacle: ReadonlySignal<Obstacle | undefined>
  readonly draft: ReadonlySignal<FinalConfigDraft>
  readonly busy: ReadonlySignal<boolean>
  readonly status: ReadonlySignal<Message>
  edit(change: Partial<SetUpForm>): void
  /**
   * Resolves after a failure too: the reason is told in `status`, not thrown.
   */
  submit(): Promise<void>
  check(): Promise<void>
  /** Forgets a request that is confirmed or refused. */
  startAnother(): void
  /** Leaves the drafts of an earlier pairing behind. */
  startAfresh(): Promise<void>
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'random' | 'page'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  roster: ClassRoster
  /** The computer lists the exam. Throws, in the teacher's words, why the page cannot turn to it. */
  confirmed(examId: string): void
}

const FIRST_CHECK_MS = 2000
const POLL_MS = 15_000

const PAIR_LOST: Obstacle = { reason: '电脑配对已变化，请重新打开期末页面核对原项目。', mayReset: false }

export function createSetUp({ env, hub, drafts, life, roster, confirmed }: Deps): SetUp {
  const { config } = life
  const { classId, className, students } = roster
  // The draft's id comes from the class alone; the binding's scope keeps the drafts of different
  // pairings apart.
  const [place, reading, id] = [
    { classId, className, students },
    { env, hub, drafts, classId },
    draftIdOf(classId),
  ]
  const handOver = createHandOver(env, { hub, life })
  const binding = signal<FinalConfigBinding | undefined>(undefined)
  const obstacle = signal<Obstacle | undefined>(undefined)
  const draft = signal(draftOf(null, hub.localDate()))
  const busy = signal(false)
  const said = signal<Message | undefined>(undefined)
  const lost = computed(() => (life.ended.value && binding.value ? PAIR_LOST : undefined))
  const eligibility = computed(() => {
    const owner = binding.value?.owner
    if (!owner || life.ended.value) return undefined
    return PE_M_FINAL_CONFIG.eligible({ ...place, config, owner, destination: life.binding.destination })
  })

  function open(next: FinalConfigBinding | undefined): void {
    draft.value = draftOf(next && drafts.read(DRAFT_KIND, id, next.scope), hub.localDate())
    said.value = undefined
    binding.value = next
  }

  async function rebind(): Promise<void> {
    const read = await life.wait(readSyncBinding(reading))
    // A reading with neither scope nor reason empties both signals: set-up is then not offered,
    // and no obstacle is named.
    const next = read && 'scope' in read ? read : undefined
    obstacle.value = read && 'reason' in read ? read : undefined
    // Compared as text, since an equal reading may be a new object. On equal text the old object
    // and the form on the screen stay, which lets `run` detect a change by identity.
    if (JSON.stringify(next) !== JSON.stringify(binding.peek())) open(next)
  }

  function save({ scope }: FinalConfigBinding, change: Partial<FinalConfigDraft>): void {
    const next = { ...draft.peek(), ...change }
    // The write goes first: if it throws, the signal does not take up a change that was not kept.
    drafts.write(DRAFT_KIND, id, next, scope)
    draft.value = next
  }

  /** One step at a time; under another teacher or computer it ends without a word. */
  async function run(work: (step: Step) => Promise<void>, failed: (reason: string) => string): Promise<void> {
    const bound = binding.peek()
    // A call during another step is dropped, not queued; a missed check comes again with a later
    // poll.
    if (!bound || busy.peek() || !life.holds()) return
    const wait = async <T>(awaited: Promise<T>, changed: string) => {
      const result = await life.wait(awaited)
      await rebind()
      // If the step began with binding A and `rebind` reads A again, the object is the same and
      // the step goes on. If it reads B, `open` has replaced the object, and the result is given
      // up with the caller's words.
      if (binding.peek() !== bound) throw new Error(changed)
      return result
    }
    const step = { env, hub, life, handOver, place, binding: bound, wait }
    busy.value = true
    try {
      // `draft` reads anew at each call, so the step sees its own saves; `save` stays with the
      // scope the step began in.
      await work({ ...step, draft: () => draft.peek(), save: (change) => save(bound, change) })
    } catch (error) {
      if (!(error instanceof PageEnded))
        said.value = { tone: 'bad', text: failed(errorText(error, '请检查连接')) }
    } finally {
      busy.value = false
    }
  }

  async function submit(step: Step): Promise<void> {
    if (draft.peek().submission) return
    await submitRequest(step)
    said.value = { text: '项目已保存在手机里，等待发到电脑并确认保存。' }
    // By then `run` has released `busy`, which would otherwise drop this check.
    env.clock.after(FIRST_CHECK_MS, poll)
  }

  async function follow(step: Step): Promise<void> {
    const { submission } = draft.peek()
    if (!submission) return
    const progress = await checkRequest(step, submission)
    // Set before `confirmed` is called, so that a throw from there replaces it with a warning: the
    // exam has arrived, but the page cannot turn to it.
    said.value = 'text' in progress ? progress : { tone: 'ok', text: PROJECTS_ARRIVED }
    try {
      if ('batchId' in progress) confirmed(progress.batchId)
    } catch (error) {
      said.value = { tone: 'warn', text: errorText(error) }
    }
  }

  const check = () => run(follow, (reason) => `电脑保存情况尚未确认：${reason}`)

  function poll(): void {
    const { submission } = draft.peek()
    // Every state but confirmed is asked about again, failed too. A page hidden at one 15-second
    // tick asks at the next one that finds it visible.
    if (submission && submission.state !== 'confirmed' && env.page.visible()) void check()
  }

  /** Where the binding cannot be read, nothing is offered; the rest of the page does without it. */
  const begin = (first: Promise<void>) =>
    void life
      .wait(first)
      .then(rebind)
      .then(poll)
      .catch(() => undefined)

  // Without a class or students no timer starts, so no binding is read unasked, and `edit` and
  // `submit` do nothing.
  if (!config.__local && classId && students.length > 0) {
    env.clock.after(0, () => begin(Promise.resolve()))
    env.clock.every(POLL_MS, poll)
    env.page.on('pageshow', ({ restored }) => {
      if (restored) begin(hub.verifyNativeAccount(true))
    })
  }

  return {
    roster,
    eligibility,
    obstacle: computed(() => lost.value ?? obstacle.value),
    draft,
    busy,
    status: computed(() => said.value ?? restingStatus(draft.value, eligibility.value)),
    check,
    submit: () =>
      run(
        submit,
        (reason) =>
          `项目未确认同步：${reason}；${draft.peek().submission ? '请勿重复创建' : '请核对后重试'}。`,
      ),
    edit(change) {
      const bound = binding.peek()
      // A submission in the draft locks the form until `startAnother` clears it.
      if (!bound || draft.peek().submission || !life.holds()) return
      // Shown before it is stored: if the write fails, what was typed stays on the screen, and the
      // next edit writes it along.
      draft.value = { ...draft.peek(), form: { ...draft.peek().form, ...change } }
      try {
        save(bound, {})
        said.value = undefined
      } catch {
        said.value = { tone: 'bad', text: '项目草稿保存失败，请勿关闭页面' }
      }
    },
    startAnother() {
      const bound = binding.peek()
      if (!bound || busy.peek() || !life.holds()) return
      drafts.clear(DRAFT_KIND, id, bound.scope)
      // The binding is the same; opening it again puts the emptied draft on the screen and clears
      // the message.
      open(bound)
    },
    async startAfresh() {
      try {
        await life.wait(acceptScopeReset(reading))
        await rebind()
      } catch (error) {
        obstacle.value = { reason: errorText(error, '重新设置失败，请稍后再试'), mayReset: true }
      }
    },
  }
}

function restingStatus({ submission }: FinalConfigDraft, eligibility: Eligibility | undefined): Message {
  // Seen only while `said` is empty, as after an edit. A submission without a state counts as
  // none.
  switch (submission?.state) {
    case undefined:
      return eligibility?.ok === false
        ? { tone: 'warn', text: eligibility.reason }
        : { text: '保存后请等电脑成绩册确认，再开始录入。' }
    case 'sending':
      return { text: '项目请求已保存，正在交给手机待传队列…' }
    case 'confirmed':
      return { tone: 'ok', text: '电脑成绩册已收到项目，可在上方选择新考试，按电脑最新项目标准登记。' }
    case 'failed':
      return { tone: 'bad', text: `电脑保存失败：${textOf(submission.reason) || '请在电脑核对'}` }
    default:
      return { text: '项目已保存在手机里，正在等待电脑确认；请勿重复创建。' }
  }
}
