/*
 * Turns a judged result, the counts of a class and its near misses into Preact markup.
 * LiveGradePanel spreads one data object over three sections, which also work alone with their own
 * props. Each section copes with absent data itself: the latest result and the near misses draw
 * nothing, the class board draws a line that asks for entries. Grades, gaps and counts arrive
 * finished; here they are only worded, by way of the text helpers and the unit passed along. No
 * state is kept between drawings.
 */
import { clamp } from '../../../../kit/numbers.ts'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { GradeBoard, GradeCount, GradeEntry } from './board.ts'
import { type GradeTone, type LiveGradeJudgement, readNumber } from './judge.ts'
import { gapText, rateText, rawText, shortNumber } from './text.ts'

export interface ResultProps {
  judge: LiveGradeJudgement | null | undefined
  name?: string | undefined
  unit?: string | undefined
  maxScore?: unknown
}

export interface BoardProps {
  board: GradeBoard | null | undefined
  title?: string | undefined
  unit?: string | undefined
  /** Boys and girls are scored on different tables, so a mean result would say nothing. */
  mixedGender?: boolean | undefined
}

export interface NearProps {
  near: readonly GradeEntry[] | null | undefined
  unit?: string | undefined
}

/** What a page knows about the results of the class at this moment. */
export interface LiveGradeData extends Omit<BoardProps, 'board'> {
  latest?: { name?: string | undefined; judge?: LiveGradeJudgement | null | undefined } | null | undefined
  board?: GradeBoard | null | undefined
  near?: readonly GradeEntry[] | null | undefined
  maxScore?: unknown
}

/** The grade just reached, the class in figures, and who is close to the next grade. */
export const LiveGradePanel = ({
  latest,
  board,
  near,
  unit,
  maxScore,
  title,
  mixedGender,
}: LiveGradeData) => (
  <div class="m-block">
    <LatestResult judge={latest?.judge} name={latest?.name} unit={unit} maxScore={maxScore} />
    <ClassBoard board={board} title={title} unit={unit} mixedGender={mixedGender} />
    <NearMisses near={near} unit={unit} />
  </div>
)

export function LatestResult({ judge, name, unit, maxScore }: ResultProps) {
  if (!judge) return null
  const most = readNumber(maxScore)
  // Fill of the bar in percent: 8 of 10 gives 80. Without a maximum, or with 0, which must not
  // become a divisor, the score itself is taken as the percentage. The floor of 2 keeps a sliver
  // visible at score 0, and a score above the maximum stops at 100.
  const share = clamp(most ? (judge.score / most) * 100 : judge.score, 2, 100)
  const result = rawText(judge.raw, unit)
  const tip = tipOf(judge, unit)
  return (
    <section class="m-card" data-tone={judge.tone}>
      <div class="m-row">
        <h2 class="m-grow">{name}</h2>
        {judge.label && <Badge tone={badgeTone(judge.tone)}>{judge.label}</Badge>}
      </div>
      <p>
        <span class="m-num">{shortNumber(judge.score, 2)}</span> 分{most !== undefined && ` / ${most}`}
        {result && ` · ${result}`}
      </p>
      <progress class="m-progress" aria-label="得分" max="100" value={shortNumber(share, 1)} />
      {tip && (
        <p>
          <b>{tip}</b>
        </p>
      )}
    </section>
  )
}

export function ClassBoard({ board, title = '本班', unit, mixedGender }: BoardProps) {
  // A board with nobody tested is treated like no board, so rates and averages are drawn only once
  // a result stands behind them.
  if (!board?.tested) {
    return <p class="m-card">{title}：还没有成绩，录入后这里会实时统计</p>
  }
  // The bar leaves out grades that nobody has, while the legend keeps them with their 0. Each
  // segment hands its count to the styles as `--n`. Labels serve as keys, so they have to differ
  // within a board.
  return (
    <section class="m-card">
      <div class="m-row">
        <h2 class="m-grow">{title}</h2>
        <span class="m-muted">
          已测 {board.tested}
          {board.total ? ` / ${board.total}` : ''} 人
        </span>
      </div>
      <dl class="m-counts">
        {keyFigures(board, unit, mixedGender).map(([label, figure]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{figure}</dd>
          </div>
        ))}
      </dl>
      <div class="m-bar" aria-hidden="true">
        {board.counts
          .filter(({ count }) => count)
          .map((part) => (
            <i
              key={part.label}
              class={toneClass(part.tone)}
              style={`--n:${part.count}`}
              title={hintOf(part)}
            />
          ))}
      </div>
      <p class="m-legend">
        {board.counts.map(({ label, tone, count }) => (
          <span key={label} class={toneClass(tone)}>
            {label} {count}
          </span>
        ))}
      </p>
    </section>
  )
}

export function NearMisses({ near, unit }: NearProps) {
  if (!near?.length) return null
  return (
    <section class="m-card">
      <h2>差一点就升档</h2>
      <p class="m-muted">适合重点鼓励、补测时盯一下</p>
      {near.map(({ key, name, raw, judge }) => (
        <p key={key} class="m-row">
          <span class="m-grow">
            {name} <small>{rawText(raw, unit)}</small>
          </span>
          {judge?.next && (
            <span>
              {gapText(judge.next.gap, unit, judge.lowerBetter)} →{' '}
              <Badge tone={badgeTone(judge.next.tone)}>{judge.next.label}</Badge>
            </span>
          )}
        </p>
      ))}
    </section>
  )
}

/**
 * For unit `s` where lower is better, gaps of 0.15 to 良好 and 0.9 to full marks read "再快 0.15 秒
 * 就是「良好」；再快 0.9 秒 满分". With neither target the text is empty, and LatestResult then draws no
 * paragraph.
 */
function tipOf({ full, next, toFull, lowerBetter }: LiveGradeJudgement, unit: string | undefined): string {
  if (full) return '已经满分'
  // Equal gaps mean one improvement reaches both the next grade and full marks, so only the grade
  // is named.
  const far = toFull && toFull.gap !== next?.gap ? `${gapText(toFull.gap, unit, lowerBetter)} 满分` : ''
  return [next && `${gapText(next.gap, unit, lowerBetter)} 就是「${next.label}」`, far]
    .filter(Boolean)
    .join('；')
}

function keyFigures(
  board: GradeBoard,
  unit: string | undefined,
  mixedGender: boolean | undefined,
): [label: string, figure: string][] {
  const mean = shortNumber(board.avgScore ?? 0, 1)
  // Tested against undefined, because a good rate of 0 is still a figure to show.
  if (board.goodRate !== undefined) {
    return [
      ['优良率', rateText(board.goodRate)],
      ['及格率', rateText(board.passRate)],
      ['平均分', mean],
    ]
  }
  // The average result needs a unit to be read in; failing that, the best score fills the third
  // place.
  const results = !mixedGender && unit && board.avgRaw !== undefined
  return [
    ['满分率', rateText(board.fullRate)],
    ['平均分', `${mean} 分`],
    results ? ['平均成绩', rawText(board.avgRaw, unit)] : ['最高分', shortNumber(board.best ?? 0, 2)],
  ]
}

const hintOf = ({ label, count }: GradeCount) => `${label} ${count} 人`

/** Blue is the tone that a piece has by itself. */
const badgeTone = (tone: GradeTone) => (tone === 'info' ? undefined : tone)
const toneClass = (tone: GradeTone) => (tone === 'info' ? 'm-tone' : `m-tone ${tone}`)
