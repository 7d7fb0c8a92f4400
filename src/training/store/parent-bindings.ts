/*
 * Reads the requests of parents to be bound to athletes, and approves or rejects them. A decision
 * is first sent to the cloud and then marked in the list already held; if it fails, the whole list
 * is read again, so that the signal follows the cloud.
 */
import { listOf } from '../../kit/plain-data.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { StoreCore } from './core.ts'

export function parentBindingActions(core: StoreCore, { parentBindingsApi }: TrainingApiIndex) {
  const { parentBindings } = core.signals
  const { overlays } = core.env

  // The toast is optional because the reread after a failed decision passes none: the teacher has
  // been told of that failure already.
  const read = (told: { toast?: string } = {}) =>
    core.act<void>({ failed: undefined, ...told }, async (wait) => {
      const { success, data, message } = await wait(parentBindingsApi.list())
      if (!success) throw new Error(message)
      parentBindings.value = listOf(data)
    })

  async function decide(status: 'approved' | 'rejected', parentId: string, athleteId: string) {
    const decided = await core.act<boolean>({ failed: false, toast: '操作失败' }, async (wait) => {
      const send = status === 'approved' ? parentBindingsApi.approve : parentBindingsApi.reject
      const { success } = await wait(send(parentId, athleteId))
      if (!success) throw new Error('操作失败')
      // Both ids must match. The other bindings keep their objects, and nothing is added if the
      // list doesn't hold the pair.
      parentBindings.value = parentBindings.value.map((binding) =>
        binding.parentId === parentId && binding.athleteId === athleteId ? { ...binding, status } : binding,
      )
      if (status === 'approved') overlays.toast('已通过', 'success')
      else overlays.toast('已拒绝')
      return true
    })
    // Without an answer it may be decided all the same.
    if (!decided) await read()
    return decided
  }

  return {
    fetchParentBindings: () => read({ toast: '获取审批列表失败' }),
    approveParentBinding: (parentId: string, athleteId: string) => decide('approved', parentId, athleteId),
    rejectParentBinding: (parentId: string, athleteId: string) => decide('rejected', parentId, athleteId),
  }
}
