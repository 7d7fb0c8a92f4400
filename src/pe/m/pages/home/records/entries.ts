/*
 * Fills the lists that the 记录 panel shows and searches. An entry holds its words and an `open`
 * function; the small makers at the top bind a destination and return that function, so nothing
 * opens while the lists are built. The home context is handed over at the press, which is why
 * these lists can be constants shared by all renders.
 */
import type { IconName } from '../../../../../kit/ui/icon-names.ts'
import { pageLink } from '../../../score-entry/page-link.ts'
import type { AnalysisKind } from '../../../score-page/analysis-route.ts'
import type { HomeContext } from '../context.ts'

export interface RecordsEntry {
  icon: IconName
  /**
   * Also the row's key where the panel lists the entries, so it must be unique within its list.
   */
  title: string
  note: string
  /** Other words that teachers search it by. */
  words?: string
  open(home: HomeContext): void
}

const scene = (id: string) => (home: HomeContext) => home.openScene(id)

/**
 * The class is read at the press with `peek`, so the address carries the class selected then. With
 * none selected, `c` and `cid` are handed to `pageLink` as undefined.
 */
const note = (kind: string) => (home: HomeContext) => {
  const { name, id } = home.selected.peek() ?? {}
  home.openPage(pageLink('note', { kind, c: name, cid: id, t: home.hub.navigationToken() }))
}

const analysis = (kind: AnalysisKind) => (home: HomeContext) => home.openAnalysis(kind, 'records')

/**
 * The route stands behind the hash: `pages/scores` gives
 * `/training/index.html#/pages/scores/index`.
 */
const training = (route: string) => (home: HomeContext) =>
  home.openPage(`/training/index.html#/${route}/index`)

/**
 * The ids given to `scene` must stand in `sceneEntries`, as they are looked up there by id.
 */
export const classRecords: readonly RecordsEntry[] = [
  { icon: 'how_to_reg', title: '点名签到', note: '点名、请假、见习', open: scene('go-rollcall') },
  { icon: 'photo_camera', title: '成长记录', note: '随手拍下进步瞬间', open: scene('go-snap') },
  { icon: 'check_circle', title: '随手待办', note: '想起的事交给电脑提醒', open: scene('go-todo') },
  { icon: 'rate_review', title: '听课记录', note: '拍照加点评', open: scene('go-listen') },
  { icon: 'edit_note', title: '课堂小结', note: '一句话记一节课', open: note('summary') },
  { icon: 'medical_services', title: '伤病与安全', note: '受伤、处理、告知家长', open: note('incident') },
  { icon: 'forum', title: '家校沟通', note: '联系了哪位家长、说了什么', open: note('contact') },
  { icon: 'campaign', title: '通知草稿', note: '写好存到电脑，不自动发送', open: note('notice') },
]

export const analyses: readonly RecordsEntry[] = [
  {
    icon: 'favorite_border',
    title: '体质健康',
    note: '查看体测考试与分析',
    words: '体测报告 体测分析 成绩报告',
    open: analysis('fitness'),
  },
  {
    icon: 'bar_chart',
    title: '期末成绩',
    note: '查看考试结果与分析',
    words: '期末报告 期末分析 成绩报告',
    open: analysis('final'),
  },
  {
    icon: 'assignment',
    title: '体育中考',
    note: '查看项目成绩与分析',
    words: '中考报告 中考分析 成绩报告',
    open: analysis('entrance'),
  },
  {
    icon: 'insights',
    title: '训练分析',
    note: '查看训练趋势与对比',
    words: '训练报告 训练考勤 成绩报告',
    open: analysis('team'),
  },
]

export const trainingRecords: readonly RecordsEntry[] = [
  {
    icon: 'fitness_center',
    title: '训练成绩与 PB',
    note: '查看训练成绩和个人最好成绩',
    open: training('pages/scores'),
  },
  {
    icon: 'task_alt',
    title: '待确认提交',
    note: '核对训练成绩的待确认记录',
    open: training('packages/pendingRecords'),
  },
]
