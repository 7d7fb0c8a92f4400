import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { defaultOwner } from '../../owners.ts'
import { anyTeacher } from '../accounts/guards.ts'
import { id } from '../ground/fields.ts'
import { type Family, route } from '../ground/route.ts'
import { table } from '../ground/store.ts'

type Definition = [badgeId: string, name: string, conditionText: string]

const definitions: Definition[] = [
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
  // Newer than the phone's pictures.
  ['early_bird', '晨练之星', '累计带晨练 ≥ 30 次'],
]

/** By account: badges go with a teacher from school to school. */
const collections = table<{ id: string; owned: string[]; worn: string | null }>('badges')

const choice = v.strictObject({ badgeId: id })

export const badgeFamily: Family = {
  name: 'badges',
  routes: [
    route('GET /commerce/badges', { who: anyTeacher }, ({ db, account }) => {
      const { owned, worn } = db(collections).get(account.id) ?? { owned: [] as string[], worn: null }
      const badges = definitions.map(([badgeId, name, conditionText]) => ({
        badgeId,
        assetKey: badgeId,
        name,
        conditionText,
        owned: owned.includes(badgeId),
        worn: badgeId === worn,
      }))
      return { data: { badges, wornBadgeId: worn } }
    }),

    route(
      'POST /commerce/badges/wear',
      { who: anyTeacher, body: choice },
      ({ db, account, body: { badgeId } }) => {
        if (!definitions.some(([known]) => known === badgeId))
          throw new Refusal(404, 'BADGE_NOT_FOUND', '没有这枚徽章')
        const collection = db(collections).get(account.id)
        if (!collection?.owned.includes(badgeId))
          throw new Refusal(403, 'BADGE_NOT_OWNED', '这枚徽章还没获得')
        db(collections).put({ ...collection, worn: badgeId })
        return { data: { wornBadgeId: badgeId } }
      },
    ),
  ],
  startData({ db }) {
    const owned = ['sample_one', 'fitness_data_officer', 'training_navigator']
    db(collections).put({ id: defaultOwner.accountId, owned, worn: null })
  },
}
