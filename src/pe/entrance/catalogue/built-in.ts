/*
 * Holds the table of built-in sports exams: each region's rows come from a JSON file, and a
 * literal beside them says how their scores add up to a total. The selection rules are built by
 * one small helper, whose result some entries spread to add caps, weights or a pick count. Nothing
 * here checks that title, scheme, maximum and rules agree, so they have to be kept in step by
 * hand. Fingerprints tie saved records to a standard, so an edit to rows or rules leaves earlier
 * records dependent on the snapshot that was stored for them.
 */
import type { EntranceStandard, SelectionRules } from '../standard.ts'
import beijing from './data/beijing.json'
import changsha from './data/changsha.json'
import guangzhou from './data/guangzhou.json'
import hangzhou from './data/hangzhou.json'
import jiaxing from './data/jiaxing.json'
import jinhua from './data/jinhua.json'
import lishui from './data/lishui.json'
import luan from './data/luan.json'
import nantong from './data/nantong.json'
import ningbo from './data/ningbo.json'
import qingdao from './data/qingdao.json'
import quanzhou from './data/quanzhou.json'
import quzhou from './data/quzhou.json'
import shanghai from './data/shanghai.json'
import shenzhen from './data/shenzhen.json'
import suzhou from './data/suzhou.json'
import taizhou from './data/taizhou.json'
import tianjin from './data/tianjin.json'
import wenzhou from './data/wenzhou.json'
import wuxi from './data/wuxi.json'
import xian from './data/xian.json'
import yancheng from './data/yancheng.json'
import yongzhou from './data/yongzhou.json'
import yulin from './data/yulin.json'
import zhengzhou from './data/zhengzhou.json'
import zhoushan from './data/zhoushan.json'

/**
 * What an entry states about its exam. The types are picked from EntranceStandard, so a field that
 * changes there shows up here as a type error. The scheme is prose for people, and its arithmetic
 * has to lead to max_score. Hangzhou gives 10 for endurance and 10 for each of the best two other
 * kinds: 10 + 2 × 10 = 30. Guangzhou gives 100 × 0.2 + 100 × 0.15 + 100 × 0.15 = 50 for the exam
 * and 20 for the school's assessment, hence 70. Change the text, the rules and the maximum
 * together.
 */
type Described = Pick<
  EntranceStandard,
  'title' | 'scheme' | 'verification_status' | 'max_score' | 'selection_rules'
>
/**
 * Rules for exams that need more than a plain sum. Most entries leave out all five, so these
 * fields have to stay optional in EntranceStandard. Quanzhou's text rounds to halves: 31.2 becomes
 * 31, 31.25 becomes 31.5 and 31.75 becomes 32. By Xi'an's text a total of 53.96 is rounded to 54.0
 * and so earns an A. Shanghai's tiers are upper limits on the raw result: 215 lies under both 234
 * and 220, and the text grants 0.5 or 1 point, not their sum. Nantong has a floor because its
 * endurance run can only take points away.
 */
type Extras = Pick<
  EntranceStandard,
  'lottery' | 'bonus_rules' | 'total_rounding' | 'grade_bands' | 'total_floor'
>

/** A region's exam of one year. Its status is the one that it has once none of its rows is estimated. */
export interface BuiltInExam extends Described, Extras {
  /**
   * The region's code, such as '330100' for Hangzhou. It is text, and merging compares the region
   * codes of records without converting them, so a number would not equal the same digits in
   * quotes. The code alone picks out an entry only while each region has a single year in the
   * table. At present the 26 entries have 26 different codes, and each has the cohort 2026. Once a
   * region gets a second year, it takes code and cohort together to tell its entries apart.
   */
  code: string
  /** The year in which its students leave school. Each year's exam stands beside the earlier ones. */
  cohort: number
  /** Its file under `data/`. Fingerprints cover every value, and the order of rows and rungs. */
  rows: readonly object[]
}

/**
 * Examples of how the rules lead to the maximum. Jiaxing requires no group and counts the best two
 * of eight, 2 × 15 = 30. Taizhou requires two groups and counts two optional ones, where the cap
 * of 1 keeps jump or skill from filling both places: 4 × 10 = 40. Zhengzhou picks two results from
 * one required group: 30 + 25 + 2 × 15 + 15 = 100. Weights belong to groups that are marked out of
 * 100, so Shanghai's p1 yields 100 × 0.06 = 6, while p3 and daily have none because their points
 * are entered directly.
 */
export const BUILT_IN_EXAMS: readonly BuiltInExam[] = [
  {
    code: '330100',
    cohort: 2026,
    title: '2026年杭州市区体育中考',
    scheme:
      '总分30分：耐力类（长跑或100米游泳）必考10分；跳跃、力量、技能三类中取最好的两类，各10分。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 30,
    selection_rules: groups(['endurance'], ['jump', 'strength', 'skill'], 2),
    rows: hangzhou,
  },
  {
    code: '330300',
    cohort: 2026,
    title: '2026年温州市初中毕业生体育学业考试',
    scheme: '总分40分：长跑必考10分；力量、跳跃、球类、游泳四类中取最好的三类，各10分。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: groups(['endurance'], ['strength', 'jump', 'ball', 'special'], 3),
    rows: wenzhou,
  },
  {
    code: '331100',
    cohort: 2026,
    title: '丽水市初中毕业生体育考试（丽教基〔2018〕5号，2026届适用）',
    scheme:
      '总分30分：必考（长跑或100米游泳）、抽考、自选各一项，各10分。2026届抽考项目为掷实心球、引体向上（男）或仰卧起坐（女）；游泳成绩只录在必考或自选中的一处。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 30,
    selection_rules: groups(['endurance', 'lottery'], ['special'], 1),
    lottery: {
      pool: ['立定跳远', '1分钟跳绳', '掷实心球', '引体向上(男)/仰卧起坐(女)'],
      drawn_2026: ['掷实心球', '引体向上(男)/仰卧起坐(女)'],
      drawn_at: '2026-01',
    },
    rows: lishui,
  },
  {
    code: '320200',
    cohort: 2026,
    title: '2026年无锡市初中学业水平考试体育考试',
    scheme:
      '总分40分：速度耐力、力量、跳跃、球类各一项，各10分，分10、9、8三档，未达最低档计7分；足球射门未进球最高9分。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: groups(['endurance', 'strength', 'jump', 'ball']),
    rows: wuxi,
  },
  {
    code: '320500',
    cohort: 2026,
    title: '2026届苏州市初中毕业生体育考试',
    scheme:
      '总分50分：日常考核5分；长跑必考15分；球类、跳跃、力量、游泳中取最好的两类，各15分，球类限一项。各项分15至8分八档，未达最低档计7分。',
    verification_status: 'verified',
    max_score: 50,
    selection_rules: {
      ...groups(['endurance', 'daily'], ['ball', 'jump', 'strength', 'special'], 2),
      max_per_group: { ball: 1 },
    },
    rows: suzhou,
  },
  {
    code: '440300',
    cohort: 2026,
    title: '深圳市初中学业水平考试体育与健康科目考试（现场统一考试＋过程性评价）',
    scheme:
      '总分50分：过程性评价14分；现场统一考试36分，三类各选一项，每项按百分制乘0.12折为12分。游泳按25米池、50米池分别评分。',
    verification_status: 'verified',
    max_score: 50,
    selection_rules: groups(['c1', 'c2', 'c3', 'daily']),
    rows: shenzhen,
  },
  {
    code: '440100',
    cohort: 2026,
    title: '2026年广州市初中学业水平考试体育与健康（统一考试 50＋综合评价 20）',
    scheme:
      '总分70分：体育素质综合评价20分；统一考试50分，耐力、跳跃与力量、球类各一项，按百分制评分（两档之间按比例计分），再分别乘0.2、0.15、0.15。',
    verification_status: 'verified',
    max_score: 70,
    selection_rules: {
      ...groups(['p1', 'p2', 'p3', 'daily']),
      group_weight: { p1: 0.2, p2: 0.15, p3: 0.15 },
    },
    rows: guangzhou,
  },
  {
    code: '310000',
    cohort: 2026,
    title: '2026年上海市初中毕业升学体育考试（统一考试 15＋日常考核 15）',
    scheme:
      '总分30分：日常考核15分；统一考试15分，四类各一项，第一类6分，其余各3分。第一、二、四类按百分制折算，第三类现场技评后手工录分。长跑成绩优异加0.5或1分，总分不超过30分。',
    verification_status: 'pending_verification',
    max_score: 30,
    selection_rules: {
      ...groups(['p1', 'p2', 'p3', 'p4', 'daily']),
      group_weight: { p1: 0.06, p2: 0.03, p4: 0.03 },
    },
    bonus_rules: [
      {
        project_id: 'sh_p1_m_1000m',
        tiers: [
          { max_raw: 234, bonus: 0.5 },
          { max_raw: 220, bonus: 1 },
        ],
      },
      {
        project_id: 'sh_p1_f_800m',
        tiers: [
          { max_raw: 219, bonus: 0.5 },
          { max_raw: 205, bonus: 1 },
        ],
      },
    ],
    rows: shanghai,
  },
  {
    code: '110000',
    cohort: 2026,
    title: '2026年北京市初中学考体育与健康（现场考试 30＋过程性考核 20）',
    scheme:
      '总分50分：过程性考核20分；现场考试30分，长跑、力量与跳跃、球类各一项，各8分，游泳、体操或武术一项6分，体操和武术手工录分。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 50,
    selection_rules: groups(['p1', 'p2', 'p3', 'p4', 'daily']),
    rows: beijing,
  },
  {
    code: '431100',
    cohort: 2026,
    title: '永州市初中学业水平体育与健康科目考试（湖南省100分制口径）',
    scheme:
      '总分100分：长跑40分，素质项目一项20分，球类技能一项40分。最低档不设下限，有效成绩至少得最低档分。',
    verification_status: 'verified',
    max_score: 100,
    selection_rules: groups(['run', 'quality', 'skill']),
    rows: yongzhou,
  },
  {
    code: '430100',
    cohort: 2026,
    title: '长沙市初中学业水平体育与健康科目考试（2026年起施行）',
    scheme:
      '总分50分：长跑20分，素质项目一项10分，技能项目一项20分。最低档不设下限，有效成绩至少得最低档分。乒乓球、羽毛球自2028届起开考。',
    verification_status: 'verified',
    max_score: 50,
    selection_rules: groups(['run', 'quality', 'skill']),
    rows: changsha,
  },
  {
    code: '370200',
    cohort: 2026,
    title: '青岛市初中体育与健康学业水平考试（过程管理＋目标效果测试）',
    scheme:
      '总分60分：过程管理考核30分；目标效果测试30分，长跑必考10分，速度、柔韧、跳跃、力量、球类中取最好的两类，各10分，球类限一项。',
    verification_status: 'verified',
    max_score: 60,
    selection_rules: {
      ...groups(['endurance', 'daily'], ['speed', 'flexibility', 'jump', 'strength', 'ball'], 2),
      max_per_group: { ball: 1 },
    },
    rows: qingdao,
  },
  {
    code: '120000',
    cohort: 2026,
    title: '天津市初中毕业升学体育考试（平时成绩＋统一测试）',
    scheme:
      '总分40分：平时成绩18分；统一测试22分，长跑必考8分，速度、跳跃、力量、球类中取最好的两类，各7分，球类限一项。未达最低档不得分。',
    verification_status: 'pending_verification',
    max_score: 40,
    selection_rules: {
      ...groups(['endurance', 'daily'], ['speed', 'jump', 'strength', 'ball'], 2),
      max_per_group: { ball: 1 },
    },
    rows: tianjin,
  },
  {
    code: '330400',
    cohort: 2026,
    title: '2026年嘉兴市本级初中学业水平考试体育与健康科目测试',
    scheme:
      '总分30分：八个项目中取最好的两项，各15分，未达最低档计3分。官方另有规定：现场成绩低于考点平均分80%的，按平均分的80%认定，且不低于18分；这属于成绩认定，逐人计分时不套用。',
    verification_status: 'verified',
    max_score: 30,
    selection_rules: groups(
      [],
      ['endurance', 'swim', 'speed', 'jump', 'strength', 'basketball', 'football', 'volleyball'],
      2,
    ),
    rows: jiaxing,
  },
  {
    code: '331000',
    cohort: 2026,
    title: '2026年台州市中考体育考试',
    scheme:
      '总分40分：长跑、力量必考，跳跃、技能各选一项，每项10分，未达最低档不得分。游泳可替代一项跳跃或技能项目，限一次；这里只把游泳计入技能类。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: {
      ...groups(['endurance', 'strength'], ['jump', 'skill'], 2),
      max_per_group: { jump: 1, skill: 1 },
    },
    rows: taizhou,
  },
  {
    code: '330200',
    cohort: 2026,
    title: '2026年宁波市初中学业水平考试体育考试',
    scheme:
      '总分40分：学校日常体育成绩10分；长跑必考10分；其余八个项目中取最好的两项，各10分，游泳按官方游泳评分表手工录分。未达最低档不得分。',
    verification_status: 'pending_verification',
    max_score: 40,
    selection_rules: groups(
      ['daily', 'endurance'],
      ['swim', 'football', 'rope', 'solid', 'basketball', 'speed', 'jump', 'strength'],
      2,
    ),
    rows: ningbo,
  },
  {
    code: '330800',
    cohort: 2026,
    title: '2026年衢州市初中毕业生体育与健康考试（衢教〔2023〕6号）',
    scheme:
      '总分40分：体质健康水平4分（优秀4、良好3、及格2、不及格1）；耐力、力量、技能三类各选一项，各12分。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: {
      ...groups(['health'], ['endurance', 'strength', 'skill'], 3),
      max_per_group: { endurance: 1, strength: 1, skill: 1 },
    },
    rows: quzhou,
  },
  {
    code: '330900',
    cohort: 2026,
    title: '2026年舟山市初中毕业生升学体育考试（舟教基〔2019〕38号）',
    scheme:
      '总分35分：必考两项各10分，即100米游泳（或1500米长跑）和1000米（男）、800米（女）跑，未达最低档计6分；球类、速度、力量各一项，各5分，未达最低档计3分。',
    verification_status: 'verified',
    max_score: 35,
    selection_rules: {
      ...groups(['endurance_a', 'endurance_b'], ['ball', 'speed', 'strength'], 3),
      max_per_group: { ball: 1, speed: 1, strength: 1 },
    },
    rows: zhoushan,
  },
  {
    code: '330700',
    cohort: 2026,
    title: '2026年金华市初中毕业生体育学业考试（金市教体卫艺〔2021〕2号）',
    scheme:
      '总分40分：体育平时成绩10分；长跑必考10分；力量类（含立定跳远、50米游泳）和球类各一项，各10分，球类项目每年抽签确定。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: {
      ...groups(['daily', 'endurance'], ['strength', 'ball'], 2),
      max_per_group: { strength: 1, ball: 1 },
    },
    rows: jinhua,
  },
  {
    code: '350500',
    cohort: 2026,
    title: '2026年泉州市初中毕业升学体育与健康考试（泉教体〔2026〕5号）',
    scheme:
      '总分40分：长跑或200米游泳15分，球类一项9分，立定跳远、跳绳、实心球中取最好的两项，各8分。未达最低档不得分。总分的小数不足0.25舍去，0.25至不足0.75计0.5，0.75及以上进1。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: {
      ...groups(['endurance', 'ball'], ['d1', 'd2', 'd3'], 2),
      max_per_group: { d1: 1, d2: 1, d3: 1 },
    },
    total_rounding: { mode: 'half_step' },
    rows: quanzhou,
  },
  {
    code: '410100',
    cohort: 2026,
    title: '2026年郑州市初中毕业升学体育考试（终结性70＋过程性30）',
    scheme:
      '总分100分：过程性评价30分；终结性评价70分，长跑25分，素质项目取最好的两项，各15分，技能项目一项15分，心肺复苏手工录分。',
    verification_status: 'verified',
    max_score: 100,
    selection_rules: { ...groups(['daily', 'endurance', 'quality', 'skill']), group_pick: { quality: 2 } },
    rows: zhengzhou,
  },
  {
    code: '610100',
    cohort: 2026,
    title: '2026年西安市初中学业水平体育与健康考试（平时30＋统一考试30）',
    scheme:
      '总分60分：平时考核30分；统一考试30分，四类各一项，各7.5分，未达最低档计4.5分，武术手工录分。总分四舍五入保留一位小数，54分起为A，45分起为B，30分起为C，其余为D。',
    verification_status: 'verified',
    max_score: 60,
    selection_rules: groups(['daily', 'p1', 'p2', 'p3', 'p4']),
    total_rounding: { mode: 'half_up', decimals: 1 },
    grade_bands: [
      { label: 'A', min: 54 },
      { label: 'B', min: 45 },
      { label: 'C', min: 30 },
      { label: 'D', min: 0 },
    ],
    rows: xian,
  },
  {
    code: '320600',
    cohort: 2026,
    title: '2026年南通市初中毕业升学体育统一考试（过程性30＋统考30）',
    scheme:
      '总分60分：过程性测试30分；统考三类各一项，各10分，未达最低档计6分。必考的长跑（或100米游泳）只扣分，每档0.5分，最多扣2分；总分不低于0分。',
    verification_status: 'verified',
    max_score: 60,
    selection_rules: groups(['daily', 'endurance', 'c1', 'c2', 'c3']),
    total_floor: 0,
    rows: nantong,
  },
  {
    code: '320900',
    cohort: 2026,
    title: '2026年盐城市初中毕业升学体育考试（四个项目各10分）',
    scheme:
      '总分40分：50米跑、立定跳远、长跑各10分，实心球、引体向上（男）或仰卧起坐（女）中选一项10分。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 40,
    selection_rules: groups(['sprint', 'jump', 'endurance', 'optional']),
    rows: yancheng,
  },
  {
    code: '450900',
    cohort: 2026,
    title: '2026年玉林市初中学业水平考试体育与健康测试（素质20＋素质30＋技能5＋日常5）',
    scheme:
      '总分60分：日常成绩5分；长跑20分（无200米田径场的学校以50米跑替代），其他素质项目取最好的两项，各15分，未达最低档均计5分；技能项目一项5分，未达最低档计1.5分，乒乓球、羽毛球、武术手工录分。',
    verification_status: 'verified',
    max_score: 60,
    selection_rules: { ...groups(['daily', 'q1', 'q2', 'skill']), group_pick: { q2: 2 } },
    rows: yulin,
  },
  {
    code: '341500',
    cohort: 2026,
    title: '六安市初中学业水平体育与健康学科考试（2026届，沿用2025年官方评分标准）',
    scheme: '总分60分：长跑必考30分；六个选考项目中取最好的两项，各15分。未达最低档不得分。',
    verification_status: 'verified',
    max_score: 60,
    selection_rules: groups(
      ['endurance'],
      ['opt_jump', 'opt_rope', 'opt_solid', 'opt_strength', 'opt_sitreach', 'opt_football'],
      2,
    ),
    rows: luan,
  },
]

/** Fingerprints cover the order of these members too. */
function groups(required: string[], optional: string[] = [], counted = 0): SelectionRules {
  // Each call makes a new object, so no entry shares its rules with another. Given endurance, then
  // jump, strength and skill, then 2, it describes one required group and the best two of three
  // optional ones. With required groups only, as for Wuxi, the optional list is empty and the
  // count is 0. The count must stay within what the optional groups can supply under their caps:
  // Quanzhou has three groups capped at 1 for two places. Callers spread this result first and add
  // their caps, weights or picks after it; the other way round, the member order and thus the
  // fingerprint would change.
  return { required_groups: required, optional_groups: optional, optional_group_count: counted }
}
