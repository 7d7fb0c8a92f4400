/*
 * The parent's leave page: the form on top and the history of requests below. Children and
 * requests are two separate loads under one scope, so either can fail without emptying the other,
 * while `load` repeats both together. `submit` joins the form to the cloud: it runs `askForLeave`
 * through the writer, shows the outcome and reloads, and its boolean tells the form whether to
 * clear the reason.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { LeaveRequest } from '../../../api/endpoints/leave-requests.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { PARENT_HOME } from '../../../routes/route-classes.ts'
import { useTraining } from '../../../use-training.ts'
import { Icon } from '../../../widgets/icon.tsx'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { useParentPage, useParentWrite } from '../parent-scope.ts'
import { Unreached } from '../unreached.tsx'
import { LeaveForm } from './form.tsx'
import { askForLeave, type LeaveWish, readChildren, readRequests, requestLine } from './session.ts'
import '../family.css'

interface Look {
  label: string
  icon: string
  color: string
  tone?: 'warn' | 'bad'
}

const WAITING: Look = { label: '待审批', icon: 'pending_actions', color: 'var(--warn)', tone: 'warn' }
/**
 * Just the final states are listed. A missing or unknown status falls back to `WAITING`, so such a
 * request is shown as undecided.
 */
const DECIDED: Record<string, Look> = {
  approved: { label: '已通过', icon: 'check_circle', color: 'var(--track)' },
  rejected: { label: '已拒绝', icon: 'cancel', color: 'var(--bad)', tone: 'bad' },
}

export function ParentLeaves() {
  const services = useTraining()
  const { env, router, overlays } = services
  // Without a token this page goes to the parent's home, which has the sign-in and the coach's way
  // to approvals.
  const { scope, unreached } = useParentPage(() => router.replace(PARENT_HOME))
  const children = useLoad(scope, [], () => readChildren(services, scope.token))
  const requests = useLoad(scope, [], () => readRequests(services, scope.token))
  const write = useParentWrite(scope)
  const today = cloudDay(env.clock.now())
  const history = requests.value ?? []

  // Used after a request was taken, after a failed read and by the retry strip.
  const load = () => Promise.all([children.reload(), requests.reload()])

  async function submit(wish: LeaveWish): Promise<boolean> {
    // A list that could not be read must not pass for a family without children.
    if (!children.value && children.error) {
      // The reason for the failed read is shown and the read tried again. Returning false keeps
      // the parent's text in the form for another attempt.
      overlays.toast(failureText(children.error, '提交失败'))
      void load()
      return false
    }
    const outcome = await write.run(() => askForLeave(services, scope.token, wish))
    if (outcome?.ok) {
      overlays.toast(outcome.value, 'success')
      // Not awaited, so the form learns of the success at once and does not wait for the new
      // lists.
      void load()
    } else if (outcome) overlays.toast(failureText(outcome.error, '提交失败'))
    // No outcome counts as not sent, so the reason is kept in that case too.
    return outcome?.ok === true
  }

  // The form is held busy until the children are read or the read has failed. After a failure it
  // is released on purpose, because pressing the button is what leads to the explanation and new
  // read in `submit`. In the history, existing rows win over an error; with none, a failure of
  // either load shows the retry strip instead of claiming that there are no requests.
  return (
    <div class="m-main">
      {unreached && <Unreached />}
      <LeaveForm
        key={scope.families}
        bound={children.value ?? []}
        busy={write.busy || (!children.value && !children.error)}
        onSubmit={submit}
      />
      <section class="m-block">
        <SectionHead title="历史记录" />
        {history.length > 0 ? (
          <div class="m-lanes leave-history">
            {history.map((request) => (
              <RequestRow key={request.id} request={request} today={today} />
            ))}
          </div>
        ) : children.error || requests.error ? (
          <RetryStrip onPress={load}>请假记录加载失败 · 点此重试</RetryStrip>
        ) : (
          <p class="m-muted">暂无请假记录</p>
        )}
      </section>
    </div>
  )
}

function RequestRow({ request, today }: { request: LeaveRequest; today: string }) {
  // `status` may be missing, and the empty key then finds no entry, which leads to `WAITING`.
  const { label, icon, color, tone } = entryOf(DECIDED, request.status ?? '') ?? WAITING
  return (
    <div>
      <Icon name={icon} color={color} />
      <span class="m-grow">
        {requestLine(request, today)}
        <small class="parent-line">{request.reason || '--'}</small>
      </span>
      <Badge tone={tone}>{label}</Badge>
    </div>
  )
}
