/*
 * Posts a term-end batch part by part, in order, and stops at the first answer that doesn't fit.
 * Teacher, connection and the computer's owner are settled before the first part goes out, and the
 * connection is checked again after each post. Unlike stageParts(), it writes no marker and
 * announces nothing to the outbox.
 */
import { confirmTeacher } from '../account/confirm-teacher.ts'
import { ownerIds } from '../account/owner-scope.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { TransferPart } from '../mhub-api.ts'
import { fitsPart, isComplete, type PartEcho } from './part-echo.ts'
import { currentTarget, requireTarget, sameOwner } from './target.ts'

type Deps = Pick<
  HubServices,
  'surroundings' | 'epochs' | 'scope' | 'account' | 'pairs' | 'transport' | 'connection' | 'config'
>

/** Lays a term-end batch before the paired computer. The page that made it remembers where it went. */
export async function stageFinalBatch(
  hub: Deps,
  parts: readonly TransferPart[],
  onProgress?: (done: number, total: number) => void,
): Promise<{ ok: true; transferId: string }> {
  if (!hub.surroundings.insideApp()) throw new HubError('请在澜跃 APP 中连接教学电脑后提交期末批次')
  const [first] = parts
  if (!first) throw new HubError('没有可提交的期末批次')
  const operation = await confirmTeacher(hub, true)
  const target = currentTarget(hub)
  const owner = ownerIds(target.scope)
  const requireSame = (message: string) => requireTarget(hub, operation, target, message)
  if (!target.computer || target.destination === 'local') {
    throw new HubError('请先连接教学电脑，再提交期末批次')
  }
  const config = await hub.config.getConfig(true)
  await requireSame('账号、学校或电脑连接已变化；原批次仍留在手机')
  // Compares the owner that the computer reports with the phone's, before any part leaves.
  if (!sameOwner(config.owner, owner)) throw new HubError('电脑账号或学校与手机不一致，请核对后重试')

  for (const [at, part] of parts.entries()) {
    if (!sameOwner(part.owner, owner)) throw new HubError('批次归属与当前教师账号、学校不一致')
    const echo = (await postPart(hub, part)) as PartEcho | null
    await requireSame('账号、学校或电脑连接已变化；请回原账号核对暂存批次')
    // The computer's own reason goes first when it gives one as text; the general message stands
    // in for a missing or empty one.
    if (echo?.ok !== true) {
      const reason = typeof echo?.error === 'string' ? echo.error : ''
      throw new HubError(reason || '电脑暂存失败；手机原批次仍在，可重试')
    }
    // For the second of three parts, at is 1 and received must be 2 or more. A higher number is
    // fine, so a batch that was partly taken before can be sent again from the start.
    if (!fitsPart(echo, part, at, parts.length)) {
      throw new HubError('电脑回执与本批不一致；请在电脑核对暂存区后重试')
    }
    // Only the last answer has to report the batch complete, with received equal to the number of
    // parts.
    if (at === parts.length - 1 && !isComplete(echo, parts.length)) {
      throw new HubError('电脑尚未收齐整批；手机原批次仍在，可重试')
    }
    onProgress?.(at + 1, parts.length)
  }
  return { ok: true, transferId: first.transferId }
}

/** The computer's answer to a part that it has had before, as it comes. */
export async function askFinalBatch(hub: Deps, part: TransferPart): Promise<unknown> {
  if (!hub.surroundings.insideApp() || !hub.pairs.computer()) throw new HubError('请在澜跃 APP 中连接原电脑')
  return postPart(hub, part)
}

/**
 * Shared by sending and asking, so a part asked about again goes out with the same path and body
 * as when it was staged.
 */
function postPart({ transport }: Deps, part: TransferPart): Promise<unknown> {
  const post = { method: 'POST', headers: transport.authHeaders(), body: JSON.stringify(part) } as const
  return transport.fetchJSON('/__pe/hub/final-batch-part', post)
}
