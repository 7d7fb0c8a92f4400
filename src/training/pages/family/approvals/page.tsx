/*
 * Shows a school's parent bindings and leave requests and lets the teacher approve or reject them.
 * Leaves are loaded by this page in two lists, pending and decided, while bindings live in the
 * shared store. Decisions and the refresh on a later show go through the same write, whose key
 * tells the sections which card is busy.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useLoadOnce } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { useLaterShow } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { BindingSections, bindingKey, LeaveSections, leaveKey } from './sections.tsx'
import { readLeaves, sendDecision } from './session.ts'
import '../family.css'

export function ParentApprovals() {
  useRequireAuth()
  const services = useTraining()
  const { store, overlays } = services
  const scope = useSchoolScope()
  const pending = useLoadOnce(scope, [], () => readLeaves(services, 'pending'))
  const decided = useLoadOnce(scope, [], () => readLeaves(services, 'decided'))
  const write = useWrite(scope)
  const [lastKey, setLastKey] = useState('')
  // During a refresh of the whole page the key is an empty string, which differs from the
  // undefined of an idle page.
  const busyKey = write.busy ? lastKey : undefined

  useLayoutEffect(() => {
    // Emptying the list before the fetch keeps bindings read for an earlier scope off the page
    // while the new ones load.
    store.setState({ parentBindings: [] })
    void store.fetchParentBindings()
  }, [store, scope])

  const fetchLeaves = () => Promise.all([pending.reload(), decided.reload()])

  const decide = (key: string, work: () => Promise<unknown>) =>
    write.run(() => {
      setLastKey(key)
      return work()
    })

  // What is decided during the read would be undecided again in its answer, and new requests push the cards down.
  useLaterShow(() => decide('', () => Promise.all([fetchLeaves(), store.fetchParentBindings()])))

  async function decideLeave(id: string, approve: boolean): Promise<void> {
    const outcome = await decide(leaveKey(id), () => sendDecision(services, id, approve))
    // Without an outcome there is nothing to report, so both the toast and the reload are skipped.
    // A failed decision does have one and continues to the reload below.
    if (!outcome) return
    if (!outcome.ok) overlays.toast(failureText(outcome.error, '操作失败'))
    else if (approve) overlays.toast('已通过（已写入考勤请假）', 'success')
    else overlays.toast('已拒绝')
    // Without an answer it may be decided all the same: until that is on the page, nothing is decided again.
    await decide(leaveKey(id), fetchLeaves)
  }

  function decideBinding(parentId: string, athleteId: string, approve: boolean): void {
    const send = approve ? store.approveParentBinding : store.rejectParentBinding
    // Parent and athlete together form the key, so two children of one parent are told apart.
    void decide(bindingKey({ parentId, athleteId }), () => send(parentId, athleteId))
  }

  return (
    <div class="m-main">
      <BindingSections bindings={store.parentBindings.value} busyKey={busyKey} onDecide={decideBinding} />
      <LeaveSections
        pending={pending.value ?? []}
        decided={decided.value ?? []}
        failed={Boolean(pending.error || decided.error)}
        busyKey={busyKey}
        onDecide={decideLeave}
        onRetry={fetchLeaves}
      />
    </div>
  )
}
