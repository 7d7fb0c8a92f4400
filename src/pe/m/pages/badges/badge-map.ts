/*
 * Holds the fixed list of badges with their names and conditions, and publishes it with lookups by
 * key. Both lookups go through the same search, so a badge has a picture path exactly when it has
 * a description.
 */
import { publish } from '../../../../kit/publish.ts'

interface BadgeSeed {
  badgeId: string
  name: string
  conditionText: string
}

/**
 * The order of the rows carries through to `SEED` and `keys`.
 */
const ROWS: [badgeId: string, name: string, conditionText: string][] = [
  ['sample_one', '示例徽章一', '示例条件一'],
  ['sample_two', '示例徽章二', '示例条件二'],
  ['fitness_data_officer', '体测数据官', '累计登记体测成绩 ≥ 500 条（导入或现场录入）'],
  ['training_navigator', '训练领航员', '累计提交训练考勤 ≥ 60 次（约一学期训练日）'],
  ['match_master', '赛事大师', '完整办赛（建赛→编排→成绩→导出）≥ 3 届'],
  ['family_bridge', '家校连心人', '生成并交付家长反馈/运动处方 ≥ 30 份'],
  ['lesson_prep_master', '备课能手', '课纲通生成单元蓝图/课时详案 ≥ 20 份'],
  ['lesson_review_expert', '听评专家', '完成听课记录 ≥ 15 篇'],
  ['classroom_ace', '课堂百事通', '课堂工具（点名/抽签/分组/计时）累计使用 ≥ 200 次'],
  ['paper_master', '论文达人', '研笺助手完成导出 ≥ 5 篇'],
  ['all_round_teacher', '全能教师', '集齐其余 10 枚徽章后自动点亮'],
]

const SEED = ROWS.map(([badgeId, name, conditionText]): BadgeSeed => ({ badgeId, name, conditionText }))

/**
 * Takes any value, and gives null for whatever is not a listed id.
 */
const describe = (assetKey: unknown) => SEED.find(({ badgeId }) => badgeId === assetKey) ?? null

/** The badges that the phone has pictures of, in the cloud's order. Who owns which is the cloud's to say. */
export const PE_BADGE_MAP = publish('PE_BADGE_MAP', {
  SEED,
  keys: SEED.map(({ badgeId }) => badgeId),
  count: SEED.length,
  // `paper_master` gives `assets/badges/paper_master.png`. An unlisted key gives null, so it never
  // becomes part of a path.
  assetUrl: (assetKey: unknown) => (describe(assetKey) ? `assets/badges/${assetKey}.png` : null),
  describe,
})
