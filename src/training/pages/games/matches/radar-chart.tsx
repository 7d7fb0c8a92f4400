interface RadarChartProps {
  /** An axis without its own `max` is measured against the largest value. */
  axes: readonly { label: string; value: number; max?: number }[]
  /** The width, in pixels. */
  size?: number
  color?: string
  emptyText?: string
}

const WIDTH = 260
const HEIGHT = 240
const RADIUS = 84
const RINGS = [1, 0.66, 0.33]
const LABEL_SCALE = 1.24

export function RadarChart({
  axes,
  size = 230,
  color = 'var(--track)',
  emptyText = '暂无数据',
}: RadarChartProps) {
  if (axes.length < 3) return <p class="m-muted">{emptyText}</p>
  const largest = Math.max(1, ...axes.map(({ value }) => value))
  const pointOf = (axis: number, scale: number, decimals = 1) => {
    const angle = -Math.PI / 2 + (2 * Math.PI * axis) / axes.length
    const x = WIDTH / 2 + RADIUS * Math.cos(angle) * scale
    const y = HEIGHT / 2 + RADIUS * Math.sin(angle) * scale
    return [Number(x.toFixed(decimals)), Number(y.toFixed(decimals))] as const
  }
  const values = axes.map(({ value, max }, at) =>
    pointOf(at, Math.min(1, Math.max(0, value / (max || largest)))),
  )

  return (
    <svg
      class="matches-radar"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      width={size}
      height={Math.round((size * HEIGHT) / WIDTH)}
      style={{ color }}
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
        const [x, y] = pointOf(at, LABEL_SCALE, 0)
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
