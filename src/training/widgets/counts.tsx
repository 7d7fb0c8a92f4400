export interface Count {
  label: string
  value: string | number
  tone?: 'ok' | 'warn' | 'bad' | undefined
  /** Stands behind the figure, in small type. */
  unit?: string
}

/** A few figures side by side, each over its word. */
export const Counts = ({ counts }: { counts: readonly Count[] }) => (
  <dl class="m-counts">
    {counts.map(({ label, value, tone, unit }) => (
      <div key={label} class={tone}>
        <dt>{label}</dt>
        <dd>
          {value}
          {unit && <small>{unit}</small>}
        </dd>
      </div>
    ))}
  </dl>
)
