import { fieldsOf, listOf, textOf } from '../../../kit/plain-data.ts'
import { escapeText } from '../../../kit/text/escape-text.ts'

export const TONE_COLOURS = { good: '#287249', warn: '#a96513', bad: '#b64136', neutral: '#819084' }

type Tone = keyof typeof TONE_COLOURS

/** An item of a card or a chart, its texts ready for markup. */
export interface Figure {
  label: string
  value: string
  note: string
  display: string | undefined
  /** The value as a number; 0 where it is none. */
  amount: number
  tone: Tone
}

/** Any value of a snapshot as markup that only shows it. */
export const shown = (value: unknown): string => escapeText(textOf(value))

export function readFigures(items: unknown): Figure[] {
  return Array.from(listOf(items), (item) => {
    const { label, value, note, display, tone } = fieldsOf(item ?? { value: 0 })
    const amount = Number(textOf(value))
    return {
      label: shown(label),
      value: shown(value),
      note: shown(note),
      display: display == null ? undefined : shown(display),
      amount: Number.isFinite(amount) ? amount : 0,
      tone: isTone(tone) ? tone : 'neutral',
    }
  })
}

export function cards(figures: readonly Figure[]): string {
  const card = ({ label, value, note, tone }: Figure) =>
    `<div class="card ${tone}"><span>${label}</span><strong>${value}</strong>${note && `<small>${note}</small>`}</div>`
  return `<div class="cards">${figures.map(card).join('')}</div>`
}

const isTone = (tone: unknown): tone is Tone => typeof tone === 'string' && Object.hasOwn(TONE_COLOURS, tone)
