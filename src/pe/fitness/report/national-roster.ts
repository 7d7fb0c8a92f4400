/*
 * Builds a class list in the national layout, with header, rows, tips, column widths and file
 * name. Records are first narrowed to named students of the wanted classes; what remains settles
 * the stage unless the caller gives one, the stage settles the header, and the header settles the
 * item cells of each row. Identities come from one lookup function chosen at the start, and they
 * also take part in the sorting.
 */
import { listOf } from '../../../kit/plain-data.ts'
import { nationalSegOfGrade } from '../items.ts'
import type { FitnessDetailRecord } from '../record.ts'
import { IDENTITY_COLUMNS, nationalHeader, resultCells } from '../sheets/national-columns.ts'
import { type NationalTemplate, STAGE_NAMES, TIMES_TIP } from './national-template.ts'
import { type Identity, identitiesIn, identityInRecord } from './roster-identity.ts'

export interface RosterOptions {
  /** The stage whose columns to write, whatever the students' grades are. */
  seg?: string
  withScores?: boolean
  /** Only these classes, by their exact text. */
  classes?: readonly string[]
  /** The workbench's students, for number, birthday and address. */
  students?: readonly unknown[]
  /** Takes those from the records themselves instead. */
  identityFromRecords?: boolean
}

export interface NationalRoster extends NationalTemplate {
  rows: (number | string)[][]
  colWidths: number[]
  n: number
}

/**
 * Pairs a record with its identity, so that the sort and the written cells use the same lookup
 * result.
 */
interface Line {
  record: FitnessDetailRecord
  identity: Identity
}

/**
 * Widths go by position: the first nine belong to the cells of `identityCells`, and columns past
 * the fourteenth fall back to `STAGE_COLUMN_WIDTH`.
 */
const WIDTHS = [9, 9, 16, 20, 9, 10, 7, 12, 24, 8, 8, 10, 10, 12]
const STAGE_COLUMN_WIDTH = 12
/**
 * Indexed by grade minus one, so grade 7 gives 17, grade 10 gives 31 and grade 14 gives 43.
 */
const GRADE_CODES = [11, 12, 13, 14, 15, 16, 17, 18, 19, 31, 32, 33, 41, 43]

/** A batch's class lists in the national layout: blank to fill in on the field, or with the raw results. */
export function buildNationalRoster(
  batchMeta: { school_year?: string } | null | undefined,
  records: readonly FitnessDetailRecord[],
  options: RosterOptions = {},
): NationalRoster {
  const { withScores, classes, identityFromRecords } = options
  const identityOf = identityFromRecords ? identityInRecord : identitiesIn(listOf(options.students))
  // An empty list of classes filters nothing, the same as no list.
  const listed = records.filter(
    (record) => record?.match?.name && (!classes?.length || classes.includes(String(record.class_text))),
  )
  // The stage is taken after the filter, so picking one class from a mixed batch can give the
  // layout of a single stage.
  const seg = options.seg || stageOfAll(listed)
  const segName = STAGE_NAMES.get(seg) ?? seg
  const header = nationalHeader(seg)

  // A blank form still gets one empty text per item column, which keeps its rows as long as the
  // header.
  const itemCells = (record: FitnessDetailRecord) => {
    if (!withScores) return header.slice(IDENTITY_COLUMNS.length).map(() => '')
    return resultCells(record, header, seg === 'mix' ? stageOf(record) : null)
  }
  const rows = inRosterOrder(listed.map((record) => ({ record, identity: identityOf(record) }))).map(
    (line) => [...identityCells(line), ...itemCells(line.record)],
  )
  const title = batchMeta?.school_year ? `${segName}·${batchMeta.school_year}` : segName
  return {
    seg,
    segName,
    header,
    rows,
    tips: tipsFor(title, seg, identityFromRecords).map((tip) => [tip]),
    colWidths: header.map((_, i) => WIDTHS[i] ?? STAGE_COLUMN_WIDTH),
    fileName: `体质健康登记表_国家版式_${segName}${withScores ? '_带成绩核对' : '_空白登记'}.xlsx`,
    n: rows.length,
  }
}

const stageOf = (record: FitnessDetailRecord) => nationalSegOfGrade(record.grade ?? 0)

/**
 * Grades outside 1 to 14 have no stage and are dropped by `flatMap`. Grades 5 and 6 give `primary`
 * and 6 and 7 give `mix`, as does a list in which no grade is known.
 */
function stageOfAll(records: readonly FitnessDetailRecord[]): string {
  const [first, second] = new Set(records.flatMap((record) => stageOf(record) ?? []))
  return first && !second ? first : 'mix'
}

/**
 * These cells must keep the order and number of `IDENTITY_COLUMNS`, because the item cells are
 * appended straight after them.
 */
function identityCells({ record, identity }: Line): (number | string)[] {
  return [
    GRADE_CODES[Number(record.grade) - 1] ?? '',
    record.class_no ?? '',
    record.class_text ?? '',
    identity.number,
    identity.ethnic,
    record.match?.name ?? '',
    identity.sex,
    identity.birthday,
    identity.address,
  ]
}

/**
 * Sorts the given array in place, which is harmless here since the caller has just made it. Each
 * comparison counts only when all before it are equal.
 */
function inRosterOrder(lines: Line[]): Line[] {
  const { compare } = new Intl.Collator('zh')
  // Whatever is not a number counts as 0, so records without a grade or class number come first.
  const byNumber = (a: unknown, b: unknown) => (Number(a) || 0) - (Number(b) || 0)
  // Two numbers made of digits compare by value, which puts 9 before 10. If they are equal by
  // value, such as 07 and 7, or if either has other characters, the text decides.
  const byId = (a: string, b: string) =>
    (/^\d+$/.test(a) && /^\d+$/.test(b) && byNumber(a, b)) || compare(a, b)
  return lines.sort(
    ({ record: a, identity: idA }, { record: b, identity: idB }) =>
      byNumber(a.grade, b.grade) ||
      byNumber(a.class_no, b.class_no) ||
      compare(a.class_text ?? '', b.class_text ?? '') ||
      byId(idA.number, idB.number) ||
      compare(a.match?.name ?? '', b.match?.name ?? ''),
  )
}

function tipsFor(title: string, seg: string, identityFromRecords = false): string[] {
  const tips = [
    `《体质健康登记表（国家版式·带名单）》填写说明（${title}）——名单已按 班级→学号→姓名 预填`,
    '',
    '1. 空白登记版：项目列全部留空，现场测试时手填；带成绩核对版：已预填本机原始成绩，用于打印核对或誊抄上报',
    identityFromRecords
      ? '2. 基本信息来自已逐人确认的本机人员资料草稿；原名单和原成绩不改，字段来源可回到合并资料中核对'
      : '2. 基本信息从本机批次与学生档案预填；学籍号/出生日期/家庭住址留空＝档案缺该字段，可从学籍系统整列粘贴补齐',
    '3. 「性别」1=男、2=女；「民族代码」未确认请留空待核对（1~56 数字代码；留空会在导出/上报自检被逐人点名，绝不默认按汉族 1 填写）；「出生日期」用 YYYY-MM-DD 文本（Excel 可直接识别，支持整列粘贴）',
    `4. ${TIMES_TIP}`,
    '5. 「年级编号」对照：小一~小六=11~16 · 初一~初三=17~19 · 高中常见 31~33 · 大一~大四=41~44（本机按大一大二/大三大四两档判分，默认 41/43）',
    '6. 免测/缺测留空该格（按「待补测」处理，绝不算不及格）；填完拖回本机导入自动判分——与「标准填写模板」分析能力完全一致',
  ]
  if (seg === 'mix') {
    tips.push(
      '7. 本批次跨学段：小学项目列与初高中项目列全部列出，每行只填本学段的项目列（另一学段列留空），导入按列名各自认领',
    )
  }
  return tips
}
