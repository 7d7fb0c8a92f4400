import type { ReadonlySignal } from '@preact/signals'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { NOT_CONFIRMED } from './shared.ts'
import { type StageProps, StopwatchStage } from './stage.tsx'
import type { Phase, StopwatchView } from './view.ts'

export interface PanelProps {
  view: StopwatchView
  stage: Omit<StageProps, 'phase' | 'caption' | 'hint'>
  needsReview: ReadonlySignal<boolean>
  error: string
  onGo: () => void
  onPause: () => void
  onDiscard: (label: string) => void
  onArchive: (kind: 'unowned' | 'detached') => void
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
      return <ForeignTiming archive={view.archive} onArchive={actions.onArchive} />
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

type OtherProjectProps = Omit<Extract<StopwatchView, { kind: 'otherProject' }>, 'kind'> &
  Pick<PanelProps, 'onDiscard' | 'onArchive'>

function OtherProject({ label, back, aside, isLost, onDiscard, onArchive }: OtherProjectProps) {
  return (
    <div class="m-sw-conflict">
      <Card title="另一项目正在计时" icon="timer">
        <p>
          {label || '未命名项目'}尚未结束，{isLost ? '但这里已不能登记它的成绩。' : '请返回原项目处理。'}
        </p>
        {!aside && <p>原班级计时已保留，请返回原班级处理。</p>}
        {back && <Button href={back}>返回原计时处理</Button>}
        {aside === 'discard' && (
          <button type="button" class="m-btn ghost bad" data-sw-discard="" onClick={() => onDiscard(label)}>
            放弃原计时
          </button>
        )}
        {aside === 'archive' && <ArchiveButton kind="detached" onArchive={onArchive} />}
      </Card>
    </div>
  )
}

interface ForeignProps extends Pick<PanelProps, 'onArchive'> {
  archive: 'unowned' | 'detached' | undefined
}

function ForeignTiming({ archive, onArchive }: ForeignProps) {
  return (
    <div class="m-sw-conflict">
      <Card title="有一份其他账号、原电脑或旧版计时尚未处理" icon="timer">
        <p>当前环境不能继续或登记这份计时；请切回原账号和电脑核对。</p>
        {archive && <ArchiveButton kind={archive} onArchive={onArchive} />}
      </Card>
    </div>
  )
}

function ArchiveButton({
  kind,
  onArchive,
}: Pick<PanelProps, 'onArchive'> & { kind: 'unowned' | 'detached' }) {
  return (
    <Button look="ghost" onPress={() => onArchive(kind)}>
      {kind === 'unowned' ? '保留旧计时并重新开始' : '保留原电脑计时并重新开始'}
    </Button>
  )
}
