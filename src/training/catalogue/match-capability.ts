import { entryOf } from '../../kit/plain-data.ts'
import type { SportKey } from './sports.ts'

/** What the matches of a sport offer beside their roster and final score. */
export interface MatchCapability {
  sport: string
  /** Technical statistics for each player. */
  teamStats: boolean
  playTime: boolean
  shotchart: boolean
  tactics: boolean
}

const ROSTER_ONLY = { teamStats: false, playTime: false, shotchart: false, tactics: false }
const BOX_SCORE = { ...ROSTER_ONLY, teamStats: true, playTime: true }

const MATCH_CAPABILITIES: Record<SportKey, Omit<MatchCapability, 'sport'>> = {
  track: ROSTER_ONLY,
  basketball: { ...BOX_SCORE, shotchart: true, tactics: true },
  volleyball: BOX_SCORE,
  football: { ...BOX_SCORE, tactics: true },
  table_tennis: BOX_SCORE,
  tennis: BOX_SCORE,
  three_jump: ROSTER_ONLY,
}

/** An unknown sport offers nothing. */
export const matchCapability = (sport: string): MatchCapability => ({
  sport,
  ...(entryOf(MATCH_CAPABILITIES, sport) ?? ROSTER_ONLY),
})
