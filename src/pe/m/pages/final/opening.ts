import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { BlockedKind } from '../../score-entry/class-scope/score-classes.ts'
import type { ScorePlace } from '../../score-page/frame.tsx'
import { openScorePage } from '../../score-page/opening.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { ownTiming, type StopwatchState } from '../../timing/stopwatch/record.ts'
import { createSession, type FinalSession } from './session.ts'
import { createSetUp, type SetUp } from './set-up/set-up.ts'
import { PROJECTS_ARRIVED } from './words.ts'
import { firstChosen, timedChosen } from './work/choice.ts'
import { offeredExams } from './work/exams.ts'
import { chosenUnderWay } from './work/under-way.ts'
import { notedPlace, notePlace } from './work-place.ts'
import { createFileCheck, type FileCheck } from './workspace/file-check.ts'
import { createWorkspace, type Workspace } from './workspace/workspace.ts'

/** What the page of an address is made of. */
export interface FinalParts {
  place: ScorePlace
  /** Why there is no class, or no task, to work for. */
  blocked?: BlockedKind | 'task' | undefined
  /** Where the computer has an exam for the class. */
  session?: FinalSession | undefined
  /** None of these three under a task. */
  workspace?: Workspace | undefined
  setUp?: SetUp | undefined
  fileCheck?: FileCheck | undefined
}

interface Deps {
  env: Env
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  timing(): StopwatchState | null
  /** The page has been opened anew in its own place, by itself or by the teacher. */
  isReloaded: boolean
  /** Scrolls to class and items. */
  showTop(): void
}

export function openFinalPage({ env, hub, drafts, life, timing, isReloaded, showTop }: Deps): FinalParts {
  const { config } = life
  const address = env.page.address()
  const opened = openScorePage(config, address, 'final')
  const underTask = address.searchParams.has('task')
  const bare: ScorePlace = { domain: 'final', hub, config, address, underTask }
  const { className } = readClassAddress(address)
  if (opened.state !== 'open') {
    if (underTask || opened.state === 'task-blocked') return { place: bare, blocked: 'task' }
    return { place: bare, blocked: opened.kind, workspace: createWorkspace({ env, hub, className }) }
  }

  const { roster, task } = opened
  const exams = offeredExams(config, task)
  const before = isReloaded ? notedPlace(env) : undefined
  // A task is gone through from its first item on.
  const underWay = () =>
    task ? undefined : chosenUnderWay({ env, drafts, scope: life.binding.formScope, roster }, exams)
  const first =
    timedChosen(exams, opened, ownTiming(timing()), address) ?? firstChosen(exams, before, underWay)
  const date = before?.date ?? ''
  const session = first && createSession({ env, hub, drafts, life, roster, task, exams, first, date, timing })
  const place = { ...bare, roster, guard: session?.guard }
  if (before?.isNew && first?.exam.id === before.examId) session?.say('ok', PROJECTS_ARRIVED)
  if (task) return session ? { place, session } : { place, blocked: 'task' }

  const workspace = createWorkspace({ env, hub, className, roster, isLocal: config.__local === true })
  const confirmed = (examId: string) => turnToNewExam({ env, session, workspace, showTop }, examId)
  return {
    place,
    session,
    workspace,
    setUp: createSetUp({ env, hub, drafts, life, roster, confirmed }),
    fileCheck: session && createFileCheck({ life, roster, exam: session.book.exam }),
  }
}

type Turning = Pick<Deps, 'env' | 'showTop'> & Pick<FinalParts, 'session'> & { workspace: Workspace }

/** Unless the teacher is at work: then it waits among the others. Throws when the open sheet could not be kept. */
function turnToNewExam({ env, session, workspace, showTop }: Turning, examId: string): void {
  if (session?.hasDraft() || workspace.folds.open.peek().has('tools')) return
  if (session && !session.guard.isKept()) {
    throw new Error('电脑已建新考试，但旧批手机上的已录状态未能保存；请保持页面开启并重试核对。')
  }
  if (session?.book.exam.peek().id !== examId) showTop()
  const exam = session?.exams.find(({ id }) => id === examId)
  if (session && exam) {
    session.choice.switchBatch(exam)
    workspace.folds.set('setUp', false)
    session.say('ok', PROJECTS_ARRIVED)
    return
  }
  // The page is drawn from one configuration, and the exam stands in a newer one.
  notePlace(env, { examId, itemName: '', date: session?.book.chosenDate.peek() ?? '', isNew: true })
  env.page.reload()
}
