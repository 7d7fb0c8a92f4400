import { sportPositions } from '../../catalogue/sport-positions.ts'
import { SPORT_LABELS } from '../../catalogue/sports.ts'

/** A sport that this version does not know goes by its key. */
export const sportLabel = (sport: string): string => SPORT_LABELS[sport] ?? sport

export const sportIcon = (sport: string) => (sportPositions[sport] ?? sportPositions.track).icon
