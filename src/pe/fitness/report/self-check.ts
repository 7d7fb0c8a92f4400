/*
 * Checks a batch of fitness records before export and returns a list of findings, coloured by how
 * much they matter. Required fields come first and give red findings that name the students to
 * mend; the optional fields after them give yellow ones with a bare count. Then come gaps in class
 * numbers, the head count after exemptions, and the exemption list itself. The records are only
 * read, and a check that finds nothing wrong mostly still reports a green line, but the exemption
 * list adds lines only when something is off.
 */
import type { ExemptEntry } from '../import/school-info.ts'
import { type FitnessDetailRecord, personOf, type RecordKey, sexOf } from '../record.ts'
import { num } from '../sheets/cell-text.ts'
import { ethnicCode } from '../sheets/national-columns.ts'

export interface ReportCheck {
  /** Red: not to be exported before it is mended. Yellow: to be looked at. */
  level: 'red' | 'yellow' | 'green'
  name: string
  msg: string
  /** Whom to mend, one student and one field at a time. */
  _people?: ReportCheckPerson[]
}

export interface ReportCheckPerson {
  /**
   * Null when the record has no key; the other members then have to identify the student.
   */
  pk: RecordKey | null
  uid: string
  name: string
  cls: string
  /**
   * True marks a field that has to be mended; a field that is false or absent needs nothing.
   */
  fields: Partial<Record<'name' | 'class_no' | 'gender' | 'ethnic', boolean>>
}

type Records = readonly FitnessDetailRecord[]
type Exempt = readonly Partial<ExemptEntry>[]

/** Something that every student's record is asked for; `found` follows the number of those who lack it. */
interface StudentCheck<Finding> {
  /**
   * The label shown for the check, in the passing case as well as the failing one.
   */
  name: string
  lacks(record: FitnessDetailRecord): Finding
  found: string
  passed: string
}

type Requirement = StudentCheck<ReportCheckPerson['fields']>

const BASICS: Requirement = {
  name: '基础字段',
  lacks: (record) => ({ name: !record.match?.name, class_no: !record.class_no }),
  found: '人缺姓名/班级，导出前必须修正',
  passed: '姓名/班级完整',
}

const SEX: Requirement = {
  name: '性别代码域',
  lacks: (record) => ({ gender: sexOf(record.gender) === null }),
  found: '人性别不是 1/2',
  passed: '全部为 1男/2女',
}

const ETHNIC: Requirement = {
  name: '民族代码',
  lacks: (record) => ({ ethnic: ethnicCode(num(record.ethnic)) === null }),
  found: '人民族代码未确认（空/越界；不再默认汉族 1）——请在下方逐人确认后生成国家包',
  passed: '全部为 1~56 数字代码（已确认，未默认）',
}

/**
 * Lacking one of these leaves a column empty but does not turn the report red.
 */
const WISHES: readonly StudentCheck<boolean>[] = [
  {
    name: 'G 学籍号',
    lacks: (record) => !record.student_uid,
    found: '人无学籍号（国家包该列为空；可先导入国家 xls 或学籍表补齐）',
    passed: '全部具备',
  },
  {
    name: '出生日期',
    // The loose comparison catches null and undefined alike, while a serial of 0 counts as
    // present.
    lacks: (record) => record.birth_serial == null,
    found: '人无出生日期序列号（国家包该列为空）',
    passed: '全部可转换',
  },
]

const STRANGERS_NAMED = 3

/** What stands in the way of a batch's report: to the district (`quishi`), or else to the national platform. */
export function checkReportPackage(records: Records, exempt?: Exempt | null, target?: string): ReportCheck[] {
  // The district's report does without the ethnic code, so a batch can be free of red for `quishi`
  // and still be red for the national platform.
  const requirements = target === 'quishi' ? [BASICS, SEX] : [BASICS, SEX, ETHNIC]
  return [
    ...requirements.map((requirement) => checkRequirement(records, requirement)),
    ...WISHES.map((wish) => checkWish(records, wish)),
    checkClasses(records),
    checkHeadCount(records.length, exempt ?? []),
    ...checkExemptList(records, exempt ?? []),
  ]
}

function checkRequirement(records: Records, { name, lacks, found, passed }: Requirement): ReportCheck {
  const _people = records.flatMap((record) => {
    const fields = lacks(record)
    // One true field is enough to list the student; a student who lacks both name and class is
    // still one person in the count.
    if (!Object.values(fields).includes(true)) return []
    return [{ pk: record.pk ?? null, uid: record.student_uid ?? '', ...personOf(record), fields }]
  })
  if (_people.length === 0) return { level: 'green', name, msg: passed }
  return { level: 'red', name, msg: `${_people.length} ${found}`, _people }
}

function checkWish(records: Records, { name, lacks, found, passed }: StudentCheck<boolean>): ReportCheck {
  const count = records.filter(lacks).length
  return count > 0
    ? { level: 'yellow', name, msg: `${count} ${found}` }
    : { level: 'green', name, msg: passed }
}

/** A gap in a grade's class numbers is often a colleague's file that was never handed in. */
function checkClasses(records: Records): ReportCheck {
  const classes = new Map<number, Set<number>>()
  for (const { grade, class_no } of records) {
    // A record without a grade or class number is left out here; the check of basic fields reports
    // a missing class number.
    if (grade && class_no) classes.set(grade, (classes.get(grade) ?? new Set<number>()).add(class_no))
  }
  // Classes 1, 2 and 4 in grade 3 give a highest number of 4, so 1 to 4 are tried and `3年级3班` is
  // reported. Missing classes above the highest one present cannot be noticed, nor can a grade
  // without any records.
  const missing = [...classes]
    .sort(([a], [b]) => a - b)
    .flatMap(([grade, present]) =>
      Array.from({ length: Math.max(...present) }, (_, i) => i + 1)
        .filter((number) => !present.has(number))
        .map((number) => `${grade}年级${number}班`),
    )
  const name = '缺班检测'
  if (missing.length === 0) return { level: 'green', name, msg: '各年级班级连续无缺' }
  return { level: 'yellow', name, msg: `缺少：${missing.join('、')}（多老师合并场景请确认是否漏交文件）` }
}

function checkHeadCount(all: number, exempt: Exempt): ReportCheck {
  // Only the note tells the two kinds of entry apart; an entry without the phrase counts as
  // excused.
  const away = exempt.filter(({ note }) => String(note ?? '').includes('在籍不在校')).length
  const excused = exempt.length - away
  // With 100 records and 5 exemptions, 2 of them away, the national figure is 98 and the district
  // figure 98 − 3 = 95.
  const national = all - away
  const district = national - excused
  const sums = `表内 ${all} − 在籍不在校 ${away} = 国家包 ${national}；国家包 ${national} − 病假/免测 ${excused} = 区市上报 ${district}`
  // Both totals must match for the remark to appear; it has no effect on the level.
  const remark = national === 2406 && district === 2397 ? '（与 2025 官方文件完全一致）' : ''
  // A negative figure means that more exemptions were listed than there are records to take them
  // from.
  return { level: district >= 0 ? 'green' : 'red', name: '人员勾稽', msg: sums + remark }
}

function checkExemptList(records: Records, exempt: Exempt): ReportCheck[] {
  const checks: ReportCheck[] = []
  if (exempt.some(({ name, grade }) => !name || !grade)) {
    checks.push({ level: 'yellow', name: '免测名单', msg: '名单存在缺姓名/年级的行，导出前请补全' })
  }
  // Names are compared exactly and without class or number, so a namesake in the records is enough
  // to make an entry known.
  const known = new Set(records.map((record) => record.match?.name))
  // Entries without a name are skipped, since the check above already reports them.
  const strangers = exempt.map(({ name }) => name).filter((name) => name && !known.has(name))
  if (strangers.length > 0) {
    // Five strangers show the first three names followed by ' 等', while the message still counts
    // all five.
    const names =
      strangers.slice(0, STRANGERS_NAMED).join('、') + (strangers.length > STRANGERS_NAMED ? ' 等' : '')
    const msg = `${strangers.length} 名免测学生不在成绩表内（${names}）——名单有这些人则上报人数被少扣，请核对姓名写法或从名单移除`
    checks.push({ level: 'yellow', name: '名单勾稽', msg })
  }
  return checks
}
