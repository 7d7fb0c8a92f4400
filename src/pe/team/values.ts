import { textOf } from '../../kit/plain-data.ts'
import { published } from '../../kit/publish.ts'
import { eventOf, type TeamEvent } from './events.ts'

const MINUTES = /^(\d+)['′:分：](\d+(?:\.\d+)?)["″秒]?$/
const TENTHS = /^(\d+)['′](\d+)["″](\d+)$/
const SECONDS = /^\d+(?:\.\d+)?$/
const WITH_UNIT = /^(\d+(?:\.\d+)?|\.\d+)\s*(cm|厘米|m|米)$/i

/** Halves go up, also where the binary fraction lies a hair below: 1.005 m are 101 cm. */
export const roundHalfUp = (value: number): number => Math.round(Number(value.toPrecision(15)))

/** Whole milliseconds, or null. On a page with the fitness core, that one reads the text. */
export function parseTimeToMs(value: unknown): number | null {
  const fitness = published<{ parseTimeToMs?(value: unknown): number | null }>('FitCore')
  if (typeof fitness?.parseTimeToMs === 'function') return fitness.parseTimeToMs(value)

  const text = textOf(value).trim()
  if (SECONDS.test(text)) return roundHalfUp(Number(text) * 1000)
  const [, minutes, seconds, tenths = 0] = MINUTES.exec(text) ?? TENTHS.exec(text) ?? []
  if (minutes === undefined) return null
  return roundHalfUp((Number(minutes) * 60 + Number(seconds) + Number(tenths) / 10) * 1000)
}

/** The value to store for what a teacher typed; null when it is not acceptable. */
export function normalizeInput(eventKey: unknown, value: unknown, inputUnit?: string | null): number | null {
  const event = eventOf(eventKey)
  if (!event) return null
  if (event.kind === 'len') return lengthOf(event, textOf(value).trim(), inputUnit || undefined)
  const ms = parseTimeToMs(value)
  return ms !== null && Number.isFinite(ms) && ms > 0 ? ms : null
}

function lengthOf(event: TeamEvent, text: string, inputUnit: string | undefined): number | null {
  const [, digits = text, written] = WITH_UNIT.exec(text) ?? []
  const unit = written ? unitOf(written) : inputUnit
  if (unit !== undefined && unit !== 'm' && unit !== event.unit) return null
  const number = Number(digits)
  if (!Number.isFinite(number) || number <= 0) return null
  if (event.inUnit !== 'm') return number
  // Older forms wrote no unit, and nobody jumps ten metres.
  const inMetres = unit ? unit === 'm' : number < 10
  return inMetres ? roundHalfUp(number * 100) : number
}

const unitOf = (written: string) => (/^(m|米)$/i.test(written) ? 'm' : 'cm')

/** A stored value as it is shown. */
export function fmtVal(eventKey: unknown, raw: number | null | undefined): string {
  const event = eventOf(eventKey)
  if (!event || raw == null) return '—'
  if (event.kind === 'time') return timeText(raw)
  return event.unit === 'cm' ? `${(raw / 100).toFixed(2)} m` : `${raw} ${event.unit}`
}

function timeText(ms: number): string {
  if (ms < 60_000) return `${Math.round(ms / 10) / 100}″`
  // Rounded before it is split, or a minute could show 60 seconds.
  const tenths = Math.round(ms / 100)
  const seconds = (tenths % 600) / 10
  return `${Math.floor(tenths / 600)}'${seconds < 10 ? '0' : ''}${seconds}"`
}
