/*
 * Starts the computer and talks to it over HTTP the way a phone does, while `computer.control`
 * plays the person at the desk. `ask` and `post` send the pairing token with each request, and
 * `ticketOf` fetches the ticket that reads such as `config` and `scores` are sent with. Each test
 * runs its own computer; those about restarts open a second one on the same folder. Booking may go
 * on after a post has been answered, so many checks poll until the outcome shows.
 */
import { createHash, createHmac, createPublicKey, randomBytes, verify } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { PE_M_FINAL_BATCH_TRANSFER } from '../../src/pe/final/published/batch-transfer.ts'
import { AS_SCORES, batchOf, SCORES } from '../../src/pe/final/testing/sample-batch.ts'
import type { ComputerIdentity } from '../../src/pe/m/hub/records.ts'
import { otherTeacher } from '../owners.ts'
import { type Computer, type ComputerOptions, startComputer } from './index.ts'

/**
 * The computer is closed when the test ends, also when it fails, so that no server is left
 * running.
 */
async function start(options: ComputerOptions = {}): Promise<Computer> {
  const computer = await startComputer(options)
  onTestFinished(() => computer.close())
  return computer
}

/**
 * One shape serves the answers of all paths, hence the optional fields.
 */
interface Reply {
  status: number
  body: {
    ok?: boolean
    code?: string
    ticket?: string
    computerIdentity?: ComputerIdentity
    computerProof?: { signature: string }
    receipts?: object[]
    revision?: string
    nextCursor?: string
  }
}

/**
 * A body makes it a POST, its absence a GET. `headers` are spread last, so a test can replace the
 * token. A refusal comes back as a status instead of an exception, ready to be compared.
 */
async function ask(computer: Computer, path: string, body?: unknown, headers = {}): Promise<Reply> {
  const reply = await fetch(`${computer.origin}/__pe/hub/${path}`, {
    headers: { 'X-PE-Hub-Token': computer.token, ...headers },
    ...(body !== undefined && { method: 'POST', body: JSON.stringify(body) }),
  })
  return { status: reply.status, body: (await reply.json()) as Reply['body'] }
}

function post(computer: Computer, ...items: { qid: string; type: string; data: object }[]): Promise<Reply> {
  return ask(computer, 'inbox', { items })
}

/**
 * Without a signed-in teacher the ticket is empty, and the failure shows in the request that uses
 * it.
 */
async function ticketOf(computer: Computer): Promise<{ 'X-PE-Owner-Ticket': string }> {
  const { body } = await ask(computer, 'trusted-owner')
  return { 'X-PE-Owner-Ticket': body.ticket ?? '' }
}

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')

/**
 * The key arrives as DER in base64url. The signature covers the exact bytes of the message, so a
 * caller has to build the text, line breaks included, just as the computer did.
 */
function signedBy({ publicKeySpki }: ComputerIdentity, message: string, signature: string): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKeySpki, 'base64url'), format: 'der', type: 'spki' })
  return verify('sha256', Buffer.from(message), key, Buffer.from(signature, 'base64url'))
}

/** Whether the hello of whoever answers at `origin` is that of the computer with this identity and code. */
async function isComputer(origin: string, identity: ComputerIdentity, token: string): Promise<boolean> {
  const { version, algorithm, deviceId, publicKeySpki } = identity
  // New for each call, so an answer given to an earlier hello does not fit.
  const nonce = randomBytes(32).toString('base64url')
  const reply = await (await fetch(`${origin}/__pe/hub/hello?proof=1&n=${nonce}&pair=1`)).json()
  // An array and not an object, because the code is computed over this text and the order of the
  // four values must be fixed.
  const identityKey = JSON.stringify([version, algorithm, deviceId, publicKeySpki])
  // The hint takes nothing but the public identity and the nonce. The signature takes the private
  // key and the pair proof takes the token, so only all three together show that this is the
  // paired computer.
  return (
    reply.hint === sha256(`lanyue/hub-hello/v1\n${deviceId}\n${publicKeySpki}\n${nonce}`) &&
    signedBy(identity, `lanyue/hub-hello-proof/v1\n${deviceId}\n${nonce}`, reply.proof.signature) &&
    reply.pairProof ===
      createHmac('sha256', token).update(`lanyue/hub-pair-proof/v1\n${identityKey}\n${nonce}`).digest('hex')
  )
}

test('the computer proves its key wherever it moves, an impostor at its old address cannot', async () => {
  const computer = await start()
  const nonce = randomBytes(32).toString('base64url')
  const { body } = await ask(computer, `trusted-owner?nonce=${nonce}`)
  const { computerIdentity: identity, computerProof: proof } = body
  if (!identity || !proof) throw new Error('the computer names no device key')
  // This text begins differently from the one signed for a hello, so a signature for one cannot
  // pass as the other.
  const possession = `lanyue/device-possession/v1\n${identity.deviceId}\n${nonce}`
  expect(signedBy(identity, possession, proof.signature)).toBe(true)

  // Saved before the move, after which `computer.origin` is the new address.
  const old = computer.origin
  expect(await isComputer(old, identity, computer.token)).toBe(true)
  await computer.control.move({ impostor: true })
  expect(await isComputer(computer.origin, identity, computer.token)).toBe(true)
  expect(await isComputer(old, identity, computer.token)).toBe(false)
  // The match also fixes the length of the list: the old address has heard a single request, the
  // hello, which carries no token.
  expect(computer.impostors[0]?.heard).toMatchObject([{ path: '/__pe/hub/hello' }])
})

test('code, sign-in and ticket are checked', async () => {
  const computer = await start()
  // Issued to the teacher who is signed in now. The same ticket is answered with 409 once another
  // teacher has signed in.
  const ticket = await ticketOf(computer)
  expect((await ask(computer, 'config', undefined, ticket)).body).toMatchObject({ ok: true })
  computer.control.signIn(otherTeacher)
  expect((await ask(computer, 'config', undefined, ticket)).status).toBe(409)
  computer.control.signIn(null)
  expect((await ask(computer, 'trusted-owner')).body.code).toBe('HUB_ACCOUNT_REQUIRED')
  // Keeps the old token from before the renewal, in place of the one that `ask` would read
  // afterwards.
  const lapsed = { 'X-PE-Hub-Token': computer.token }
  computer.control.renewToken()
  expect((await ask(computer, 'trusted-owner', undefined, lapsed)).status).toBe(401)
})

test('a number is booked once, also after a lost answer and a restart', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'computer-test-'))
  onTestFinished(() => rm(dataDir, { recursive: true }))
  const record = { qid: 'q-once', type: 'snap', data: { text: '垫子破了' } }
  // Not opened through `start`, since the test itself closes this computer before it opens the
  // second one on the folder.
  const first = await startComputer({ dataDir })
  const { token } = first
  // Only the answer gets lost. The record has been taken, which is why the repeat below counts as
  // its second post and not as a new record.
  first.control.dropNextReply()
  await expect(post(first, record)).rejects.toThrow()
  await first.close()

  const second = await start({ dataDir })
  expect(second.token).toBe(token)
  expect((await post(second, record)).body.ok).toBe(true)
  // The same number with other content. The whole post is refused with it: `q-new` does not appear
  // among the received records, and `posts` stays at 2.
  const changed = { ...record, data: { text: '垫子修好了' } }
  expect((await post(second, { ...record, qid: 'q-new' }, changed)).status).toBe(409)
  expect(second.received()).toMatchObject([{ ...record, posts: 2 }])
  expect(second.received(otherTeacher)).toEqual([])
})

test('a list adds its students and a namesake who is kept apart, takes nobody away, and outlasts a restart', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'computer-test-'))
  onTestFinished(() => rm(dataDir, { recursive: true }))
  // Reads the roster of the computer passed in, so it still works on the first one after it has
  // been closed.
  const members = ({ school }: Computer) => school.students.filter(({ classId }) => classId === 'c503')
  const students = [
    { name: '王浩宇', number: '01', gender: '' },
    { name: '新同学', number: '46', gender: '女' },
  ]
  const list = (qid: string, decisions: object) => ({
    qid,
    type: 'roster',
    data: { className: '五（3）班', decisions, students },
  })
  const first = await startComputer({ dataDir })
  // Nothing is decided yet about the boy whom the class holds under another number, so only the
  // new girl is added and the class has 46 students.
  await post(first, list('q-list', {}))
  await expect.poll(() => members(first)).toHaveLength(46)
  // The key is number and name joined by a colon, as the roster book forms it. Keeping him apart
  // adds a second student of that name, the 47th.
  await post(first, list('q-decided', { merge: [], keep: ['01:王浩宇'] }))
  await expect.poll(() => members(first)).toHaveLength(47)
  await first.close()

  const second = await start({ dataDir })
  await ask(second, 'config')
  // Whole rows are compared, so the restart must also give the added students the same ids as
  // before.
  expect(members(second)).toEqual(members(first))
})

test('receipts carry the number under which each kind of record is booked', async () => {
  const computer = await start()
  const [student] = computer.school.students
  const { student_uid = '', name = '' } = student ?? {}
  const score = { submission_id: 'q-1', scores: [{ student_uid, name, score: 8 }] }
  // Refers to the score of 8 that `q-1` brings, before any correction of it, hence revision 0.
  const change = { target_qid: 'q-1', student_uid, base_revision: 0, base_raw: 8 }
  // The order matters: the qids are numbered by position, and several expected ids contain them,
  // such as `classscore-correction:q-2` for the second row. A row inserted in between would shift
  // those after it. In the roll call, the lesson id `L-7/2` turns into `L-72`, without its slash.
  const rows: [type: string, data: object, businessId: string][] = [
    ['classscore', score, 'classscore:q-1'],
    ['classscore', { correction: { ...change, raw: 9 } }, 'classscore-correction:q-2'],
    ['classscore', { cancel_correction: { qid: 'q-x', ...change, raw: 7 } }, 'classscore-cancel:q-3'],
    [
      'points',
      { classId: 'c503', date: '2026-03-02', sid: 'point-1', rows: [{ student_uid, name, delta: 2 }] },
      'points:point-1',
    ],
    [
      'fitness',
      { batch_id: 'm-1', records: [{ student_uid, items: { pull_up: { raw: 5 } } }] },
      'fitness:m-1',
    ],
    [
      'final',
      { batchId: 'final-skills', itemName: '跳绳', sid: 's', rows: [{ name, raw: '150' }] },
      'final:final-skills:跳绳:s',
    ],
    ['entrance', { record_id: 'hub-1', student_uid, project_id: 'hz_rope', raw: 170 }, 'entrance:hub-1'],
    [
      'rollcall',
      { date: '2026-03-02', lesson_id: 'L-7/2', submission_id: 'q-8', rosterUids: [student_uid] },
      'attendance:lesson:hub:L-72--q-8:2026-03-02',
    ],
    ['todo_complete', { id: 'todo-1', version: '1' }, 'todo-complete:q-9'],
  ]
  const qids = rows.map((_, index) => `q-${index + 1}`)
  await post(computer, ...rows.map(([type, data], index) => ({ qid: qids[index] ?? '', type, data })))
  await expect
    .poll(async () => (await ask(computer, `receipts?qid=${encodeURIComponent(qids.join())}`)).body.receipts)
    .toMatchObject(
      rows.map(([type, , businessId]) => ({ type, businessId, state: 'committed', readback: true })),
    )
})

test('booked results come back page by page, until they change', async () => {
  const computer = await start()
  const [one, two] = computer.school.students
  // Each record takes its uid, name and class from the roster, so both rows are found under the
  // class of the first student.
  const rows = [one, two].map((student) => ({ ...student, items: { pull_up: { raw: 5 } } }))
  const send = (qid: string, records: object[]) =>
    post(computer, { qid, type: 'fitness', data: { batch_id: 'm-1', records } })
  const page = async (query: string) =>
    ask(
      computer,
      `scores?domain=fitness&classId=${one?.classId}&limit=1&${query}`,
      undefined,
      await ticketOf(computer),
    )
  await send('q-both', rows)
  await expect.poll(async () => (await page('')).body).toMatchObject({ total: 2, nextCursor: '1' })
  // The cursor is valid only together with the revision it came with, so both go into the next
  // request.
  const { revision, nextCursor } = (await page('')).body
  const next = `revision=${revision}&cursor=${nextCursor}`
  expect((await page(next)).body).toMatchObject({
    rows: [{ student_uid: two?.student_uid, raw: 5 }],
    nextCursor: '',
  })
  // Same batch, student and item, so the row is replaced and not added. The changed value alone
  // makes the old revision invalid, and a reader does not mix pages of two states.
  await send('q-again', [{ ...one, items: { pull_up: { raw: 6 } } }])
  await expect.poll(async () => (await page(next)).body.code).toBe('SCORES_REVISION_CHANGED')
})

test('a correction that overtakes its score is refused until a person repairs it', async () => {
  const computer = await start()
  const student_uid = computer.school.students[0]?.student_uid
  // No record `q-late` is sent in this test, so the correction has nothing to correct.
  const correction = { target_qid: 'q-late', student_uid, base_revision: 0, base_raw: 8, raw: 9 }
  const record = { qid: 'q-early', type: 'classscore', data: { correction } }
  await post(computer, record)
  await expect
    .poll(() => computer.received())
    .toMatchObject([{ state: 'failed', reason: '电脑里没有这条原成绩' }])
  // Accepting by hand books the record although the original score is still absent.
  await computer.control.accept('q-early')
  expect(computer.received()).toMatchObject([{ state: 'committed' }])
})

test('a transfer is confirmed record by record once a teacher has adopted it', async () => {
  const computer = await start()
  const owner = { accountId: 'a1', workspaceId: 's1' }
  // These uids are the phone's own. The first student is already on the computer's roster, the
  // second is not.
  const roster = ['单雄', '新同学'].map((name, at) => ({ uid: `L-${at}`, name, className: '初三(1)班' }))
  const data = { date: '2026-03-02', submission_id: 'q-phone', classId: '', rosterUids: ['L-0', 'L-1'] }
  const entry = { qid: 'q-phone', type: 'rollcall', data, at: '2026-03-02T01:00:00.000Z' }
  const bytes = Buffer.from(JSON.stringify({ payload: { roster, entries: [entry] } }))
  // Cut as bytes, not as text: sizes and digests refer to the UTF-8 form, in which each of these
  // Chinese characters takes three bytes.
  const halves = [bytes.subarray(0, 50), bytes.subarray(50)]
  // `revision` is the digest of the whole and `count` the number of parts, whereas `partDigest`
  // below covers one half.
  const transfer = { version: 1, owner, transferId: 'local-transfer-1', revision: sha256(bytes), count: 2 }
  const parts = halves.map((half, index) => ({
    ...transfer,
    index,
    totalBytes: bytes.length,
    partDigest: sha256(half),
    data: half.toString('base64'),
  }))
  const stage = (index: number) => ask(computer, 'local-transfer-part', parts[index])

  // A part refused for lack of space is not lost for good: the same part is accepted once there is
  // room.
  computer.control.fillTransferSpace(true)
  expect((await stage(0)).body.code).toBe('LOCAL_TRANSFER_QUOTA')
  computer.control.fillTransferSpace(false)
  expect((await stage(0)).body).toMatchObject({ received: 1, complete: false })
  expect((await stage(1)).body).toMatchObject({ received: 2, complete: true, businessCommitted: false })
  // Even a complete transfer books nothing until it is adopted.
  expect(computer.received()).toEqual([])

  // Adoption books the roster first and then the roll call, with the phone's uids replaced: `L-0`
  // becomes the student already held, `L-1` the one just added, and the empty class becomes c901.
  await computer.control.adoptTransfer('local-transfer-1')
  const known = computer.school.students.find((student) => student.name === '单雄')
  expect(computer.received()).toMatchObject([
    { state: 'committed', type: 'roster' },
    { state: 'committed', data: { classId: 'c901', rosterUids: [known?.student_uid, 'stu-90146'] } },
  ])
  const { body } = await ask(
    computer,
    'local-transfer-receipts?qid=q-phone',
    undefined,
    await ticketOf(computer),
  )
  // The digest is taken over this list as JSON, so the order of its values and of the keys within
  // `data` counts.
  const source = [entry.qid, entry.type, data, entry.at, '', '', null]
  expect(body.receipts).toMatchObject([
    { revision: sha256(bytes), sourceDigest: sha256(JSON.stringify(source)) },
  ])
})

test('the bare address leads a browser on the computer to the pages, paired', async () => {
  const computer = await start()
  // The redirect is not followed, so that its target can be read from the header.
  const { headers } = await fetch(computer.origin, { redirect: 'manual' })
  expect(new URL(headers.get('location') ?? '', computer.origin).href).toBe(computer.pairingAddress)
})

test('a page of another site cannot press the desk’s buttons', async () => {
  const computer = await start()
  // A browser lets a page post text/plain to another site without asking that site first, whereas
  // application/json needs its consent through a preflight request.
  const press = (type: string) =>
    fetch(`${computer.deskAddress}do`, {
      method: 'POST',
      headers: { 'content-type': type },
      body: JSON.stringify({ name: 'signIn', args: [null] }),
    })
  expect(await press('text/plain')).toMatchObject({ status: 400 })
  // This call would throw if the first press had signed the teacher out, as it does after the
  // second.
  expect(computer.received()).toEqual([])
  expect(await press('application/json')).toMatchObject({ status: 200 })
  expect(() => computer.received()).toThrow('请先登录')
})

test('term-end results need an exam, an item and a student, and are scored by the roster’s sex', async () => {
  const computer = await start()
  // The defaults of all messages; each message below overrides just what it is about.
  const fifth = { classId: 'c503', className: '五年级3班', batchId: 'final-endurance', itemName: '800米' }
  // Every result claims the same sex and the same time, so a difference in score can only come
  // from the roster.
  const result = (name: string, student_uid = '') => ({ name, student_uid, gender: '男', raw: '3:38' })
  // In the same order as the outcomes expected below, the first message being the only one that is
  // booked.
  const messages = [
    { rows: [result('王浩宇', 'stu-50301'), result('王雨桐')] },
    { rows: [result('王浩宇')], batchId: 'gone' },
    { rows: [result('王浩宇')], itemName: '铅球' },
    { rows: [result('李欣怡')] },
    { rows: [result('王子涵', 'stu-70201')] },
  ]
  await post(
    computer,
    ...messages.map((data, i) => ({ qid: `q-${i}`, type: 'final', data: { ...fifth, ...data } })),
  )
  await expect
    .poll(() => computer.received().map(({ state, reason }) => reason ?? state))
    .toEqual([
      'committed',
      '电脑里没有这次期末考试',
      '这次考试里没有项目「铅球」',
      '班里有不止一位李欣怡，分不清是谁的成绩',
      '王子涵的身份与电脑名单不一致',
    ])
  const ticket = await ticketOf(computer)
  // Equal times earn 70 and 80, so the sex that was sent is ignored. The second result came
  // without a uid and was matched by its name within the class.
  expect((await ask(computer, 'scores?domain=final&classId=c503', undefined, ticket)).body).toMatchObject({
    rows: [
      { student_uid: 'stu-50301', raw: '3:38', score: '70' },
      { student_uid: 'stu-50324', raw: '3:38', score: '80' },
    ],
  })
})

test('a phone’s own batch is checked whole, and is an exam once a teacher has adopted it', async () => {
  const computer = await start()
  const batch = batchOf([SCORES], { settings: AS_SCORES })
  const { revision, parts } = await PE_M_FINAL_BATCH_TRANSFER.create(batch, {
    accountId: 'a1',
    workspaceId: 's1',
  })
  const [part] = parts
  // Sends the one part, with single fields replaced where a test wants a mismatch.
  const stage = async (change = {}) => (await ask(computer, 'final-batch-part', { ...part, ...change })).body
  expect(await stage({ partId: 'other' })).toMatchObject({ ok: false, error: '分片归属或元数据不一致' })
  expect(await stage()).toMatchObject({ complete: true, batchId: batch.id })

  // Clears the exams first, so that the adopted batch is the only one in the config below.
  computer.control.removeExams()
  await computer.control.adoptTransfer(`${batch.id}:${revision}`)
  // The exam's id on the computer derives from the content's revision, not from the phone's batch
  // id. Sending the part again after adoption returns the receipt with this id.
  const businessId = `bphone${revision.slice(0, 24)}`
  expect(await stage()).toMatchObject({ receipt: { state: 'committed', businessId } })
  expect((await ask(computer, 'config', undefined, await ticketOf(computer))).body).toMatchObject({
    finalBatches: [{ id: businessId, items: [{ name: '跳绳', maxScore: 10 }, { name: '运球' }] }],
  })
})
