/*
 * Draws rates as labelled progress bars, and charts as SVG in one of two layouts. The chart picks
 * columns or rows by the number of bars and the length of their labels, then hands the same props
 * to either. Both layouts give screen readers the same sentence and cut each bar to a share
 * between 0 and 1, but columns are measured against `max` and rows against `whole`.
 */
import { clamp } from '../../../../../kit/numbers.ts'
import { Progress } from '../../../../../kit/ui/status/progress.tsx'
import { type Bar, percent, type Rate, type Scale } from '../findings.ts'

/**
 * With nothing to count out of, `max` becomes 1 so that the bar keeps a usable range; the small
 * text still says 0/0.
 */
export const RateBars = ({ rates }: { rates: readonly Rate[] }) => (
  <ul class="m-lanes an-rates">
    {rates.map(({ label, num, den }, at) => (
      <li key={at}>
        <span>{label}</span>
        <Progress label={label} value={num} max={den || 1} />
        <span>
          <b class="m-num">{percent(num, den)}</b>
          <small>
            {num}/{den}
          </small>
        </span>
      </li>
    ))}
  </ul>
)

interface ChartProps extends Scale {
  label: string
  bars: readonly Bar[]
}

/**
 * Both limits must hold: five bars with labels of three characters stand upright, but a sixth bar
 * or a single label of four turns the whole chart into rows.
 */
const MOST_COLUMNS = 5
const LONGEST_COLUMN_LABEL = 3

/** Upright where the names fit under the bars. Measured in `em` and percent, so its words follow the system's type size. */
export function BarChart(props: ChartProps) {
  const { bars } = props
  const upright =
    bars.length <= MOST_COLUMNS && bars.every(({ label }) => label.length <= LONGEST_COLUMN_LABEL)
  return <div class="an-chart">{upright ? <Columns {...props} /> : <Rows {...props} />}</div>
}

const inWords = ({ label, bars }: ChartProps) =>
  `${label}：${bars.map((bar) => `${bar.label} ${bar.text}`).join('，')}`

/**
 * A value above its scale, such as 12 of 10, fills the bar instead of running past it.
 */
const shareOf = ({ value }: Bar, of: number) => clamp(value / of, 0, 1)

function Columns(props: ChartProps) {
  // Heights in em, with y counted from the top. A full bar rises from 8 to 1.75 and its figure
  // sits at 1.35, which leaves room for the text above it.
  const [ground, tallest] = [8, 6.25]
  // Each bar gets an equal slot and fills its middle 60%. With four bars a slot is 25% wide, so
  // the first bar runs from 5% to 20% and its text is centred at 12.5%.
  const width = 100 / props.bars.length
  return (
    <svg role="img" aria-label={inWords(props)} width="100%" height={`${ground + 1.75}em`}>
      {props.bars.map((bar, at) => {
        const height = shareOf(bar, props.max) * tallest
        const middle = `${(at + 0.5) * width}%`
        return (
          <g key={at} class={`m-tone ${bar.tone ?? ''}`} text-anchor="middle">
            <text x={middle} y={`${ground - height - 0.4}em`} class="an-figure">
              {bar.text}
            </text>
            <rect
              x={`${(at + 0.2) * width}%`}
              y={`${ground - height}em`}
              width={`${0.6 * width}%`}
              height={`${height}em`}
              rx="4"
            />
            <text x={middle} y={`${ground + 1.4}em`}>
              {bar.label}
            </text>
          </g>
        )
      })}
      <line x1="0" x2="100%" y1={`${ground}em`} y2={`${ground}em`} />
    </svg>
  )
}

function Rows(props: ChartProps) {
  // One row takes 2.75em: label and figure at 1, the track from 1.5 to 2.2. Three rows make
  // 7.75em, as the gap after the last is trimmed by 0.5.
  const step = 2.75
  return (
    <svg role="img" aria-label={inWords(props)} width="100%" height={`${props.bars.length * step - 0.5}em`}>
      {props.bars.map((bar, at) => (
        <g key={at} class={`m-tone ${bar.tone ?? ''}`}>
          <text y={`${at * step + 1}em`}>{bar.label}</text>
          <text x="100%" y={`${at * step + 1}em`} text-anchor="end" class="an-figure">
            {bar.text}
          </text>
          <rect class="an-track" y={`${at * step + 1.5}em`} width="100%" height="0.7em" rx="5" />
          <rect
            y={`${at * step + 1.5}em`}
            width={`${shareOf(bar, props.whole) * 100}%`}
            height="0.7em"
            rx="5"
          />
        </g>
      ))}
    </svg>
  )
}
