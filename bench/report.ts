/*
 * Lays measured figures out as a plain text table. A figure becomes a row of text cells, every
 * column is padded to its widest cell, and the heading row goes through the same steps as the
 * rest.
 */
import { exceeds, type Figure, type Limit, ratio } from './measure.ts'

const HEAD = ['measured', 'figure', 'value', 'reference', 'ratio', 'limit', '']

/** The figures as lines of text, with those over their limit marked. */
export function table(figures: readonly Figure[]): string {
  const rows = [HEAD, ...figures.map(cells)]
  const widths = HEAD.map((_, column) => Math.max(...rows.map((row) => width(row[column] ?? ''))))
  return rows
    .map((row) =>
      row
        .map((cell, column) => {
          // Padding is counted in terminal places, not characters, so rows with Chinese text still
          // line up.
          const gap = ' '.repeat((widths[column] ?? 0) - width(cell))
          return column < 2 ? cell + gap : gap + cell
        })
        .join('  ')
        .trimEnd(),
    )
    .join('\n')
}

function cells(figure: Figure): string[] {
  const { of, what, value, unit, reference, limit } = figure
  const times = ratio(figure)
  return [
    of,
    what,
    `${short(value)} ${unit}`,
    reference === undefined ? '' : `${short(reference)} ${unit}`,
    times === undefined ? '' : `${times.toFixed(2)} x`,
    limit ? limitText(limit, unit) : '',
    exceeds(figure) ? 'OVER' : '',
  ]
}

function limitText({ value, times }: Limit, unit: string): string {
  // A part that is not set becomes an empty array, which `flat` removes, so a lone `times` of 2
  // gives `2 x` without a comma.
  return [value === undefined ? [] : `${value} ${unit}`, times === undefined ? [] : `${times} x`]
    .flat()
    .join(', ')
}

function short(value: number): string {
  // Small values keep two significant digits: 0.01234 becomes `0.012`, while 12.6 becomes `13`.
  return value < 10 ? value.toPrecision(2) : value.toFixed(0)
}

/** Chinese characters take two places in a terminal. */
function width(text: string): number {
  return [...text].reduce((sum, character) => sum + (character > '\u2e7f' ? 2 : 1), 0)
}
