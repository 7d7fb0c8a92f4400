import type { ComponentChildren } from 'preact'
import { useId } from 'preact/hooks'
import { ring } from './geometry.ts'
import './charts.css'

export interface EnergyRingProps {
  percent: number
  /** In pixels at the usual size of text: it grows with the figures in it. */
  size?: number
  /** In hundredths of the size. */
  stroke?: number
  from?: string
  to?: string
  track?: string
  /** Stands in the middle, and says in figures what the ring shows. */
  children?: ComponentChildren
}

export function EnergyRing({
  percent,
  size = 140,
  stroke = 11,
  from = 'var(--track)',
  to = 'var(--track-deep)',
  track = 'var(--lane-2)',
  children,
}: EnergyRingProps) {
  const gradient = `er${useId()}`
  const { radius, dash, offset } = ring(percent, stroke)
  const border = `${Math.max(2, stroke - 7)}px solid ${track}`
  return (
    <div class="chart-ring" style={{ inlineSize: `${size / 16}rem`, border }}>
      <svg viewBox="0 0 100 100" fill="none" stroke-width={stroke} aria-hidden="true">
        <linearGradient id={gradient} x2="1" y2="1">
          <stop style={{ stopColor: from }} />
          <stop offset="1" style={{ stopColor: to }} />
        </linearGradient>
        <circle cx="50" cy="50" r={radius} style={{ stroke: track }} />
        <circle
          cx="50"
          cy="50"
          r={radius}
          stroke={`url(#${gradient})`}
          stroke-linecap="round"
          stroke-dasharray={dash}
          stroke-dashoffset={offset}
          transform="rotate(-90 50 50)"
        />
      </svg>
      <div>{children}</div>
    </div>
  )
}
