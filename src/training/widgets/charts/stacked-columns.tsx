/*
 * Draws one button per entry of `data`, with a column stacked from its values, and a legend of the
 * segments below. `stacks` turns the values into heights and shares, and the index ties them back
 * to labels and colours. The component keeps no selection itself: a press reports the index
 * through `onSelect`, and the caller passes it back as `selected`.
 */
import '../../../kit/ui/status/grade.css'
import { stacks } from './geometry.ts'
import './charts.css'

export interface StackedColumnsProps {
  /** One value for each segment. */
  data: readonly { label: string; values: readonly number[] }[]
  /**
   * In the order of each entry's `values`: position alone joins a value to its name and colour.
   */
  segments: readonly { name: string; color: string }[]
  emptyText?: string
  /**
   * Undefined means that nothing is chosen, which also drops the `chosen` class from the whole
   * chart; 0 is the first column.
   */
  selected?: number | undefined
  onSelect?: ((index: number) => void) | undefined
}

export function StackedColumns({
  data,
  segments,
  emptyText = '暂无数据',
  selected,
  onSelect,
}: StackedColumnsProps) {
  if (data.length === 0) return <p class="chart-empty">{emptyText}</p>
  // The button's name for screen readers: the label, then every segment with its value, a missing
  // one read as 0.
  const inWords = (index: number) =>
    [data[index]?.label, ...segments.map(({ name }, at) => `${name} ${data[index]?.values[at] ?? 0}`)].join(
      '，',
    )
  return (
    <div class="m-block">
      <div class={selected === undefined ? 'chart-columns stacked' : 'chart-columns stacked chosen'}>
        {stacks(data.map(({ values }) => values)).map(({ total, height, parts, labelled }, index) => (
          <button
            key={index}
            type="button"
            aria-label={inWords(index)}
            aria-pressed={index === selected}
            onClick={() => onSelect?.(index)}
          >
            <span class="chart-room">
              <span
                class={total > 0 ? 'chart-column' : 'chart-column empty'}
                style={{ blockSize: `${height}%`, animationDelay: `${index * 45}ms` }}
              >
                {parts.map(({ segment, share }) => (
                  <i key={segment} style={{ blockSize: `${share}%`, background: segments[segment]?.color }} />
                ))}
              </span>
            </span>
            <small>{labelled && data[index]?.label}</small>
          </button>
        ))}
      </div>
      <p class="m-legend">
        {segments.map(({ name, color }) => (
          <span key={name} style={{ '--tone': color }}>
            {name}
          </span>
        ))}
      </p>
    </div>
  )
}
