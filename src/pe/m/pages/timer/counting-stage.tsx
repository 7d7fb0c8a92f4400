/*
 * Draws the running countdown or interval practice: a shrinking ring, large digits, a status line
 * and the buttons. The components keep no state of their own. They read the signals of the
 * Counting object, and a press calls one of its methods, which changes those signals and so brings
 * the next drawing. The stage works out whether a length is set and passes that on to the buttons.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { clockParts } from '../../timing/clock-text.ts'
import type { TimerSnapshot } from '../../timing/timer/timer.ts'
import type { Counting } from './counting.ts'
import '../../../../kit/ui/scores/stopwatch.css'

/** The time that is left, large enough for the far end of the hall, and what can be done about it. */
export function CountingStage({ counting }: { counting: Counting }) {
  const isInterval = counting.mode.value === 'interval'
  const now = counting.now.value
  const left = isInterval ? now.phaseRemainingMs : now.remainingMs
  // A countdown has no fixed whole here: 10 s gone and 20 s left make 30 s, and after 30 s more
  // are added it is 10 + 50 = 60 s, so the ring jumps from 20/30 to 50/60.
  const whole = isInterval ? now.phaseDurationMs : now.elapsedMs + now.remainingMs
  const [main, hundredths] = clockParts(left)
  // Keeps the ring from dividing by zero, and a countdown of nothing from being called finished.
  const isSet = whole > 0
  return (
    <>
      <section class={now.running ? 'm-sw-stage timer-stage on' : 'm-sw-stage timer-stage'}>
        <Ring share={isSet ? left / whole : 0} />
        <p class="m-sw-context">
          {now.ended && isSet ? <b>时间到</b> : isInterval ? place(now) : isSet ? '倒计时' : '请设置时长'}
        </p>
        <p class="m-sw-big">
          <span class="m-sw-main">{main}</span>
          <span class="m-sw-cs">{hundredths}</span>
        </p>
      </section>
      {now.needsReview && <Notice tone="warn">本次计时经历后台恢复或系统时钟变化，请核对后使用。</Notice>}
      <Controls counting={counting} isSet={isSet} />
    </>
  )
}

function Controls({ counting, isSet }: { counting: Counting; isSet: boolean }) {
  const { running, ended, elapsedMs } = counting.now.value
  const over = ended && isSet
  // A paused timer is not running but has elapsed time, so it still counts as begun and offers to
  // go on.
  const begun = running || over || elapsedMs > 0
  return (
    <div class="timer-controls">
      {over ? (
        <Button icon="refresh" onPress={counting.reset}>
          再来一轮
        </Button>
      ) : (
        <Button icon={running ? 'pause' : 'play_arrow'} disabled={!isSet} onPress={counting.run}>
          {running ? '暂停' : begun ? '继续' : '开始'}
        </Button>
      )}
      <Button look="ghost" disabled={!begun} onPress={counting.reset}>
        归零
      </Button>
      {begun && !over && (
        <Button look="ghost" onPress={counting.extend}>
          +30 秒
        </Button>
      )}
      {running && counting.mode.value === 'interval' && (
        <Button look="ghost" onPress={counting.skip}>
          跳过本段
        </Button>
      )}
    </div>
  )
}

/** A lane line round the stage that grows shorter. */
function Ring({ share }: { share: number }) {
  // With a path length of 100, dashes are percentages whatever the size on screen: a share of 0.25
  // gives a dash of 25 and a gap of 100.
  const line = { width: '100%', height: '100%', rx: 14, pathLength: 100 }
  return (
    <svg class="timer-ring" aria-hidden="true">
      <rect {...line} />
      <rect {...line} stroke-dasharray={share < 1 ? `${100 * Math.max(0, share)} 100` : undefined} />
    </svg>
  )
}

function place({ phase, phaseLabel, totalPhases }: TimerSnapshot): string {
  // Work and rest make one group, so 12 parts are 6 groups. The phase counts from zero: phase 2 is
  // shown as part 3 of group 2. Rounding up lets a last work part without a rest count as a group.
  const groups = Math.ceil(totalPhases / 2)
  return `${phaseLabel} · 第 ${phase + 1} / ${totalPhases} 段 · 第 ${Math.floor(phase / 2) + 1} / ${groups} 组`
}
