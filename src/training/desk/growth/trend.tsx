/*
 * Draws one athlete's results in an event as a line with dots, with the largest and smallest score
 * beside it and captions for the labelled points below. trendLineOf supplies the coordinates; the
 * texts here add the unit and whether high or low values are better.
 */
import { findSubEvent } from '../../catalogue/sub-events.ts'
import { scoreWithUnit, shortRecordDate } from '../formats.ts'
import { EmptyState } from '../widgets/states.tsx'
import type { GrowthRow } from './rows.ts'
import { PLOT, trendLineOf } from './trend-line.ts'

export function GrowthTrend({ row: { name, event, count, points } }: { row: GrowthRow }) {
  // trendLineOf takes the minimum and maximum of the scores, which for an empty list would be
  // infinite, so it must not be called without points.
  if (points.length === 0) return <EmptyState title="还没有趋势点" text="这个项目暂无可绘制的成绩。" />
  // Dots are spaced by position, not by the days between them, and the viewBox must match the size
  // that PLOT assumes. Scores 10, 12, 11 land at x 36, 380, 724 and y 222, 28, 125.
  const { dots, min, max, labelled } = trendLineOf(points)
  const captionOf = ({ date, score }: GrowthRow['points'][number]) =>
    `${shortRecordDate(date)} · ${scoreWithUnit(score, event)}`
  return (
    <figure class="desk-trend">
      <figcaption>
        <b>{directionOf(event)}</b>
        <span>{count} 次记录</span>
      </figcaption>
      <p class="desk-trend-scale">
        <span>{scoreWithUnit(max, event)}</span>
        <span>{scoreWithUnit(min, event)}</span>
      </p>
      <svg viewBox="0 0 760 250" preserveAspectRatio="none" role="img" aria-label={`${name}的成绩趋势`}>
        <path d={`M${PLOT.left} ${PLOT.top}H${PLOT.right}M${PLOT.left} ${PLOT.bottom}H${PLOT.right}`} />
        <polyline points={dots.map(({ x, y }) => `${x},${y}`).join(' ')} />
        {dots.map((dot, at) => (
          <circle key={dot.x} cx={dot.x} cy={dot.y} r={at === dots.length - 1 ? 6 : 4}>
            <title>{captionOf(dot)}</title>
          </circle>
        ))}
      </svg>
      <p class="desk-trend-dates">
        {labelled.map((point, at) => (
          <span key={at}>{captionOf(point)}</span>
        ))}
      </p>
    </figure>
  )
}

/**
 * The line isn't turned over for events where less is better, so a falling line can mean progress;
 * this text tells the reader which it is.
 */
function directionOf(event: string): string {
  const item = findSubEvent(event)
  if (!item) return '项目方向待确认'
  return item.higherBetter ? '数值越大越好' : '数值越小越好'
}
