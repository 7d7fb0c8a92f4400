/*
 * Describes, one object per kind of record, how what the phone keeps gets to a computer. Each
 * function closes over the hub and returns a Road: offer collects what can go, stage hands the
 * prepared parts to the matching hub call, and texts words the outcomes. Building a road asks the
 * hub for nothing; that happens when offer or stage runs. The roads differ in their flags, in a
 * fixed order of types and in whether they word their progress.
 */
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Road } from './review-and-send.ts'

/** The types that another computer than their first one may take over, by their names for the teacher. */
export const CROSS_TYPES = {
  fitness: '体质健康',
  entrance: '体育中考',
  rollcall: '点名',
  classscore: '随堂测试',
}

/** Everything that the phone kept for itself while it knew no computer. */
export const localRoad = (hub: MHub): Road => ({
  // The one road that also offers a roster; the others give an empty list there.
  offer: () => ({ roster: hub.localRoster(), entries: hub.localTransferEntries() }),
  fixesOwner: true,
  comparesEach: true,
  // Hands onPart through to the hub, as no other stage here does, which suits a progress text that
  // can count parts.
  stage: ({ parts, envelope }, onPart) =>
    hub.stageLocalTransferParts(parts, onPart, envelope.payload.entries),
  // Without parts only the batch is named. With batch 1 of 3 and 2 of 5 parts done it reads 第 1 /
  // 3 批，电脑已收到 2 / 5 片.
  progress: ({ batch, batches, parts }) =>
    parts
      ? `第 ${batch} / ${batches} 批，电脑已收到 ${parts.done} / ${parts.total} 片；还未保存到电脑成绩或点名`
      : `正在送到电脑：第 ${batch} / ${batches} 批…`,
  texts: {
    nothing: '当前账号没有可送电脑核对的手机名单或离线登记',
    unreadable: '手机资料读不出来，请重试',
    confirmFirst: '请先确认资料归属',
    changed: '账号、电脑连接或手机资料已变化，请重新打开本页确认',
    changedMidway: '账号、电脑连接或手机资料已变化，已送达的记录仍在原电脑；请到原电脑查看',
    failed: '电脑没收到资料，手机记录仍保留；请重试',
    sent: ({ batches }) =>
      `电脑已收到 ${batches} 批资料。手机记录仍保留；请到这台电脑确认班级和学生，再保存。`,
  },
})

/** What was made for an earlier computer goes to the one that is connected. */
export const crossRoad = (hub: MHub): Road => ({
  offer: () => {
    const entries = hub.crossComputerEntries()
    // Entries without a receipt, or in another state, are not counted. The counted ones stay in
    // the offer: of 5 entries with 2 received, all 5 are offered and receivedThere is 2, from
    // which the card warns of double records.
    const received = entries.filter(({ qid }) => hub.receipt(qid)?.state === 'hub_received')
    return { roster: [], entries, receivedThere: received.length }
  },
  order: Object.keys(CROSS_TYPES),
  stage: ({ parts, envelope }) => hub.stageCrossComputerTransfer(parts, envelope.payload.entries, true),
  // The cast relies on type being a key of CROSS_TYPES, so a type added to this road needs its
  // name there too.
  progress: ({ type }) => `正在转送${CROSS_TYPES[type as keyof typeof CROSS_TYPES]}…`,
  texts: {
    nothing: '没有需要转送的旧电脑记录。',
    unreadable: '旧电脑记录读取失败，手机原件仍保留',
    confirmFirst: '请先勾选确认这些记录属于当前账号和学校',
    changed: '账号、学校、电脑或记录已变化，请重新查看；原件仍保留',
    changedMidway: '账号或电脑连接已变化，原件仍保留',
    failed: '没转送成功，手机原件仍保留；请重试',
    sent: ({ entries }) =>
      `已转送 ${entries} 条到这台电脑，但还未保存：请到电脑「学生名册 → 手机资料核对」逐条确认学生后保存。手机原件仍保留。`,
  },
})

/** Points that go back to the computer they were made for. */
export const pointsRoad = (hub: MHub): Road => ({
  offer: () => ({ roster: [], entries: hub.pointsRecoveryEntries() }),
  picks: true,
  stage: ({ parts, envelope }) => hub.stagePointsRecovery(parts, envelope.payload.entries, true),
  texts: {
    nothing: '没有等待原电脑核对恢复的积分。',
    unreadable: '原积分读取未完成',
    confirmFirst: '请先逐项核对并确认原电脑',
    pickFirst: '请先勾选要核对的原积分',
    changed: '账号、学校、电脑或积分原件已变化，请重新核对',
    changedMidway: '账号或电脑连接已变化，原件仍保留',
    failed: '旧积分没送到电脑，手机记录仍保留；请重试',
    sent: () => '旧积分已送到这台电脑，但还未保存；请在电脑逐条确认，手机记录仍保留。',
  },
})

/**
 * Roll calls are picked one by one like points, and carry comparesEach as well.
 */
export const rollcallRoad = (hub: MHub): Road => ({
  offer: () => ({ roster: [], entries: hub.rollcallRecoveryEntries() }),
  picks: true,
  comparesEach: true,
  stage: ({ parts, envelope }) => hub.stageRollcallRecovery(parts, envelope.payload.entries, true),
  texts: {
    nothing: '没有等待原电脑核对的旧点名。',
    unreadable: '旧点名读取失败，请在原电脑核对',
    confirmFirst: '请先逐项核对并确认原电脑',
    pickFirst: '请先勾选要核对的旧点名',
    changed: '账号、学校、电脑或点名原件已变化，请重新核对',
    changedMidway: '账号、电脑连接或点名原件已变化，请重新核对',
    failed: '旧点名没送到电脑，手机记录仍保留；请重试',
    sent: () => '旧点名已送到原来的电脑，但还未保存；请到电脑逐条确认，手机记录仍保留，避免重复点名。',
  },
})

export const scoreRoad = (hub: MHub): Road => ({
  offer: () => ({ roster: [], entries: hub.scoreRecoveryEntries() }),
  picks: true,
  order: ['fitness', 'final', 'entrance'],
  stage: ({ parts, envelope }) => hub.stageScoreRecovery(parts, envelope.payload.entries, true),
  texts: {
    nothing: '没有等待原电脑核对的旧成绩。',
    unreadable: '旧成绩读取失败，手机原件仍保留',
    confirmFirst: '请先逐项核对并确认原电脑',
    pickFirst: '请先勾选要核对的旧成绩',
    changed: '账号、学校、电脑或成绩原件已变化，请重新核对',
    changedMidway: '账号或电脑连接已变化，原件仍保留',
    failed: '旧成绩没送到电脑，手机记录仍保留；请重试',
    // Counts entries, where the local road counts batches.
    sent: ({ entries }) =>
      `旧成绩 ${entries} 条已送到这台电脑，但还未保存；请在电脑「手机收件箱」逐条确认，手机记录仍保留。`,
  },
})
