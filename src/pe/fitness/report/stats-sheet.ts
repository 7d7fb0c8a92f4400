/*
 * Lays out the statistics sheet as rows of cells: a title row, then one block per primary grade
 * with students. A block opens with the body mass zones and goes on with a line for each test item
 * or total that the grade has. The figures come from the stat-row functions, whose order has to
 * agree with the headings written here.
 */
import { sumOf } from '../../../kit/numbers.ts'
import type { ItemKey, Scheme } from '../items.ts'
import type { FitnessRecord } from '../record.ts'
import type { Cell } from './cell.ts'
import { itemStatRow, totalStatRow, withShare } from './stat-rows.ts'

/**
 * A line without `to` has no last grade. Its `item` or `scheme` decides which kind of row is
 * worked out.
 */
type StatLine = { label: string; from: number; to?: number } & ({ item: ItemKey } | { scheme: Scheme })

/** The lines of a grade's block, each with the grades that have it. */
const STAT_ITEM_SEQ: readonly StatLine[] = [
  { label: '肺活量', item: 'vital_capacity_ml', from: 1 },
  { label: '50米跑', item: 'run_50m_s', from: 1 },
  { label: '坐位体前屈', item: 'sit_and_reach_cm', from: 1 },
  { label: '跳绳', item: 'rope_skip_1min', from: 1 },
  { label: '总评', scheme: 'single', from: 1, to: 2 },
  { label: '仰卧起坐', item: 'situps_1min', from: 3 },
  { label: '50米×8', item: 'shuttle_run_50x8_ms', from: 5 },
  { label: '总评（国家权重）', scheme: 'national', from: 3 },
  { label: '足球运球绕杆射门', item: 'football_dribble_20m_s', from: 3 },
  { label: '总评（市区权重）', scheme: 'city', from: 3 },
]

const GRADE_NAMES = ['小一', '小二', '小三', '小四', '小五', '小六']
const ZONES = ['低体重', '正常', '超重', '肥胖']
/**
 * Fourteen headings, in the order of the members of `StatRow`. A change to one without the other
 * puts figures under the wrong heading.
 */
const FIGURES = `优秀人数 优秀率 良好人数 良好率 及格人数 及格率 不及人数 不及率
  优良人数 优良率 合格人数 合格率 测试人数 平均分`.split(/\s+/)

/** The district report's sheet of statistics: a block for each primary grade that has students. */
export function buildStatsSheet(
  byGrade: Readonly<Partial<Record<number, readonly FitnessRecord[]>>>,
): Cell[][] {
  // The position gives the grade, so `小一` reads key 1. Keys outside 1 to 6 are passed over.
  const blocks = GRADE_NAMES.flatMap((name, i) => {
    const records = byGrade[i + 1]
    return records?.length ? gradeBlock(name, i + 1, records) : []
  })
  return [['年级', '体质健康指标数据统计'], ...blocks]
}

function gradeBlock(name: string, grade: number, records: readonly FitnessRecord[]): Cell[][] {
  const inZones = ZONES.map((zone) => records.filter((record) => record.items?.bmi?.grade === zone).length)
  // The zone shares are taken of the students who have one of the four zones, not of the whole
  // grade.
  const weighed = sumOf(inZones)
  // A missing `to` takes the grade itself and so never excludes. Grade 2 keeps the `single` total,
  // which ends at 2; grade 3 drops it and gains the `national` and `city` ones.
  const lines = STAT_ITEM_SEQ.filter(({ from, to = grade }) => from <= grade && grade <= to)
  const figuresOf = (line: StatLine) =>
    'item' in line ? itemStatRow(records, line.item) : totalStatRow(records, line.scheme)
  return [
    [name, '体重指数', ...ZONES.flatMap((zone) => [zone, '%'])],
    [null, null, ...inZones.flatMap((count) => withShare(count, weighed))],
    [null, '项目', ...FIGURES],
    ...lines.map((line) => [null, line.label, ...figuresOf(line)]),
    [null, null, null, '', null, '', null, '', null, ''],
  ]
}
