import { publish } from '../../../kit/publish.ts'
import { entrance } from './entrance.ts'
import { final } from './final.ts'
import { fitness } from './fitness.ts'

/** Arranges finished analyses as reports that list every record. It scores nothing. */
export const PE_DETAILED_DATA = publish('PE_DETAILED_DATA', { fitness, entrance, final })
