import { type Fields, fieldsOf, isMap } from '../../../../kit/plain-data.ts'

/** Whole numbers that a double holds exactly, between both bounds. */
export const isWhole = (value: unknown, least: number, most = Number.MAX_SAFE_INTEGER): boolean =>
  typeof value === 'number' && Number.isSafeInteger(value) && value >= least && value <= most

export const isScore = (value: unknown): boolean => isWhole(value, 0, 999)

export const isJumpCount = (value: unknown): boolean =>
  typeof value === 'number' && value >= 0 && value <= 600

export const JUDGES = ['j1', 'j2', 'j3'] as const

const isId = (value: unknown) => typeof value === 'string' && /^[A-Za-z0-9._:-]{1,96}$/.test(value)
const isNamed = (value: unknown) => typeof value === 'string' && value.trim() !== ''
const isDay = (value: unknown) => typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)
const isSnapshot = (value: unknown) =>
  value === null || typeof value === 'string' || typeof value === 'number'
const isRevision = (value: unknown) => isWhole(value, 0)

/** Each gives the first fault of an object as the computer published it; empty when it may be entered. */
export function validateTeam({
  league_id,
  fixture_id,
  leagueName,
  stage,
  stageModule,
  date,
  expected,
}: Fields): string {
  const { home, away, score_h, score_a, pen_h, pen_a, score_revision } = fieldsOf(expected)
  if (![league_id, fixture_id].every(isId)) return '缺少稳定赛事或场次 ID'
  if (![leagueName, stage, stageModule].every(isNamed) || !isDay(date)) return '缺少赛事、阶段或有效日期'
  if (![home, away].every(isNamed) || home === away) return '缺少参赛双方身份或双方冲突'
  if (![score_h, score_a, pen_h, pen_a].every((old) => old == null || isScore(old)))
    return '电脑旧比分格式无效'
  return isRevision(score_revision) ? '' : '缺少有效比分修订号'
}

export function validatePerf(task: Fields): string {
  const { meet_id, entry_id, event_key, meetName, eventName, expected } = task
  if (![meet_id, entry_id, event_key].every(isId)) return '缺少稳定赛事、报名或项目 ID'
  if (![meetName, eventName].every(isNamed) || !isMap(expected)) return '缺少赛事或项目信息'
  const { cls, name, gender, grade, rank_only, value, revision } = expected
  if (
    ![cls, name].every(isNamed) ||
    ![gender, grade].every(isSnapshot) ||
    expected['event_key'] !== event_key
  ) {
    return '报名身份快照缺失或冲突'
  }
  if (typeof rank_only !== 'boolean' || value === undefined || !isRevision(revision))
    return '缺少旧值、模式或修订号'
  if (value === null) return ''
  if (rank_only) return isWhole(value, 1) ? '' : '电脑旧名次格式无效'
  return typeof value === 'string' ? '' : '电脑旧成绩格式无效'
}

export function validateSantiao({ meet_id, row_id, kind, meetName, itemName, expected }: Fields): string {
  const { item, cls, name, gender, grade, revision, j1, j2, j3, count } = fieldsOf(expected)
  if (![meet_id, row_id].every(isId) || (kind !== 'entry' && kind !== 'team'))
    return '缺少稳定赛事、行 ID 或类型'
  if (![meetName, itemName, item, cls].every(isNamed) || !isSnapshot(grade) || !isRevision(revision)) {
    return '缺少三跳身份或修订号'
  }
  if ([j1, j2, j3, count].includes(undefined)) return '缺少三跳完整旧值快照'
  if (kind === 'entry' && !(isNamed(name) && isSnapshot(gender))) return '缺少裁判旧值或选手身份'
  const counting = kind === 'entry' ? [j1, j2, j3] : [count]
  return counting.every((old) => old === null || isJumpCount(old)) ? '' : '三跳电脑旧值格式无效'
}
