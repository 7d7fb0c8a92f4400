/*
 * Answers the requests that a phone sends to the computer, as a function from a call to the
 * reply's content. A call passes through fixed gates: `hello` is answered at once, anything else
 * needs the pairing code, a known name and a signed-in teacher, in that order. The handlers in
 * `answers` then work on that teacher's workspace, and some of them also ask for the owner ticket
 * that `trusted-owner` hands out. Each refusal is thrown as a `Refusal` with a status, a code and
 * a text for the user.
 */
import { createHmac, randomBytes } from 'node:crypto'
import * as v from 'valibot'
import type { Fields } from '../../src/kit/plain-data.ts'
import { Refusal } from '../common/refusal.ts'
import type { ScoreRow } from './books/score-book.ts'
import { configurationOf } from './configuration.ts'
import type { Device } from './identity/device.ts'
import { helloReply, possessionProof, sha256 } from './identity/proofs.ts'
import type { School } from './school/school.ts'
import { createSyncBox } from './sync-box.ts'
import type { Workspace } from './workspace.ts'

/**
 * The final slash belongs to it: names such as `hello` are appended directly.
 */
export const hubPath = '/__pe/hub/'

export interface HubCall {
  method: string
  /** The address after `/__pe/hub/`, without its query. */
  name: string
  query: URLSearchParams
  /**
   * Asked with lower-case names throughout this code.
   */
  header(name: string): string | undefined
  /**
   * Unchecked; a handler that reads it has to validate it or pass it to something that does.
   */
  body: unknown
}

export interface HubWorld {
  device: Device
  school: School
  /** Of the signed-in teacher; undefined while nobody is signed in or no school is chosen. */
  workspace(): Workspace | undefined
  capabilities: Fields
  transferSpaceFull(): boolean
  /** Records have come in and wait to be booked. */
  recordsArrived(): void
  now(): Date
}

/**
 * One bad item refuses the whole batch, and so does an extra key in an item. A `qid` cannot
 * contain a comma, which lets `askedQids` split its list at commas. The limit of 100 equals the
 * one there, so the receipts of a full batch can be fetched in one request.
 */
const inboxBody = v.object({
  items: v.pipe(
    v.array(
      v.strictObject({
        qid: v.pipe(v.string(), v.regex(/^[\w.:-]{1,160}$/)),
        type: v.pipe(v.string(), v.nonEmpty()),
        data: v.record(v.string(), v.unknown()),
      }),
    ),
    v.minLength(1),
    v.maxLength(100),
  ),
})

/** Answers the phone's requests; throws a `Refusal` where the computer says no. */
export function createHubApi(world: HubWorld): (call: HubCall) => unknown {
  const { device, school, now } = world
  // Made anew for each API, so tickets issued before a restart no longer match and the phone has
  // to fetch another.
  const ticketKey = randomBytes(32)
  const syncBox = createSyncBox(school, now)

  // The ticket is computed again for each comparison instead of being stored. It covers the
  // account, the workspace and the pairing code, so a change of any of them voids the tickets
  // already given out. The JSON array keeps the three values apart, where plain joining could make
  // different owners look alike.
  const ticketFor = ({ owner }: Workspace) =>
    createHmac('sha256', ticketKey)
      .update(JSON.stringify([owner.accountId, owner.workspaceId, device.token]))
      .digest('hex')

  const requireTicket = (call: HubCall, workspace: Workspace) => {
    if (call.header('x-pe-owner-ticket') === ticketFor(workspace)) return
    throw new Refusal(409, 'OWNER_TICKET_INVALID', '名单访问票据已失效，请重新连接')
  }

  // The space is checked before the body is read, so a part that is turned away leaves nothing in
  // staging.
  const stage = (kind: 'records' | 'batch', call: HubCall, { staging }: Workspace) => {
    if (world.transferSpaceFull()) throw new Refusal(507, 'LOCAL_TRANSFER_QUOTA', '电脑暂存已满')
    return staging.stage(kind, call.body)
  }

  // Keys are the method and the name with one space between, exactly as `request` is put together
  // below.
  const answers: Record<string, (call: HubCall, workspace: Workspace) => unknown> = {
    'GET trusted-owner'({ query }, workspace) {
      // The proof is optional: without a nonce the reply simply lacks `computerProof`, but a
      // malformed nonce is refused.
      const nonce = query.get('nonce')
      return {
        ok: true,
        owner: workspace.owner,
        ticket: ticketFor(workspace),
        capabilities: world.capabilities,
        computerIdentity: device.identity,
        ...(nonce !== null && { computerProof: possessionProof(device, readNonce(nonce)) }),
      }
    },
    'GET config'(call, workspace) {
      requireTicket(call, workspace)
      return configurationOf(workspace, school, now())
    },
    'GET scores'(call, workspace) {
      requireTicket(call, workspace)
      const wanted = (name: string) => call.query.get(name) ?? ''
      const rows = workspace.books.scores.find({
        domain: wanted('domain'),
        classId: wanted('classId'),
        batchId: wanted('batchId'),
        project: wanted('project'),
      })
      return { ok: true, owner: workspace.owner, mirrorAt: now().toISOString(), ...pageOf(rows, call.query) }
    },
    'GET sync-box': syncBox,
    'POST inbox'({ body }, { inbox, books }) {
      const read = v.safeParse(inboxBody, body)
      if (!read.success) {
        // Names the first problem alone, as a path such as "items.0.qid".
        const where = v.getDotPath(read.issues[0])
        throw new Refusal(400, 'INBOX_INVALID', `登记格式不对：${where}`)
      }
      // Must come first: `take` throws when a known number arrives with other content, and then
      // neither the questions nor the notice below may happen. Conflicts found afterwards do not
      // undo it; the records are in, and the reply is still `ok`.
      inbox.take(read.output.items)
      const conflicts = read.output.items.flatMap(books.questionsOn)
      world.recordsArrived()
      return conflicts.length > 0 ? { ok: true, result: { conflicts } } : { ok: true }
    },
    'GET receipts': ({ query }, { inbox }) => ({ ok: true, receipts: inbox.receipts(askedQids(query)) }),
    'POST local-transfer-part': (call, workspace) => stage('records', call, workspace),
    'POST final-batch-part': (call, workspace) => stage('batch', call, workspace),
    'GET local-transfer-receipts'(call, workspace) {
      requireTicket(call, workspace)
      return { owner: workspace.owner, receipts: workspace.staging.confirmations(askedQids(call.query)) }
    },
  }

  return (call) => {
    const request = `${call.method} ${call.name}`
    if (request === 'GET hello') {
      // The pairing code itself is not sent back. It serves `helloReply` as the key of an extra
      // proof, which a phone that knows the code can check.
      const pairToken = call.query.get('pair') === '1' ? device.token : undefined
      return helloReply(device, readNonce(call.query.get('n')), pairToken)
    }
    // Comes after `hello`, which a phone may ask before it shows its code.
    if (call.header('x-pe-hub-token') !== device.token) {
      throw new Refusal(401, 'HUB_TOKEN_INVALID', '配对码无效，请在电脑端重新获取连接地址')
    }
    const answer = Object.hasOwn(answers, request) ? answers[request] : undefined
    if (!answer) throw new Refusal(404, 'HUB_UNKNOWN', '电脑端没有这个接口')
    // Looked up for each call, so signing in or out takes effect with the next request.
    const workspace = world.workspace()
    if (!workspace) throw new Refusal(409, 'HUB_ACCOUNT_REQUIRED', '请先在电脑端登录教师账号并选择学校')
    return answer(call, workspace)
  }
}

function readNonce(nonce: string | null): string {
  // Exactly 43 letters, digits, underscores or hyphens; a missing or empty nonce is refused too.
  if (nonce && /^[\w-]{43}$/.test(nonce)) return nonce
  throw new Refusal(400, 'NONCE_INVALID', '核对请求缺少随机数')
}

function askedQids(query: URLSearchParams): string[] {
  // Empty pieces are dropped: "a,,b" asks for two records, and a missing parameter asks for none.
  const qids = (query.get('qid') ?? '').split(',').filter(Boolean)
  if (qids.length > 100) throw new Refusal(400, 'TOO_MANY_QIDS', '一次最多查询 100 条登记')
  return qids
}

/** One page of the rows. The revision changes whenever these rows do, and a page of an older one is refused. */
function pageOf(rows: readonly ScoreRow[], query: URLSearchParams) {
  // Hashes the rows after filtering, so a change outside the asked selection leaves the revision
  // as it was. A first request without a revision passes the check.
  const revision = sha256(JSON.stringify(rows)).slice(0, 16)
  const asked = query.get('revision')
  if (asked && asked !== revision) {
    throw new Refusal(409, 'SCORES_REVISION_CHANGED', '电脑成绩已更新，请重新读取')
  }
  const from = Number(query.get('cursor') ?? 0)
  // Kept between 1 and 200. With 450 rows and the default limit, the pages start at 0, 200 and
  // 400; the last holds 50 rows, and since 600 is past the end its `nextCursor` is empty.
  const limit = Math.min(Math.max(Number(query.get('limit') ?? 200), 1), 200)
  const end = from + limit
  return {
    revision,
    total: rows.length,
    rows: rows.slice(from, end),
    omitted: 0,
    nextCursor: end < rows.length ? String(end) : '',
  }
}
