/*
 * Guards the way back of old records to their first computer before stageParts() posts them. The
 * teacher's word comes first, then the account, the computer's capability and its proof of
 * identity, and last the records themselves. Until all of that holds, no part is posted and no
 * marker written.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { hasCapability } from '../link/capabilities.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { StagedTransfer, TransferPart, TransferSource } from '../mhub-api.ts'
import { recoveryEntries, requireOffered } from './earlier-records.ts'
import { RECOVERABLE } from './recoverable.ts'
import { type StagingDeps, stageParts } from './stage-transfer.ts'
import { currentTarget, requireTarget, sameIdentity } from './target.ts'

const MOVED = '账号、学校或电脑连接已变化，请重新确认原电脑'

export type RecoveryDeps = StagingDeps & Pick<HubServices, 'trust' | 'receipts'>

export interface RecoveryJob {
  parts: readonly TransferPart[]
  sources: readonly TransferSource[]
  /** The teacher's word that this is the computer the records were made for. */
  confirmed: boolean
}

/** Lays records before the computer they were made for. Beside the teacher's word it takes the computer's own proof. */
export async function stageRecovery(
  env: Pick<Env, 'local'>,
  hub: RecoveryDeps,
  type: string,
  { parts, sources, confirmed }: RecoveryJob,
): Promise<StagedTransfer> {
  const recovery = RECOVERABLE.get(type)
  if (!recovery) throw new HubError('这类原件不支持原电脑核对恢复，原件仍保留')
  const { label, capability } = recovery
  if (confirmed !== true) throw new HubError(`请明确核对这台电脑就是原电脑；原${label}尚未转送`)
  const operation = hub.epochs.snapshot()
  hub.epochs.require(operation)
  const target = currentTarget(hub)
  const { scope, destination } = target
  if (!target.computer || destination === 'local') throw new HubError('请先连接原教学电脑')
  // Account and connection can change during any await, so this runs after each one; the steps
  // that follow still work with the target taken at the start.
  const check = () => requireTarget(hub, operation, target, MOVED)
  await hub.account.verifyNativeAccount(true)
  await check()
  const owner = await hub.trust.trustedOwner(target.computer, scope)
  await check()
  if (!hasCapability(owner, capability)) {
    throw new HubError(`电脑尚不支持原${label}核对恢复，请升级新版电脑客户端；手机原件仍保留`)
  }
  // A copy, so that members set on it during verification leave target as it was; the comparison
  // of both identities below depends on that.
  const computer = { ...target.computer }
  await hub.trust.verifyPairIdentity(computer, owner, scope)
  await check()

  const unproven = (reason: string) => `${label}原件或原电脑身份无法核验：${reason}`
  if (sources.length === 0) throw new HubError(unproven('原件列表为空，原件仍保留'))
  const changed = unproven('原件内容已变化，请重新查看旧成绩；原件仍保留')
  // The sources are held against the list as it is now, after the awaits, since the queue may have
  // changed after the teacher saw it.
  requireOffered(sources, recoveryEntries(hub, type), changed)
  // A source without a recorded identity passes here and rests on the teacher's word.
  const foreign = sources.some(
    ({ originalComputerIdentity: original }) =>
      original && !sameComputer(original, computer.computerIdentity),
  )
  if (foreign) throw new HubError(unproven('原件的设备证明与当前电脑不一致，请回原电脑核对；原件仍保留'))
  if (!sameIdentity(computer.computerIdentity, target.computer.computerIdentity)) throw new HubError(MOVED)
  // Hands over the target checked above; without it stageParts() would take whichever computer is
  // paired by then.
  return stageParts(env, hub, { parts, sources, target })
}
