/*
 * Shows one of four faces for the view it is given: a notice while the owner is unsettled, a card
 * for a foreign timing, a card for another project's timing, or the stage itself. The view decides
 * which, and the panel keeps no state. Actions go back through the callbacks in the props, and an
 * error stands below whichever face is shown.
 */
import type { ReadonlySignal } from '@preact/signals'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { NOT_CONFIRMED } from './shared.ts'
import { type StageProps, StopwatchStage } from './stage.tsx'
import type { OtherTimingPlace, Phase, StopwatchView } from './view.ts'

export interface PanelProps {
  view: StopwatchView
  /**
   * Phase, caption and hint are left out because Face takes them from the view, so stage and view
   * can't disagree.
   */
  stage: Omit<StageProps, 'phase' | 'caption' | 'hint'>
  /**
   * A signal, because it can change while a timing is being painted, without the panel being drawn
   * again.
   */
  needsReview: ReadonlySignal<boolean>
  error: string
  onGo: () => void
  onPause: () => void
  /**
   * Gets the question to put to the teacher; the timing is dropped or moved away only after a yes
   * to it.
   */
  onGiveUp: (question: string) => void
}

/** Says of a timing that isn't this page's why it can't be gone on with. */
export const DETACHED_TEXT =
  '它属于别的队伍、训练或班级，或是在另一台电脑旁开始的；这里不能继续，也不能登记它的成绩。'

/**
 * Each text ends the sentence that OtherProject begins with the label and "尚未结束，", so it has to
 * read on from a comma.
 */
const PLACES: Readonly<Record<OtherTimingPlace, string>> = {
  page: '请返回原项目处理。',
  gone: '但这里已不能登记它的成绩。',
  detached: DETACHED_TEXT,
}

/** The stopwatch as a page shows it, or the reason why there is none to use at the moment. */
export function StopwatchPanel(props: PanelProps) {
  return (
    <div class="m-block">
      <Face {...props} />
      {props.error && (
        <div class="m-sw-error">
          <Notice tone="bad">{props.error}</Notice>
        </div>
      )}
    </div>
  )
}

function Face({ view, stage, needsReview, ...actions }: PanelProps) {
  switch (view.kind) {
    case 'unsettled':
      return <Notice tone="warn">{NOT_CONFIRMED}</Notice>
    case 'foreign':
      return <ForeignTiming {...view} {...actions} />
    case 'otherProject':
      return <OtherProject {...view} {...actions} />
    case 'stage':
      return (
        <>
          <StopwatchStage {...stage} phase={view.phase} caption={view.caption} hint={view.hint} />
          <Review needed={needsReview} />
          <UnseenControls
            phase={view.phase}
            {...actions}
            onEnd={(event) => stage.onEnd(stage.taps.pressed(event))}
          />
        </>
      )
  }
}

/**
 * Reading the signal here redraws this strip alone when it changes. The strip stays in the page
 * and is only hidden.
 */
function Review({ needed }: { needed: ReadonlySignal<boolean> }) {
  return (
    <div class="m-strip warn m-sw-review" data-sw-review="" role="status" hidden={!needed.value}>
      <span>本次计时经历后台恢复或系统时钟变化，成绩提交前需核对。</span>
    </div>
  )
}

interface ControlProps extends Pick<PanelProps, 'onGo' | 'onPause'> {
  phase: Phase
  onEnd: (event: MouseEvent) => void
}

/** For keyboards and screen readers. The button for laps floats over the page. */
function UnseenControls({ phase, onGo, onPause, onEnd }: ControlProps) {
  // Ending is offered only while the clock stands, so from here a running timing is paused first.
  // When idle the end button is there but disabled.
  const running = phase === 'running'
  return (
    <div class="m-sw-btns m-unseen">
      {running ? (
        <button type="button" class="m-sw-btn" id="sw-pause" onClick={onPause}>
          <span class="m-sw-icon" aria-hidden="true">
            Ⅱ
          </span>
          暂停
        </button>
      ) : (
        <>
          <button type="button" class="m-sw-btn start" id="sw-go" onClick={onGo}>
            {phase === 'paused' ? '继续' : '开始'}
          </button>
          <button
            type="button"
            class="m-sw-btn stop"
            id="sw-stop"
            disabled={phase === 'idle'}
            onClick={onEnd}
          >
            结束并归零
          </button>
        </>
      )}
    </div>
  )
}

/**
 * Taken from the view's own type, so that a field added to that kind arrives here by itself.
 */
type OtherProjectProps = Omit<Extract<StopwatchView, { kind: 'otherProject' }>, 'kind'> &
  Pick<PanelProps, 'onGiveUp'>

/**
 * The way back and giving up are independent of each other: either, both or neither may be
 * offered. The line about the other class appears only where giving up is not allowed. An empty
 * label is replaced separately in the text and in the question.
 */
function OtherProject({ label, back, mayGiveUp, place, ofOtherClass, onGiveUp }: OtherProjectProps) {
  return (
    <div class="m-sw-conflict">
      <Card title="另一项目正在计时" icon="timer">
        <p>
          {label || '未命名项目'}尚未结束，{PLACES[place]}
        </p>
        {ofOtherClass && !mayGiveUp && <p>原班级计时已保留，请返回原班级处理。</p>}
        {back && <Button href={back}>返回原计时处理</Button>}
        {mayGiveUp && (
          <button
            type="button"
            class="m-btn ghost bad"
            data-sw-discard=""
            onClick={() => onGiveUp(`确认放弃“${label || '原项目'}”计时？`)}
          >
            放弃原计时
          </button>
        )}
      </Card>
    </div>
  )
}

/**
 * Only a timing that names no owner can be given up here, and the stopwatch then archives it
 * instead of discarding it. One with an owner gets the explanation without a button.
 */
function ForeignTiming({ isUnowned, onGiveUp }: Pick<PanelProps, 'onGiveUp'> & { isUnowned: boolean }) {
  return (
    <div class="m-sw-conflict">
      <Card title="有一份其他账号、原电脑或旧版计时尚未处理" icon="timer">
        <p>当前环境不能继续或登记这份计时；请切回原账号和电脑核对。</p>
        {isUnowned && (
          <Button look="ghost" onPress={() => onGiveUp('无法确认旧计时归属。确认放弃它？')}>
            放弃旧计时
          </Button>
        )}
      </Card>
    </div>
  )
}
