import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import { keepStill } from '../../../../../kit/ui/layout/keep-still.ts'
import { ignoreSecondTap } from '../../../hub/chrome/second-tap.ts'
import { TimingLeftHere } from '../../../score-page/run/left-here.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import { lessonLabel } from '../../../shell/lessons/resolution.ts'
import { clockText } from '../../../timing/clock-text.ts'
import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import type { ForgottenResult } from '../entry/forgotten.ts'
import { LessonRefused } from '../no-class-test.tsx'
import type { ClassTestSession } from '../session.ts'
import { rosterOf } from './heat-panel.tsx'

interface SessionProps {
  session: ClassTestSession
}

/** Stands in place of the test of a lesson that is closed: what was measured or typed in it still finds its student. */
export function ClosedLesson({ session, token }: SessionProps & { token: string }) {
  const { heat, forgotten, lesson, item, closed } = session
  const hasLaps = useComputed(() => heat.laps.value.length > 0).value
  const timing = useComputed(session.timing).value
  const typed = forgotten.results.value
  const kinds = [hasLaps || timing ? '计时' : '', typed.length > 0 ? '输入' : '']
  const [work] = useState(kinds.filter(Boolean).join('和'))
  // At midnight it takes the place of a test that may be scrolled down to its runners.
  useLayoutEffect(() => scrollTo(0, 0), [])
  if (!hasLaps && !timing && typed.length === 0) {
    return (
      <>
        <TimingLeftHere />
        <LessonRefused title={work ? `这节课的${work}已处理完` : undefined} reason={closed} token={token} />
      </>
    )
  }
  return (
    <section class="m-block">
      <Card
        title={item.value.name}
        note={`${lessonLabel(lesson)}。这里只处理当时的${work}，成绩记在那一天。`}
        icon={work === '输入' ? 'edit' : 'timer'}
      >
        {typed.map((result) => (
          <Typed key={result.pupil.uid} result={result} forgotten={forgotten} />
        ))}
        {timing && <LeftClock session={session} timing={timing} />}
      </Card>
      {hasLaps && <Runners session={session} />}
    </section>
  )
}

/** Of somebody whose button was forgotten. The next one, or the way out, takes its place at the first tap. */
function Typed({ result, forgotten }: Pick<ClassTestSession, 'forgotten'> & { result: ForgottenResult }) {
  return (
    <div class="m-row class-typed" onPointerDown={(tap) => ignoreSecondTap(document, tap)}>
      <b class="m-grow">
        {result.pupil.name} {result.text}
      </b>
      <span class="m-row">
        <Button look="small" onPress={() => forgotten.save(result)}>
          保存到那一天
        </Button>
        <Button look="small ghost" onPress={() => forgotten.drop(result)}>
          不要了
        </Button>
      </span>
    </div>
  )
}

function Runners({ session }: SessionProps) {
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => (list.current ? keepStill(list.current).stop : undefined), [])
  return (
    <div ref={list}>
      <RunRoster adapter={rosterOf(session)} />
    </div>
  )
}

/** In place of the stopwatch, which would go on. */
function LeftClock({ session, timing }: SessionProps & { timing: OpenTiming }) {
  const { running, laps, elapsedMs } = timing
  const end = () => {
    try {
      // Paused without a lap, it holds the time of one runner. Left running, it holds nobody's.
      if (!running && laps.length === 0) session.heat.stop(elapsedMs)
      // `stop` would tell the test that stood here before midnight, and the time would count.
      PE_SW.discard()
    } catch (error) {
      session.say('bad', errorText(error, '秒表操作失败，请重试'))
    }
  }
  return (
    <>
      <p>秒表还没结束，{running ? '一直在走' : `停在 ${clockText(elapsedMs)}`}。</p>
      <Button look="ghost" onPress={end}>
        结束计时
      </Button>
    </>
  )
}
