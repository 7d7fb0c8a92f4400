import './grade.css'

export interface BadgeProps {
  tone?: 'good' | 'warn' | 'bad' | 'neutral' | undefined
  children: string | number
}

/** A short word or number on a filled ground: a grade, a count. */
export const Badge = ({ tone, children }: BadgeProps) => (
  <span class={tone ? `m-tag m-tone ${tone}` : 'm-tag m-tone'}>{children}</span>
)
