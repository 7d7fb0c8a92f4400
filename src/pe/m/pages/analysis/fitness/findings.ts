/*
 * Turns an analysis of one fitness batch into what the page shows and saves: key numbers,
 * sections, and the groups of records behind the numbers. Rates are counted out of the records
 * with a judged total, while pending, exempt and anomalous records are counted apart. Groups point
 * into the list of people by position, so both must keep one order: scored, exempt, then
 * anomalous. A section with nothing to say returns undefined and is dropped before display.
 */
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import type { FilledFitnessAnalysis, Rates } from '../../../../analysis/rules/fitness/analysis.ts'
import { PE_FITNESS_EVIDENCE } from '../../../../analysis/statistics/fitness-evidence.ts'
import { EXPECTED } from '../../../../fitness/items.ts'
import { PE_DETAILED_DATA } from '../../../../report/detailed/pe-detailed-data.ts'
import {
  type Cell,
  entries,
  type Findings,
  fold,
  type Group,
  type KeyNumber,
  type Person,
  pending,
  percent,
  positions,
  rateText,
  type Section,
  shares,
  shown,
  table,
  text,
} from '../findings.ts'
import { pendingReason, rawText, recordsOf, recordsTable } from './people.ts'

type Analysis = FilledFitnessAnalysis

const { FA } = ENGINES

export function fitnessFindings(
  title: string,
  analysis: Analysis,
  bound: boolean,
  people: Person[],
): Findings {
  return {
    title,
    keyNumbers: keyNumbers(analysis),
    sections: [
      totals(analysis, bound),
      strengths(analysis),
      items(analysis),
      classes(analysis),
      stages(analysis),
    ].filter((section) => section !== undefined),
    groups: groups(analysis),
    people,
    detailed(meta) {
      // The report gets the same rates as the screen, joined with the two counts that are kept
      // outside them. The rate `yRate` is passed under the name `ylRate` too.
      const { rates, denoms } = analysis
      const { exempt, abnormal } = denoms
      const summary = {
        ...rates,
        ylRate: rates.yRate,
        exempt,
        abnormal,
        classes: analysis.classes,
        items: analysis.items,
      }
      // Goes through `recordsOf`, so that exempt and anomalous records have the same form as the
      // scored ones. The copies leave the analysis unchanged.
      const records = recordsOf(analysis).map((record) => ({ ...record, match: { name: record.name } }))
      return PE_DETAILED_DATA.fitness(
        { records, summary, FA, FitCore: { EXPECTED }, allowFallback: true },
        meta,
      )
    },
  }
}

/**
 * The counts don't overlap: `pass` holds only those who got 及, not everyone who passed. With 4 优,
 * 6 良, 7 及 and 3 不及 among 20, this gives 10 (50%) and `passed` gives 17 (85%).
 */
const excellent = ({ ex, good }: Rates) => ex + good
const passed = ({ ex, good, pass }: Rates) => ex + good + pass

function keyNumbers({ rates, denoms }: Analysis): KeyNumber[] {
  // If nobody has a judged total, the value is a dash and not 0%.
  const rate = (label: string, count: number, group: string): KeyNumber => ({
    label,
    value: percent(count, rates.n),
    basis: `${count}/${rates.n}`,
    group,
  })
  // These counts are set against all expected records, unlike the rates above. Only open totals
  // are toned as a warning, as exempt and anomalous records are shown without one.
  const count = (label: string, value: number, group: string): KeyNumber => ({
    label,
    value: String(value),
    basis: `共 ${denoms.expected} 条`,
    group,
    tone: value > 0 && group === 'pending' ? 'warn' : undefined,
  })
  return [
    rate('优良率', excellent(rates), 'excellent'),
    rate('及格率', passed(rates), 'pass'),
    { ...rate('不及格率', rates.fail, 'fail'), tone: rates.fail > 0 ? 'bad' : undefined },
    { label: '平均分', value: shown(rates.avgScore), basis: `${rates.scoreN} 人平均`, group: 'valid' },
    count('有效总评', denoms.tested, 'valid'),
    count('总评待判', denoms.pendingTotal, 'pending'),
    count('免测', denoms.exempt, 'exempt'),
    count('异常', denoms.abnormal, 'abnormal'),
  ]
}

function groups(analysis: Analysis): Group[] {
  // The same order as `recordsOf`, on which the people are built, but with the original objects.
  // `recordsOf` copies the exempt and anomalous rows, and a copy would not be found in the sets
  // below.
  const records = [...analysis._scored, ...analysis._exemptRows, ...analysis._abnormalRows]
  const sample = PE_FITNESS_EVIDENCE.groups(analysis._scored, FA)
  const group = (key: string, label: string, note: string, members: readonly object[]): Group => {
    // Membership goes by object and not by id, so two rows of one student stay apart. With 3
    // scored, 1 exempt and 1 anomalous record, the exempt group has position 3 and the anomalous
    // one position 4.
    const among = new Set(members)
    return { key, label, note, rows: positions(records, (record) => among.has(record)) }
  }
  const passing = new Set(sample.pass)
  // Taken from the valid records only, so a pending total never ends up among the failed.
  const failing = sample.valid.filter((record) => !passing.has(record))
  return [
    group('valid', '有效总评', '总评已判出等级，是各率的分母。', sample.valid),
    group('excellent', '优良', '总评为优或良。', sample.excellent),
    group('pass', '及格及以上', '总评为优、良或及。', sample.pass),
    group('fail', '不及格', '总评为不及。', failing),
    group('pending', '总评待判', '还缺项目或有成绩待核对，不进分母，也不算不及格。', sample.pending),
    group('exempt', '免测', '不判分，不进分母。', analysis._exemptRows),
    group('abnormal', '异常', '记录被标为异常，核对前不判分，不进分母。', analysis._abnormalRows),
  ]
}

function totals(analysis: Analysis, bound: boolean): Section {
  const { rates, _scored } = analysis
  // Scored here means neither exempt nor anomalous; such a record may still lack a grade.
  const waiting = _scored.filter((record) => !FA.totalOf(record).grade)
  const chart = shares('总评等级', [
    ['优秀', rates.ex, 'good'],
    ['良好', rates.good],
    ['及格', rates.pass, 'warn'],
    ['不及格', rates.fail, 'bad'],
  ])
  // The warning about a small sample needs at least one total. With none, both the note and the
  // chart are left out.
  return {
    title: '总评',
    note: rates.n > 0 && !rates.sampleOk ? `只有 ${rates.n} 人有总评，人数太少，比率仅供参考。` : undefined,
    blocks: [
      ...(rates.n > 0 ? [chart] : []),
      ...(waiting.length > 0
        ? [
            entries([
              {
                title: `${waiting.length} 人总评待判，不算不及格`,
                text: pendingReason(waiting),
                tone: 'warn',
              },
            ]),
          ]
        : []),
      fold(
        '逐人总评与计算依据',
        () => text(`各率的分母是 ${rates.n} 条有效总评；待判、免测和异常的记录不在其中。`),
        () => text(`${bound ? '按任务下发时的规则' : '按本机内置的国家标准'}判分：${analysis.ruleVersion}`),
        () => recordsTable(recordsOf(analysis)),
      ),
    ],
  }
}

function strengths({ strong, weak }: Analysis): Section {
  const title = '强项与短板'
  // The empty `weak` list stands for the whole ranking, so `strong` isn't looked at either.
  if (weak.length === 0) return { title, blocks: [text('一个项目至少有 5 人判出分，才排强弱。')] }
  // With few items one can be in both lists, and the note keeps that from looking like an error.
  return {
    title,
    note: strong.some(({ key }) => weak.some((item) => item.key === key))
      ? '测的项目还少，同一项目可能同时出现在两边。'
      : undefined,
    blocks: [
      entries(
        weak.map(({ name, avgScore, n, gapText }) => ({
          title: `短板 · ${name} ${avgScore} 分`,
          text: `${gapText}（${n} 人）`,
          tone: 'warn',
        })),
      ),
      entries(
        strong.map(({ name, avgScore, n }) => ({
          title: `强项 · ${name} ${avgScore} 分`,
          text: `${n} 人的平均得分`,
          tone: 'good',
        })),
      ),
    ],
  }
}

function items(analysis: Analysis): Section | undefined {
  if (analysis.items.length === 0) return undefined
  // Null means that the count itself is unknown, and it must not turn into 0. So 0 gives a plain
  // 0, 5 gives a marked 5, and null gives 待核对.
  const open = (count: number | null): Cell => (count === 0 ? '0' : pending(String(count ?? '待核对')))
  return {
    title: '各项目',
    note: '横条是单项及格率，分母是该项已判分的人数。表格可左右滑动。',
    blocks: [
      { kind: 'rates', rates: analysis.items.map(({ name, ok, n }) => ({ label: name, num: ok, den: n })) },
      table(
        ['项目', '均分', '平均成绩', '缺测', '待判', '优良率'],
        analysis.items.map((item) => [
          item.name,
          shown(item.avgScore),
          rawText(item.key, item.rawAvg),
          open(item.missing),
          open(item.pending),
          rateText(item.yl, item.n),
        ]),
      ),
    ],
  }
}

const RATE_COLUMNS = ['人数', '均分', '优良率', '及格率', '不及格率', '待判']

/**
 * The cells must follow `RATE_COLUMNS`, after the label that each table names itself. The head
 * count is `n`, but the rates divide by `rates.n`: a class of 30 with 28 judged and 21 passed
 * shows 30 beside 75%（21/28）.
 */
const rateCells = ({ label, n, rates }: Analysis['segments'][number]): Cell[] => [
  label,
  String(n),
  shown(rates.avgScore),
  rateText(excellent(rates), rates.n),
  rateText(passed(rates), rates.n),
  rateText(rates.fail, rates.n),
  rates.pending > 0 ? pending(String(rates.pending)) : '0',
]

/**
 * These words are both the keys of the BMI counts and the column titles, so changing one for
 * display would break the lookup.
 */
const BMI_WORDS = ['正常', '低体重', '超重', '肥胖'] as const

function classes(analysis: Analysis): Section | undefined {
  if (analysis.classes.length === 0) return undefined
  // A class with only invalid BMI values stays in the table, with dashes for its shares, so that
  // the values to check remain visible. A class without any is left out.
  const bmiRows = analysis.classes
    .filter(({ bmi }) => bmi.n + bmi.invalid > 0)
    .map(({ label, bmi }) => [
      label,
      ...BMI_WORDS.map((word) => rateText(bmi[word], bmi.n)),
      String(bmi.invalid),
    ])
  return {
    title: '各班与 BMI',
    note: '人数不含免测和异常的记录。',
    blocks: [
      table(['班级', ...RATE_COLUMNS], analysis.classes.map(rateCells)),
      bmiRows.length > 0
        ? table(['BMI', ...BMI_WORDS, '待核对'], bmiRows)
        : text('没有身高和体重，暂无 BMI。'),
    ],
  }
}

function stages({ mixedSegment, segments }: Analysis): Section | undefined {
  // With one stage only, this table would add nothing to the totals.
  if (!mixedSegment) return undefined
  return {
    title: '各学段',
    note: '各学段的评分表不同，请分开看。',
    blocks: [table(['学段', ...RATE_COLUMNS], segments.map(rateCells))],
  }
}
