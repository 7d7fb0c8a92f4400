import './grade.css'

/** How much of something is done, as a bar; `label` says of what. */
export const Progress = ({ label, value, max }: { label: string; value: number; max: number }) => (
  <progress class="m-progress m-grow" aria-label={label} value={value} max={max} />
)
