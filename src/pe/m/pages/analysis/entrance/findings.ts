/*
 * Lays out an entrance analysis as the findings of the page: key numbers, sections, and groups of
 * tests. `entranceFindings` takes the tests once from `testsOf` and uses that one array for the
 * tables and for the positions in each group. The `people` passed in must therefore be in the same
 * order, which holds when they are built from the same analysis. Without a scored batch just the
 * raw results are laid out; with one, helpers add their sections, or none where they have nothing
 * to show.
 */
import { groupBy } from '../../../../../kit/group-by.ts'
import { isSet } from '../../../../../kit/plain-data.ts'
import type { EntranceAnalysis } from '../../../../analysis/rules/entrance/analysis.ts'
import { totalBands } from '../../../../entrance/analysis/bands.ts'
import type { MaybeStandard } from '../../../../entrance/batch/batch-analysis.ts'
import { PE_DETAILED_DATA } from '../../../../report/detailed/pe-detailed-data.ts'
import {
  type Block,
  entries,
  type Findings,
  fold,
  type Group,
  type KeyNumber,
  nameOf,
  type Person,
  percent,
  positions,
  type Section,
  shown,
  table,
} from '../findings.ts'
import { resultsOf, resultText, type Test, testOf, testsOf, totalCell } from './people.ts'

export function entranceFindings(
  title: string,
  analysis: EntranceAnalysis,
  standard: MaybeStandard,
  people: Person[],
): Findings {
  const tests = testsOf(analysis)
  const all: Group = {
    key: 'all',
    label: '全部测次',
    note: '一名学生测一次算一条。',
    rows: positions(tests, () => true),
  }
  const count: KeyNumber = {
    label: '测试人次',
    value: String(tests.length),
    basis: '每人每次一条',
    group: 'all',
  }
  const { _ana: batch } = analysis
  // Nothing is scored in this branch, so its numbers name no group but `all`, the one group it
  // builds.
  if (!batch) {
    return {
      title,
      people,
      keyNumbers: [count, { label: '有效总分', value: '—', basis: '未判分' }],
      sections: [
        { title: '原始成绩', note: '没有判分，下面是登记的原值。', blocks: [testsTable(tests, standard)] },
      ],
      groups: [all],
    }
  }
  return {
    title,
    people,
    keyNumbers: [count, ...keyNumbers(analysis)],
    sections: [
      ...goal(analysis),
      ...gaps(analysis, standard),
      ...projects(analysis),
      classes(analysis, tests, standard),
    ],
    groups: [all, ...groups(analysis, tests)],
    // The bands are worked out when this is called, not when the findings are built.
    detailed(meta) {
      // Totals are banded apart for each full score, since a band depends on the maximum. Full
      // scores of 40, 40 and 30 give two entries, the first with two totals and the second with
      // one.
      const byFullScore = [...groupBy(batch.students, ({ max_score }) => max_score)]
      const bands = byFullScore.map(([max, members]) => ({
        max,
        bands: totalBands(
          members.map(({ total }) => total),
          max,
        ),
      }))
      return PE_DETAILED_DATA.entrance(
        { batch, standard: standard ?? null, items: analysis.items ?? [], bands },
        meta,
      )
    },
  }
}

/**
 * Each `group` named here has to be a key that `groups` builds, so change the two together.
 */
function keyNumbers({ summary, goal, maxScore }: EntranceAnalysis): KeyNumber[] {
  if (!summary) return []
  const { count, valid, pending, average } = summary
  const numbers: KeyNumber[] = [
    { label: '有效总分', value: String(valid), basis: `${valid}/${count}`, group: 'valid' },
    {
      label: '总分待补',
      value: String(pending),
      basis: `${pending}/${count}`,
      group: 'pending',
      tone: pending ? 'warn' : undefined,
    },
  ]
  // With no valid total there is nothing to average or hold against a goal, so the list ends with
  // the two counts.
  if (valid === 0) return numbers
  numbers.push({
    label: '平均总分',
    value: shown(average),
    basis: `${valid} 人次 · 满分 ${shown(maxScore)}`,
    group: 'valid',
  })
  if (!goal) return numbers
  // `missing` counts the valid totals below the target: 20 valid with 5 missing gives 15/20
  // reached.
  const reached = goal.validN - goal.missing
  return [
    ...numbers,
    {
      label: '达到目标',
      value: percent(reached, goal.validN),
      basis: `${reached}/${goal.validN}`,
      group: 'reached',
    },
    {
      label: '未达目标',
      value: String(goal.missing),
      basis: `${goal.missing}/${goal.validN}`,
      group: 'below',
    },
  ]
}

/**
 * The first two groups split the tests completely, as one condition is the opposite of the other.
 * The goal groups leave out tests without a total.
 */
function groups({ goal }: EntranceAnalysis, tests: Test[]): Group[] {
  const group = (
    key: string,
    label: string,
    note: string,
    meets: (total: number | null | undefined) => boolean,
  ) => ({
    key,
    label,
    note,
    rows: positions(tests, ({ total }) => meets(total)),
  })
  // Undefined without a goal and also when no total is valid, which drops both goal groups. A
  // target of 0 is kept, because the test below is against undefined.
  const line = goal?.validN ? goal.targetScore : undefined
  // `isSet` stands before each comparison because `null < 40` is true in JavaScript; without it a
  // missing total would count as below the target.
  return [
    group('valid', '有效总分', '已有总分，是均分的分母。', isSet),
    group('pending', '总分待补', '项目不全或标准待核对，不算 0 分。', (total) => !isSet(total)),
    ...(line === undefined
      ? []
      : [
          group('reached', '达到目标', `总分不低于 ${line} 分。`, (total) => isSet(total) && total >= line),
          group('below', '未达目标', `总分低于 ${line} 分。`, (total) => isSet(total) && total < line),
        ]),
  ]
}

function goal({ goal: aim }: EntranceAnalysis): Section[] {
  if (!aim) return []
  const { targetScore, validN, missing, text } = aim
  const rates = [{ label: `达到 ${targetScore} 分`, num: validN - missing, den: validN }]
  // A rate needs a denominator above zero; with none, a sentence takes its place.
  if (validN > 0) return [{ title: '目标', note: text, blocks: [{ kind: 'rates', rates }] }]
  return [
    {
      title: '目标',
      blocks: [{ kind: 'text', text: `示例目标线是 ${targetScore} 分；还没有总分，暂时不能对照。` }],
    },
  ]
}

function gaps(analysis: EntranceAnalysis, standard: MaybeStandard): Section[] {
  const list = (analysis.gaps ?? []).map(({ project_id, name, n, avgRaw, gapText }) => {
    const project = standard?.projects.find((known) => known.project_id === project_id)
    // Without the project there is no unit to add, so the average appears as the bare number.
    const average = project ? resultText(project, avgRaw) : avgRaw
    return { title: `${name}：${gapText}`, text: `${n} 人次的平均成绩是 ${average}` }
  })
  const note = '按平均成绩算到下一档的距离。各项单位不同，不互相比较。'
  // An empty list yields no section, so the caller can spread the result without leaving a heading
  // over nothing.
  return list.length > 0 ? [{ title: '提分差距', note, blocks: [entries(list)] }] : []
}

function projects({ items }: EntranceAnalysis): Section[] {
  if (!items?.length) return []
  // Items without a score rate get no bar but keep their row in the table: rates of 80, null and
  // 55 give bars 55 and 80 above three rows. The sort works on the new array, so `items` keeps its
  // order for the table.
  const bars = items
    .flatMap(({ name, scoreRate, n }) =>
      scoreRate === null ? [] : { label: name, value: scoreRate, text: `${scoreRate}%（${n} 人次）` },
    )
    .sort((a, b) => a.value - b.value)
  // The cells must stay in the order of the headings below.
  const rows = items.map((item) =>
    [item.name, item.n, item.avgScore, item.max, item.maleAvg, item.femaleAvg, item.lowN].map(shown),
  )
  return [
    {
      title: '各项目',
      note: '横条是得分率，最低的排在前面。',
      blocks: [
        { kind: 'chart', label: '各项得分率', bars, max: 100, whole: 100 },
        table(['项目', '人次', '均分', '满分', '男生均分', '女生均分', '低分人次'], rows),
      ],
    },
  ]
}

/**
 * Still returns its section when there are no classes, because the individual results are shown
 * under it.
 */
function classes(analysis: EntranceAnalysis, tests: Test[], standard: MaybeStandard): Section {
  const rows = (analysis.classes ?? []).map((row) =>
    [row.label, row.count, row.valid, row.pending, row.average, row.max, row.min].map(shown),
  )
  return {
    title: '各班',
    note: `评分标准：${analysis.title || analysis.standardId}`,
    blocks: [
      table(['班级', '人次', '有总分', '待补', '均分', '最高', '最低'], rows),
      fold('逐人原始成绩', () => testsTable(tests, standard)),
    ],
  }
}

function testsTable(tests: Test[], standard: MaybeStandard): Block {
  // Joining no results gives an empty string, which becomes a dash. The cells follow the headings
  // below.
  const rowOf = (test: Test) => [
    nameOf(test),
    resultsOf(test, standard)
      .map(({ name, result }) => `${name} ${result}`)
      .join('；') || '—',
    totalCell(test),
    shown(testOf(test)),
    shown(test.className),
  ]
  return table(['姓名', '原始成绩', '总分', '测次', '班级'], tests.map(rowOf))
}
