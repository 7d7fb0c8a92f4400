import { SPORTS, type SportKey, tableOf } from './sports.ts'

const ICONS = {
  track: 'speed',
  basketball: 'sports_basketball',
  volleyball: 'sports',
  football: 'sports_soccer',
  table_tennis: 'sports',
  tennis: 'sports',
  three_jump: 'sports_gymnastics',
} as const satisfies Record<SportKey, string>

const FIELD = { value: 'field', label: '场上' } as const
const KEEPER = { value: 'gk', label: '门将' } as const

/** Each sport's sign, and the places that a member of its teams can have. */
export const sportPositions = tableOf(SPORTS, (sport) => ({
  icon: ICONS[sport],
  foreground: 'var(--track)',
  background: 'var(--lane-2)',
  positions: sport === 'football' ? [FIELD, KEEPER] : [FIELD],
}))
