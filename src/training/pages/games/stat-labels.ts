/*
 * Gives the Chinese wording for statistics keys and decides which statistics a match offers. The
 * season's radar and the match's buttons both go through `statLabel`, so a key reads the same in
 * either place.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import type { MatchRecord } from '../../api/endpoints/matches.ts'
import { matchCapability } from '../../catalogue/match-capability.ts'

/**
 * Labels are not unique: `stl` and `tackle` share one, as do `to` and `error`. Tell statistics
 * apart by key.
 */
const STAT_LABELS = {
  pts2: '两分',
  pts3: '三分',
  ft: '罚球',
  reb: '篮板',
  ast: '助攻',
  stl: '抢断',
  blk: '盖帽',
  to: '失误',
  goal: '进球',
  shot: '射门',
  sot: '射正',
  save: '扑救',
  tackle: '抢断',
  pass: '传球',
  point: '得分',
  ace: '发球得分',
  block: '拦网',
  dig: '防守起球',
  error: '失误',
  attack: '抢攻',
  winner: '制胜分',
  unforced_error: '非受迫失误',
}

/**
 * Longer spellings of keys above, consulted second: `twoPoint` is not found in the first table and
 * gets the label of `pts2` here.
 */
const STAT_LABEL_ALIASES = {
  twoPoint: '两分',
  threePoint: '三分',
  freeThrow: '罚球',
  rebound: '篮板',
  assist: '助攻',
  steal: '抢断',
  turnover: '失误',
}

/** An unknown key stands for itself. */
export const statLabel = (key: string): string =>
  entryOf(STAT_LABELS, key) ?? entryOf(STAT_LABEL_ALIASES, key) ?? key

/**
 * Keeps the order of the match's own keys, and gives no buttons when it has none.
 */
export const detailStatButtons = ({ statKeys }: MatchRecord): { key: string; label: string }[] =>
  (statKeys ?? []).map((key) => ({ key, label: statLabel(key) }))

/** Empty for a match that keeps statistics. */
export const emptyMatchStatsText = ({ statKeys }: MatchRecord): string =>
  statKeys?.length ? '' : '本项目首发支持比赛名单和终比分，不记个人技术统计。'

export const showPlayTime = (sport: string): boolean => matchCapability(sport).playTime
