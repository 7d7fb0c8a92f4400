/*
 * Chooses what the desktop page shows: a notice outside the workbench, a connect card until a
 * teacher is linked, and otherwise the desk. The choices are made here, above the frame, so they
 * and the toast survive a switch between card and desk.
 */
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { useTraining, useTrainingStorage } from '../use-training.ts'
import { createChoices } from './choices.ts'
import { ConnectCard, NoWorkbench } from './frame/connect-card.tsx'
import { DeskFrame } from './frame/frame.tsx'
import { Toast } from './frame/toast.tsx'
import './desk.css'

const MARK = 'desktop-training-workspace'

/** The application as the desktop workbench frames it: management on one wide screen; field work stays on the phone. */
export function DesktopTrainingWorkspace() {
  const { desktop, identity } = useTraining()
  const framed = useMemo(() => desktop.desktopTrainingHost() !== undefined, [desktop])
  const choices = useMemo(createChoices, [])
  const { token, currentSchoolId } = identity.signedIn
  // The hook stands first in the chain; behind a `&&` it would be skipped in some draws.
  const connected = useTrainingStorage() && token.value && currentSchoolId.value

  useLayoutEffect(() => {
    document.body.classList.add(MARK)
    return () => document.body.classList.remove(MARK)
  }, [])

  if (!framed) return <NoWorkbench />
  return (
    <>
      {connected ? <DeskFrame choices={choices} /> : <ConnectCard />}
      <Toast toast={choices.toast} />
    </>
  )
}
