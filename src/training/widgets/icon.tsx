import { type IconName, iconNames } from '../../kit/ui/icon-names.ts'

/** Names that the catalogue and the cloud use, and that our font knows by another. */
const RENAMED = {
  edit_square: 'edit',
  monitoring: 'query_stats',
  progress_activity: 'sync',
  speed_fill: 'speed',
  sprint: 'directions_run',
} as const satisfies Record<string, IconName>

export interface IconProps {
  /** An unknown name draws the icon for statistics. */
  name: IconName | keyof typeof RENAMED | (string & {})
  /** In pixels. */
  size?: number | undefined
  /** A token of the look, or `currentColor`. */
  color?: string | undefined
  /** In degrees. */
  rotate?: number | undefined
}

const glyphs = new Map<string, IconName>([
  ...iconNames.map((name) => [name, name] as const),
  ...Object.entries(RENAMED),
])

export const Icon = ({ name, size = 24, color = 'var(--track)', rotate = 0 }: IconProps) => (
  <i
    class="m-icon"
    aria-hidden="true"
    style={{
      display: 'block',
      fontSize: `${size}px`,
      color,
      transform: rotate ? `rotate(${rotate}deg)` : 'none',
    }}
  >
    {glyphs.get(name) ?? RENAMED.monitoring}
  </i>
)
