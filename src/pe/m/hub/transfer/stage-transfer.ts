import type { Env } from '../../../../kit/env/env.ts'
import { ownerIds } from '../account/owner-scope.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { MHub, StagedTransfer, TransferPart, TransferSource } from '../mhub-api.ts'
import type { StagingTarget } from '../records.ts'
import { sourceFingerprint, writeMarker } from './marks.ts'
import { fitsPart, isComplete, type PartEcho } from './part-echo.ts'
import { askFinalBatch, stageFinalBatch } from './stage-final-batch.ts'
import { currentTarget, requireTarget, sameOwner } from './target.ts'

const MOVED = '账号、学校或电脑连接已变化；原资料仍留在手机，请重新确认原电脑'

export type StagingDeps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'transport'
  | 'connection'
  | 'config'
  | 'room'
  | 'outbox'
  | 'transfers'
>

type World = Pick<Env, 'local'>

type Members = Pick<MHub, 'stageLocalTransferParts' | 'stageFinalBatchParts' | 'askFinalBatch'>

/** Lays records before the computer for a teacher to look through; nothing is booked by it. */
export function createStaging(env: World, hub: StagingDeps): Members {
  return {
    stageLocalTransferParts: (parts, onProgress, sources = [], target = undefined) =>
      stageParts(env, hub, { parts, sources, onProgress, target }),
    stageFinalBatchParts: (parts, onProgress) => stageFinalBatch(hub, parts, onProgress),
    askFinalBatch: (part) => askFinalBatch(hub, part),
  }
}

export interface StagingJob {
  parts: readonly TransferPart[]
  /** The records that the parts carry: each is marked with where it went. */
  sources: readonly TransferSource[]
  onProgress?: ((done: number, total: number) => void) | undefined
  /** The computer that the teacher has confirmed; without it the one that is paired now. */
  target?: StagingTarget | undefined
}

/** Posts the parts of one envelope, each only when the one before was taken. What fails can be sent again as it is. */
export async function stageParts(env: World, hub: StagingDeps, job: StagingJob): Promise<StagedTransfer> {
  const { parts, sources, onProgress } = job
  if (!hub.surroundings.insideApp()) throw new HubError('请在澜跃 APP 中连接教学电脑后核对本机资料')
  const [first] = parts
  if (!first) throw new HubError('没有可传送的本机资料')
  const target = job.target ?? currentTarget(hub)
  const operation = hub.epochs.snapshot()
  const check = () => requireTarget(hub, operation, target, MOVED)
  await check()
  await hub.account.verifyNativeAccount(true)
  await check()
  const { computer, scope, destination } = target
  if (!computer || destination === 'local') throw new HubError('请先连接教学电脑')
  const owner = ownerIds(scope)
  const config = await hub.config.getConfig(true)
  await check()
  if (!sameOwner(config.owner, owner)) throw new HubError('电脑账号或学校与手机不一致，请核对后重试')

  for (const [at, part] of parts.entries()) {
    if (!sameOwner(part.owner, owner)) throw new HubError('本机资料归属与当前教师账号、学校不一致')
    const post = { method: 'POST', body: JSON.stringify(part) } as const
    const echo = (await hub.transport.computerRequest(
      computer,
      '/__pe/hub/local-transfer-part',
      post,
    )) as PartEcho | null
    await check()
    const stagedOnly =
      echo?.state === 'desktop-staged' && echo.stagedOnly === true && echo.businessCommitted === false
    if (!stagedOnly || !fitsPart(echo, part, at, parts.length)) {
      throw new HubError('电脑暂存回执与本机资料不一致；请在原电脑核对后重试')
    }
    if (at === parts.length - 1 && !isComplete(echo, parts.length)) {
      throw new HubError('电脑尚未收齐本机资料；手机原件仍在，可重试')
    }
    onProgress?.(at + 1, parts.length)
  }

  const { transferId, revision } = first
  for (const source of sources) {
    try {
      writeMarker(env, hub, source.qid, {
        ownerScope: scope,
        destination,
        sourceFingerprint: sourceFingerprint(source),
        transferId,
        revision,
        computerIdentity: computer.computerIdentity ?? null,
        ...(target.crossComputer && { crossComputer: true }),
      })
    } catch (error) {
      if (target.crossComputer || source.recoveryMode) throw error
      // What was made without a computer is known as booked without it, unless an earlier one names another computer.
      hub.transfers.forget(source.qid)
    }
  }
  // What waits has not changed, but what is to be said of it has.
  hub.outbox.announce('queue', hub.outbox.waitingCount())
  return { ok: true, transferId, stagedOnly: true, businessCommitted: false }
}
