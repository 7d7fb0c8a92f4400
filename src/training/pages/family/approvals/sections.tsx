/*
 * Draws two parts of an approvals screen: parents asking to be bound to a child, and requests for
 * leave. It keeps no state: a press goes out through onDecide, and progress comes back as busyKey,
 * which is compared with the key built by bindingKey or leaveKey. Bindings arrive as one list and
 * are split here by status, while leave arrives already split into pending and decided. Both parts
 * share the same pair of buttons, the same block for settled requests and the same wording of the
 * outcome.
 */
import type { ComponentChildren } from 'preact'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { LeaveRequest } from '../../../api/endpoints/leave-requests.ts'
import type { ParentBinding } from '../../../api/endpoints/parent-bindings.ts'
import { eventLabel } from '../../../catalogue/sub-events.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { leaveTime } from './session.ts'

/**
 * While busyKey is set, the buttons of all cards given it are disabled, not just those of its own
 * card, so no second decision can start there. Undefined frees them again.
 */
interface Deciding {
  /** That of the request whose decision is on its way. */
  busyKey: string | undefined
}

interface BindingSectionsProps extends Deciding {
  bindings: readonly ParentBinding[]
  /**
   * A binding is named by the pair of parent and athlete, since one parent may ask for several
   * children and one child may have several parents.
   */
  onDecide: (parentId: string, athleteId: string, approve: boolean) => void
}

interface LeaveSectionsProps extends Deciding {
  pending: readonly LeaveRequest[]
  decided: readonly LeaveRequest[]
  /**
   * Looked at only when pending is empty. Requests already in hand stay on screen after a failed
   * load, without the retry strip.
   */
  failed: boolean
  onDecide: (id: string, approve: boolean) => void
  onRetry: () => void
}

/**
 * Limits the settled leave only; settled bindings are listed in full. The first ten are taken in
 * the order given, so the caller's order decides which ones show.
 */
const LISTED_DECIDED = 10

/**
 * The prefix keeps a leave key from ever equalling a binding key when both sections share one
 * busyKey. The id 7 gives leave-7.
 */
export const leaveKey = (id: string): string => `leave-${id}`

/**
 * Takes just the two ids, so a caller can build the same key from what onDecide hands it, without
 * the whole binding. Parent p1 and athlete a1 give binding-p1-a1.
 */
export const bindingKey = ({ parentId, athleteId }: Pick<ParentBinding, 'parentId' | 'athleteId'>): string =>
  `binding-${parentId}-${athleteId}`

/**
 * Empty, null and undefined parts are dropped before joining, so a missing class or reason leaves
 * no stray separator: '一班' and '' give '一班'.
 */
const dotted = (...parts: (string | null | undefined)[]) => parts.filter(Boolean).join(' · ')

export function BindingSections({ bindings, busyKey, onDecide }: BindingSectionsProps) {
  const pending = bindings.filter(({ status }) => status === 'pending')
  // The exact opposite of the test above, so a binding lands in one list and not both, and a
  // status unknown here counts as settled.
  const decided = bindings.filter(({ status }) => status !== 'pending')
  return (
    <>
      <h2 class="m-bigtitle">
        家长绑定审批
        <small>{`${pending.length} 条待处理`}</small>
      </h2>
      <section class="m-block">
        <SectionHead title="待审批" />
        {pending.length === 0 && <p class="m-muted">暂无待处理的绑定申请</p>}
        {pending.map((binding) => (
          <Card
            key={bindingKey(binding)}
            title={binding.athleteName || '未知学生'}
            note={dotted(binding.className || '未分班', binding.event && eventLabel(binding.event))}
          >
            <p>{`申请家长：${binding.parentName ?? ''}`}</p>
            <Decision
              own={bindingKey(binding)}
              busyKey={busyKey}
              onDecide={(approve) => onDecide(binding.parentId, binding.athleteId, approve)}
            />
          </Card>
        ))}
      </section>
      {decided.length > 0 && (
        <Decided title="已处理">
          {decided.map((binding) => (
            <ListRow
              key={bindingKey(binding)}
              title={dotted(binding.athleteName || '未知学生', binding.parentName)}
              note={binding.className || '未分班'}
            >
              <Verdict status={binding.status} />
            </ListRow>
          ))}
        </Decided>
      )}
    </>
  )
}

/**
 * The empty state has two forms: after a failed load it offers a retry, because saying that
 * nothing is waiting could be untrue. The components used here are constants declared further
 * down, which works because they are read when this renders, after the module has run.
 */
export const LeaveSections = ({
  pending,
  decided,
  failed,
  busyKey,
  onDecide,
  onRetry,
}: LeaveSectionsProps) => (
  <>
    <section class="m-block">
      <SectionHead title={`请假审批 · ${pending.length} 条待处理`} />
      {pending.length === 0 &&
        (failed ? (
          <RetryStrip onPress={onRetry}>请假申请加载失败 · 点此重试</RetryStrip>
        ) : (
          <p class="m-muted">暂无待处理的请假申请</p>
        ))}
      {pending.map((leave) => (
        <Card
          key={leave.id}
          title={leave.athleteName || '学生'}
          note={`${leave.className || '未分班'} · 家长：${leave.parentName || '--'}`}
        >
          <p class="m-row">
            <Badge tone="warn">{leaveTime(leave)}</Badge>
          </p>
          {leave.reason && <p>{`原因：${leave.reason}`}</p>}
          <Decision
            own={leaveKey(leave.id)}
            busyKey={busyKey}
            onDecide={(approve) => onDecide(leave.id, approve)}
          />
        </Card>
      ))}
    </section>
    {decided.length > 0 && (
      <Decided title="请假已处理">
        {decided.slice(0, LISTED_DECIDED).map((leave) => (
          <ListRow key={leave.id} title={leave.athleteName} note={dotted(leaveTime(leave), leave.reason)}>
            <Verdict status={leave.status} />
          </ListRow>
        ))}
      </Decided>
    )}
  </>
)

/**
 * The two props do different jobs: own picks the card that shows progress, while the mere presence
 * of busyKey disables the buttons. With busyKey leave-7, card leave-7 is busy and card leave-8 is
 * just disabled.
 */
const Decision = ({
  own,
  busyKey,
  onDecide,
}: Deciding & { own: string; onDecide: (approve: boolean) => void }) => (
  <div class="parent-halves">
    <Button
      look="small"
      busy={busyKey === own}
      disabled={busyKey !== undefined}
      onPress={() => onDecide(true)}
    >
      通过
    </Button>
    <Button look="small ghost" disabled={busyKey !== undefined} onPress={() => onDecide(false)}>
      拒绝
    </Button>
  </div>
)

/**
 * Draws its heading even without children, so both callers check that their list is not empty
 * first.
 */
const Decided = ({ title, children }: { title: string; children: ComponentChildren }) => (
  <section class="m-block">
    <SectionHead title={title} />
    <div class="m-lanes">{children}</div>
  </section>
)

/**
 * Expects a settled status. Everything except 'approved' reads as rejected, undefined included, so
 * pending requests have to be filtered out beforehand.
 */
const Verdict = ({ status }: { status: string | undefined }) =>
  status === 'approved' ? <Badge>已通过</Badge> : <Badge tone="bad">已拒绝</Badge>
