/*
 * Turns the address, and a grade the teacher may have picked, into the state of the opening, and
 * draws the screen that belongs to it. An open test with at least one project gets a session and
 * the test screen; without a project a notice takes their place. A grade picked in the card flows
 * back into the opening, which is then worked out again and can lead on to the test.
 */
import './fitness.css'
import { useEffect, useMemo, useState } from 'preact/hooks'
import type { Env } from '../../../../../kit/env/env.ts'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import {
  ClassBar,
  ClassBlocked,
  ScoreFrame,
  type ScorePlace,
  TaskBlocked,
} from '../../../score-page/frame.tsx'
import { openTiming } from '../../../timing/stopwatch/stopwatch.ts'
import { beganHere } from '../../../timing/stopwatch/way-back.ts'
import { type FitnessTest, openTest } from '../opening/open-test.ts'
import { createSession, type SessionDeps } from '../session.ts'
import { OtherTiming } from '../timed/other-timing.tsx'
import { type TimingPlace, timerOrigin } from '../timed/own-timing.ts'
import { GradeCard } from './grade-card.tsx'
import { TestScreen } from './test-screen.tsx'

interface Props extends Pick<SessionDeps, 'hub' | 'drafts' | 'life'> {
  env: Env
}

/** The test of the address, or the reason why there is none yet. */
export function FitnessPage({ env, hub, drafts, life }: Props) {
  const [pickedGrade, pickGrade] = useState<number>()
  const { config } = life
  // Kept as one object while env stays the same. A new one at each draw would run openTest again,
  // and the new opening would in turn replace the session.
  const address = useMemo(() => env.page.address(), [env])
  const opening = useMemo(() => openTest(config, address, pickedGrade), [config, address, pickedGrade])
  // The session depends on the opening, so a picked grade that leads to another opening also
  // brings another session. When the test is not open or has no projects, this is undefined and
  // nothing is created.
  const session = useMemo(() => {
    const test = opening.state === 'open' ? opening.test : undefined
    const firstProject = test?.projects[0]
    return test && firstProject && createSession({ env, hub, drafts, life, test, firstProject, openTiming })
  }, [opening, env, hub, drafts, life])

  const place: ScorePlace = { domain: 'fitness', hub, config, address }
  const timingPlace = { env, formScope: life.binding.formScope }
  switch (opening.state) {
    case 'task-blocked':
      return <TaskBlocked place={place} />
    case 'class-blocked': {
      // Offers the way back to the class being timed, unless beganHere holds for this address. The
      // timing is read with peek, so a later change of it does not by itself redraw this screen.
      const href = timerOrigin(timingPlace, openTiming.peek())
      const first =
        href && !beganHere(href, address) ? [{ label: '返回正在计时的原班级', href, primary: false }] : []
      return (
        <ScoreFrame place={place}>
          <ClassBlocked place={place} kind={opening.kind} first={first} />
        </ScoreFrame>
      )
    }
    case 'no-grade':
      return (
        <GradeCard
          place={{ ...place, roster: opening.roster }}
          conflict={opening.conflict}
          onPick={pickGrade}
        />
      )
    case 'open': {
      const { test } = opening
      const inClass = { ...place, roster: test.roster, underTask: test.task !== undefined }
      // An open test is without a session only when its project list is empty.
      if (!session) return <NoItems place={inClass} test={test} timingPlace={timingPlace} />
      return <TestScreen env={env} session={session} place={inClass} />
    }
  }
}

interface NoItemsProps {
  place: ScorePlace
  test: FitnessTest
  timingPlace: TimingPlace
}

function NoItems({ place, test, timingPlace }: NoItemsProps) {
  const { hub } = place
  const open = openTiming.value
  // Runs after drawing, because it changes the hub's display and not this component, and runs
  // again only for another hub.
  useEffect(() => hub.showState('待核对', 'warn'), [hub])
  return (
    <ScoreFrame place={place}>
      <ClassBar place={place} step="project" />
      {open && <OtherTiming hub={hub} place={timingPlace} timing={open} />}
      <Notice tone="bad">
        {test.task
          ? '电脑下发的任务没有可登记项目。请在电脑端核对项目后重新下发。'
          : '当前年级的项目规则未能加载，请更新 APP 后重试。'}
      </Notice>
    </ScoreFrame>
  )
}
