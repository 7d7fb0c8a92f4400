/*
 * Draws the final exam page out of parts that were opened beforehand: notices for a blocked class
 * or task, the score entry, and the workspace with its set-up card. One `view` signal joins the
 * footer bar, the entry screen and the way back from the set-up card. Beside the drawing, a hook
 * watches the workspace and the unsent results, and looks for news once neither is busy.
 */
import './final.css'
import { computed, effect, useSignal } from '@preact/signals'
import { useEffect } from 'preact/hooks'
import type { Env } from '../../../../kit/env/env.ts'
import { openSmartEntry } from '../../score-entry/text/open.ts'
import { ClassBlocked, ScoreFrame, TaskBlocked } from '../../score-page/frame.tsx'
import { PE_CONFIG_REFRESH } from '../../shell/config-refresh/config-refresh.tsx'
import { reloadOnNews } from './auto-reload.ts'
import { EntryHead } from './entry/head.tsx'
import { revealSaveButton } from './entry/panel.tsx'
import { EntryScreen, type View, ViewBar } from './entry/screen.tsx'
import { smartEntryOptions } from './entry/smart-entry.ts'
import { NoExam } from './no-exam.tsx'
import type { FinalParts } from './opening.ts'
import type { SessionProps } from './session.ts'
import { SetUpCard } from './set-up/card.tsx'
import { isGraded } from './work/exams.ts'
import { WorkspaceSection } from './workspace/screen/section.tsx'

interface Props extends FinalParts {
  env: Pick<Env, 'session' | 'page'>
}

export function FinalPage(props: Props) {
  const { place, blocked, session, workspace, setUp, fileCheck } = props
  const view = useSignal<View>('entry')
  // Both hooks stand above the early return, because hooks must run in the same order on each
  // drawing; a page blocked by its task therefore still looks for news.
  useAutoReload(props)
  useEffect(() => {
    if (place.config.__local && !blocked) place.hub.showState('只在手机登记', '')
  }, [place, blocked])
  if (blocked === 'task') return <TaskBlocked place={place} />

  const backToEntry = () => {
    view.value = 'entry'
    scrollTo(0, 0)
    revealSaveButton()
  }
  // A missing roster and an empty one count alike: with a session, the class notice then replaces
  // both the head and the entry screen, while the footer stays.
  const hasStudents = !!place.roster?.students.length
  return (
    <ScoreFrame
      place={place}
      checkNow
      actions={session && <SmartStart session={session} />}
      foot={session && <ViewBar session={session} view={view} />}
    >
      {blocked && <ClassBlocked place={place} kind={blocked} />}
      {session && !hasStudents && <ClassBlocked place={place} kind="no-roster" />}
      {!blocked && (hasStudents || !session) && <Head {...props} />}
      {session && hasStudents && <EntryScreen session={session} view={view} hub={place.hub} />}
      {workspace && (
        <WorkspaceSection workspace={workspace} fileCheck={fileCheck}>
          {setUp && <SetUpCard setUp={setUp} folds={workspace.folds} onBack={backToEntry} />}
        </WorkspaceSection>
      )}
    </ScoreFrame>
  )
}

/** By itself: whether projects can be set up is known only after the first drawing. */
function Head({ place, session, workspace, setUp }: FinalParts) {
  // Eligibility is undefined until it is known, and only a plain true opens the way to the set-up
  // card.
  const maySetUp = setUp?.eligibility.value?.ok === true
  const onSetUp = maySetUp ? () => workspace?.folds.reveal('setUp') : undefined
  if (session) return <EntryHead session={session} place={place} onSetUp={onSetUp} />
  return workspace ? <NoExam place={place} folds={workspace.folds} maySetUp={maySetUp} /> : null
}

function SmartStart({ session }: SessionProps) {
  const enterSmartly = () => {
    const options = smartEntryOptions(session)
    if (options) openSmartEntry(options)
  }
  return (
    <button
      type="button"
      id="smart-start"
      class="m-link"
      hidden={isGraded(session.book.item.value)}
      onClick={enterSmartly}
    >
      智能录入
    </button>
  )
}

/** Looks again whenever a result has left for the outbox, and when the workspace is closed. */
function useAutoReload({ env, place, session, workspace }: Props): void {
  useEffect(() => {
    // Derived signals, so the effect below runs again when the answer or the count changes, not at
    // each change of the sheet.
    const isWorking = computed(() => workspace?.folds.isInUse.value ?? false)
    const unsent = computed(() => session?.book.sheet.value.unsent.length)
    const { look, stop } = reloadOnNews({
      env,
      fingerprint: PE_CONFIG_REFRESH.fingerprint(place.config, place.address.pathname),
      isIdle: () => !isWorking.peek() && !place.guard?.refusal(),
    })
    const stopLooking = effect(() => {
      // Two unsent results falling to one start nothing; at none, or without a session, it looks.
      // The microtask runs `look` outside this effect, so signals read there do not become its
      // triggers.
      if (!isWorking.value && !unsent.value) queueMicrotask(look)
    })
    return () => {
      stop()
      stopLooking()
    }
  }, [env, place, session, workspace])
}
