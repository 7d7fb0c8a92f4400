/*
 * Takes a record from the form to the computer: admits the teacher, stores the record on the
 * phone, posts it when its turn has come, and turns a failure into either a result or an error.
 * One Sending goes through all the steps, and how far it got decides what a failure means. The
 * epoch snapshot taken at the start is confirmed again after waits, so that a switch of account or
 * pairing in between cannot pass for success. Errors before sending begins go straight to the
 * caller, while later ones are judged first against what the phone now holds.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { admitTeacher } from '../account/confirm-teacher.ts'
import { errorFlags, HubError, type HubErrorFlags } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { hasCapability } from '../link/capabilities.ts'
import type { PairOperation, Payload, QueueItem, SubmitMeta, SubmitResult } from '../records.ts'
import { readResubmission } from './resubmission.ts'
import type { Submission } from './services.ts'

/** What the phone's own roster can be recorded for. Points and term-end results have roads of their own. */
export const PHONE_ONLY_TYPES: readonly string[] = [
  'rollcall',
  'classscore',
  'fitness',
  'entrance',
  'queueview',
]

const SCOPE_CHANGED = '教师账号或学校已切换，记录保留在原账号待核对'
const REFUSED = '原批次电脑入账失败，请在原电脑核对，原件仍保留'

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'witnesses'
  | 'connection'
  | 'config'
  | 'transport'
  | 'trust'
  | 'outbox'
  | 'receipts'
  | 'transfers'
  | 'flush'
  | 'log'
>

/** One record on its way: what it began with, and how far it got. */
interface Sending {
  /**
   * Replaced by what the outbox returns once the record is stored.
   */
  item: QueueItem
  operation: PairOperation
  /**
   * Where the connection pointed at the start. It can differ from the item's own destination,
   * which is 'local' in phone-only mode.
   */
  destination: string
  reuse: boolean
  localFirst: boolean
  meta: SubmitMeta | null | undefined
  /**
   * True only after enqueue has returned a stored item; errors derive `notEnqueued` from it.
   */
  written: boolean
}

/** The one door for records: kept on the phone and read back first, then sent. */
export function createSubmission(env: Pick<Env, 'clock'>, hub: Deps): Submission {
  const begin = async (
    type: string,
    data: Payload,
    meta: SubmitMeta | null | undefined,
    options: unknown,
    localFirst: boolean,
  ): Promise<Sending> => {
    await admitTeacher(hub)
    if (hub.scope.restrictedRole()) throw new HubError('请先切换到教师身份后登记课堂数据')
    const ownerScope = hub.scope.required()
    const phoneOnly = hub.config.localOnly
    if (phoneOnly && !PHONE_ONLY_TYPES.includes(type)) {
      throw new HubError('这类登记需要连接电脑后提交；本次未提交，请连接电脑后重试。')
    }
    const current = hub.connection.destination()
    const operation = hub.epochs.snapshot()
    hub.epochs.require(operation)
    // Passing options at all makes this a resubmission, read against the present binding. It keeps
    // its earlier number, so a repeat does not become a second record.
    const again = options === undefined ? undefined : readResubmission(options, submission.binding())
    const qid = again?.qid ?? hub.outbox.newId()
    const destination = phoneOnly ? 'local' : current
    const identity = destination === 'local' ? undefined : hub.pairs.computer()?.computerIdentity
    // A rollcall with a missing or empty submission_id takes the record's number: under qid 'q1'
    // it carries submission_id 'q1'. The computer's identity is left out altogether for 'local' or
    // when none is known.
    const item: QueueItem = {
      qid,
      type,
      data: type === 'rollcall' ? { ...data, submission_id: data['submission_id'] || qid } : data,
      at: again?.at ?? new Date(env.clock.now()).toISOString(),
      destination,
      ownerScope,
      ...(identity && { computerIdentity: identity }),
    }
    // The digest is made from the finished item, so nothing may be changed in it afterwards. It
    // later tells whether a receipt under the same number means this content.
    if (again) {
      item.requestDigest = await hub.outbox.digestOf(item)
      await hub.epochs.confirm(operation)
    }
    return { item, operation, destination: current, reuse: !!again, localFirst, meta, written: false }
  }

  const remember = ({ item, meta }: Sending) => {
    if (meta) hub.log.add(item.type, { ...meta, qid: item.qid, destination: item.destination })
  }

  // For the caller this is a success: the record waits on the phone, and flags say what stands in
  // the way.
  const kept = (
    sending: Sending,
    flags: Pick<SubmitResult, 'auth' | 'computerAccountRequired'> = {},
  ): SubmitResult => {
    remember(sending)
    hub.outbox.announce('queued', 1)
    const { qid, destination } = sending.item
    return { queued: true, qid, state: 'local_pending', destination, ...flags }
  }

  // The checks come before the log entry, so nothing is logged as sent under another account or
  // connection. A throw here during `send` still goes through `settle`; during `settle` it reaches
  // the caller.
  const accept = async (sending: Sending, reply: SubmitResult): Promise<SubmitResult> => {
    await hub.epochs.confirm(sending.operation)
    requireUnchanged(
      sending,
      '教师账号或学校已切换，请切回原账号核对本次提交',
      '电脑连接已切换，请核对原电脑的待传记录',
    )
    remember(sending)
    hub.outbox.announce('sent', 1)
    return reply
  }

  const requireUnchanged = ({ item, destination }: Sending, scopeText: string, pairText: string) => {
    if (hub.scope.stored() !== item.ownerScope) throw new HubError(scopeText)
    if (hub.connection.destination() !== destination) throw new HubError(pairText)
  }

  // Nobody waits for the flush, so its outcome has no part in the result of this submission.
  const flushSoon = () => env.clock.after(0, () => void hub.flush.flushQueue())

  const send = async (sending: Sending): Promise<SubmitResult> => {
    const { operation, reuse } = sending
    const stored = await hub.outbox.enqueue(sending.item, reuse, operation)
    if ('alreadyReceived' in stored) {
      return accept(sending, { ok: true, qid: stored.qid, state: stored.state, alreadyReceived: true })
    }
    sending.written = true
    sending.item = stored
    const item = stored
    const movedText = '电脑连接已切换，记录保留在原电脑的待传队列'
    const phoneOnly = item.destination === 'local'
    // A record that stays does not ask for its turn. With `localFirst` it is kept and a flush is
    // planned; a phone-only record is kept without one.
    const stays = phoneOnly || sending.localFirst || hub.connection.now().mode === 'local'
    const goesNow = !stays && (await hub.flush.mayGoNow(item))
    await hub.epochs.confirm(operation)
    requireUnchanged(sending, SCOPE_CHANGED, movedText)
    if (phoneOnly) return kept(sending)
    if (!goesNow) {
      flushSoon()
      return kept(sending)
    }

    await hub.config.confirmOwner(operation)
    await submission.requireEntranceSnapshotSupport([item], item.ownerScope)
    // Asked before the post and again after it: a reply may only be credited to the item that was
    // really posted.
    await requireSource(item, operation, '原队列设备身份或内容无法核验，已保留待核对')
    requireUnchanged(sending, '账号或电脑已切换，原件保留待传', '账号或电脑已切换，原件保留待传')
    // During these questions the order may have changed, or another page has sent it.
    if (!(await hub.flush.mayGoNow(item))) {
      flushSoon()
      // This seldom reaches the caller as an error: it carries no flags, so with account and
      // connection unchanged `settle` finds the record still queued and returns it as kept.
      throw new HubError('本机保存，待核对传送')
    }
    const { qid, type, data } = item
    const reply = await submission.post([{ qid, type, data }])
    await hub.epochs.confirm(operation)
    if (reply.alreadyReceived) return accept(sending, reply)
    await requireSource(item, operation, '原队列设备身份或内容已变化，电脑结果待核对')
    requireUnchanged(sending, SCOPE_CHANGED, movedText)
    // The receipt is read back after saving, because one that says 'failed' outweighs the
    // computer's fresh reply.
    hub.receipts.save({ qid, type, state: 'hub_received' }, item.ownerScope, item.destination)
    if (hub.receipts.get(qid)?.state === 'failed') throw new HubError(REFUSED)
    return accept(sending, { ...reply, qid, state: 'hub_received' })
  }

  const requireSource = async (item: QueueItem, operation: PairOperation, message: string) => {
    if (await hub.outbox.sourceCurrent(item, operation)) return
    throw new HubError(message, { sourceInvalid: true })
  }

  /** What a failure means for a record that may, by now, be safe here or there. */
  const settle = async (sending: Sending, error: unknown): Promise<SubmitResult> => {
    const { item, operation, written, reuse } = sending
    const { qid, destination } = item
    const flags = errorFlags(error)
    // The questions below look at the present account, so a change still under way must end first.
    // From here to the verdict nothing waits, and the answers fit together.
    await hub.account.settled()
    if (!hub.epochs.holds(operation)) {
      const message = '电脑连接或账号已切换，配对已变化，原件保留在原队列待核对'
      throw new HubError(message, { pairChanged: true, notEnqueued: !written })
    }
    // Another page may have sent it meanwhile, and seen it booked.
    const booked = !hub.outbox.isStored(qid) && hub.receipts.get(qid)?.state === 'committed'
    if (flags.sourceInvalid && !booked) throw error
    // If enqueue threw but a new record is stored all the same, it goes on as a waiting one. For a
    // resubmission a stored copy proves nothing, as it may be the earlier one.
    if (!written && (reuse || !hub.outbox.isStored(qid))) throw withFlags(error, { notEnqueued: true })
    if (hub.scope.stored() !== item.ownerScope) throw new HubError(SCOPE_CHANGED)
    if (flags.upgradeRequired) throw error

    const receipt = hub.receipts.get(qid)
    // A receipt from another destination, or one still awaiting its local acknowledgement, does
    // not count as arrival.
    const here = receipt?.destination === destination && !receipt.awaitingLocalAck ? receipt : null
    if (here?.state === 'failed') throw new HubError(REFUSED)
    // A resubmission may carry changed content under an old number. If a score was altered, the
    // digests differ and the old receipt does not confirm it.
    const samePost = !reuse || here?.requestDigest === item.requestDigest
    if (here && samePost && !hub.transfers.pending(item)) {
      return accept(sending, { ok: true, qid, state: here.state })
    }
    const queued = hub.outbox.find(qid) !== undefined
    if (hub.connection.destination() !== sending.destination) {
      if (written && queued) return kept(sending)
      throw new HubError('电脑连接已切换，请核对原电脑的提交结果')
    }
    // Written and no longer stored means that somebody else has taken it off the phone, which
    // counts as sent. Past this line the record is known to be stored.
    if (written && !hub.outbox.isStored(qid)) return accept(sending, { ok: true })
    if (flags.auth) {
      hub.connection.set('auth')
      return kept(sending, { auth: true })
    }
    if (flags.computerAccountRequired) {
      hub.connection.set('computer-account')
      return kept(sending, { computerAccountRequired: true })
    }
    if (queued) return kept(sending)
    throw error
  }

  const submission: Submission = {
    async submit(type, data, meta, options, localFirst = false) {
      let sending: Sending
      try {
        sending = await begin(type, data, meta, options, localFirst)
      } catch (error) {
        throw withFlags(error, { notEnqueued: true })
      }
      return send(sending).catch((error: unknown) => settle(sending, error))
    },

    binding: () => ({
      formScope: hub.scope.formScope(),
      destination: hub.connection.destination(),
      computerIdentity: hub.pairs.computer()?.computerIdentity ?? null,
    }),

    async post(items) {
      const qids = items.map(({ qid }) => qid)
      const body = JSON.stringify({ items })
      const headers = hub.transport.authHeaders()
      // After a lost reply nobody else knows that the computer may have them.
      const onLeaving = () => hub.outbox.beginPost(qids)
      const operation = hub.epochs.snapshot()
      const mayLeave = () => hub.config.confirmOwner(operation)
      const request = { method: 'POST', headers, body, mayLeave, onLeaving } as const
      const reply = await hub.transport.fetchJSON('/__pe/hub/inbox', request)
      const { ok, error } = (reply ?? {}) as { ok?: unknown; error?: unknown }
      if (ok !== true)
        throw new HubError(typeof error === 'string' && error ? error : '提交失败', { refused: true })
      // Reached only after `ok: true`. A refusal or a lost reply throws earlier, and this method
      // then leaves standing what `beginPost` noted.
      hub.outbox.endPost(qids)
      return reply as SubmitResult
    },

    async requireEntranceSnapshotSupport(items, scope) {
      // The mere presence of the key counts, even with a null value. Without such a record the
      // computer is not asked.
      const needed = items.some(({ type, data }) => type === 'entrance' && 'standard_snapshot_key' in data)
      if (!needed || (await knowsSnapshotKeys(scope))) return
      const message = '电脑尚不支持中考标准身份绑定，请升级新版电脑客户端；手机原件仍在待传队列'
      throw new HubError(message, { upgradeRequired: true, entranceSnapshotUnsupported: true })
    },
  }

  /** An expired pairing is no old computer: its refusal goes on as it is, and the record waits. */
  const knowsSnapshotKeys = async (scope: string) => {
    try {
      return hasCapability(await hub.trust.trustedOwner(null, scope), 'entranceSnapshotKey')
    } catch (error) {
      if (errorFlags(error).upgradeRequired) return false
      throw error
    }
  }

  return submission
}

/**
 * An Error keeps its identity, message and earlier flags, and only gains the new ones; anything
 * else thrown is wrapped.
 */
function withFlags(error: unknown, flags: HubErrorFlags): unknown {
  return error instanceof Error ? Object.assign(error, flags) : new HubError(errorText(error), flags)
}
