/*
 * Draws a radar chart as an SVG, with one axis for each figure, spread evenly around a centre and
 * starting at the top. Each value becomes a share of its axis from 0 to 1, and `pointOf` turns an
 * axis and a share into coordinates for the web, the dots and the labels alike.
 */
import { clamp } from '../../../../kit/numbers.ts'

interface RadarChartProps {
  /** An axis without its own `max` is measured against the largest value. */
  axes: readonly { label: string; value: number; max?: number }[]
  /** The width, in pixels at the usual size of text. */
  size?: number
  /**
   * Set as the CSS `color` of the drawing, for its styles to pick up through `currentColor`.
   */
  color?: string
  emptyText?: string
}

const WIDTH = 260
const HEIGHT = 240
const RADIUS = 84
/**
 * Shares of `RADIUS`, the outermost ring marking a full value.
 */
const RINGS = [1, 0.66, 0.33]
const LABEL_SCALE = 1.24
/** The figure under the topmost label must clear the dot of a full value. */
const TOP_LABEL_SCALE = 1.34

export function RadarChart({
  axes,
  size = 230,
  color = 'var(--track)',
  emptyText = '暂无数据',
}: RadarChartProps) {
  // Two points or fewer enclose no area.
  if (axes.length < 3) return <p class="m-muted">{emptyText}</p>
  // The floor of 1 keeps the division below from being by zero when all values are 0.
  const largest = Math.max(1, ...axes.map(({ value }) => value))
  // The angle starts at a quarter turn back, which is straight up because y grows downwards. With
  // four axes, axis 0 at scale 1 lies at (130, 36) and axis 1 at (214, 120).
  const pointOf = (axis: number, scale: number, decimals = 1) => {
    const angle = -Math.PI / 2 + (2 * Math.PI * axis) / axes.length
    const x = WIDTH / 2 + RADIUS * Math.cos(angle) * scale
    const y = HEIGHT / 2 + RADIUS * Math.sin(angle) * scale
    return [Number(x.toFixed(decimals)), Number(y.toFixed(decimals))] as const
  }
  // With `||`, a `max` of 0 also falls back to the largest value. Values of 4 and 8 without a
  // `max` reach 0.5 and 1, and one above its `max` stops at the rim.
  const values = axes.map(({ value, max }, at) => pointOf(at, clamp(value / (max || largest), 0, 1)))

  return (
    <svg
      class="matches-radar"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      style={{ color, inlineSize: `${size / 16}rem` }}
      role="img"
      aria-label={axes.map(({ label, value }) => `${label} ${value}`).join('，')}
    >
      <g class="web">
        {RINGS.map((scale) => (
          <polygon key={scale} points={axes.map((_, at) => pointOf(at, scale)).join(' ')} />
        ))}
        <path d={axes.map((_, at) => `M${pointOf(at, 0)}L${pointOf(at, 1)}`).join('')} />
      </g>
      <polygon class="values" points={values.join(' ')} />
      {values.map(([x, y], at) => (
        <circle key={at} cx={x} cy={y} r={3.5} />
      ))}
      {axes.map(({ label, value }, at) => {
        // At 1.34 the topmost label has y = 7 and its figure 26, above the full dot whose edge is
        // at 32.5. At 1.24 the figure would sit at 35, on the dot.
        const [x, y] = pointOf(at, at === 0 ? TOP_LABEL_SCALE : LABEL_SCALE, 0)
        return (
          <text key={at} x={x} y={y + 4}>
            {label}
            <tspan x={x} y={y + 19}>
              {value}
            </tspan>
          </text>
        )
      })}
    </svg>
  )
}
