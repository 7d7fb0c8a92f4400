/*
 * Draws one chart section as markup: bars, a ring, a trend line or an embedded drawing. `chartOf`
 * picks the form and reads the items with `readFigures`, which escapes the texts and turns amounts
 * that are no finite number into 0. The drawing functions therefore insert labels and displays as
 * they are and must not be handed raw text.
 */
import { type Fields, textOf } from '../../../kit/plain-data.ts'
import { escapeText } from '../../../kit/text/escape-text.ts'
import { type Figure, readFigures, shown, TONE_COLOURS } from './figures.ts'

/**
 * The circumference, about 326.73, of the circle that `ring` draws; 52 has to match its `r`, or
 * the segments would not add up to one full turn.
 */
const RING_LENGTH = 2 * Math.PI * 52
const RING_GAP = 1.5

export function chartOf({ kind, type, svg, items, title }: Fields): string {
  // `type` is asked before `kind`, so a section of kind `svg` with type `line` is drawn as a
  // trend.
  if (type === 'donut' || type === 'pie') return ring(readFigures(items))
  if (type === 'line') return trend(readFigures(items))
  if (kind === 'svg' || svg) return drawing(textOf(svg), shown(title))
  return bars(readFigures(items))
}

function bars(figures: readonly Figure[]): string {
  // Starting from 1 avoids dividing by zero when all amounts are 0. It also means that a lone 0.5
  // fills half the track, not all of it.
  const scale = figures.reduce((largest, { amount }) => Math.max(largest, Math.abs(amount)), 1)
  const rows = figures.map(({ label, amount, display, tone }) => {
    // Length shows size without sign: beside 80, an amount of -40 fills 50%. The 2% minimum keeps
    // a zero visible.
    const length = Math.max(2, (Math.abs(amount) / scale) * 100).toFixed(2)
    const bar = `<i class="${tone}" style="width:${length}%"></i>`
    return `<span>${label}</span><span class="track">${bar}</span><b>${display ?? amount}</b>`
  })
  return `<div class="bars">${rows.join('')}</div>`
}

function ring(figures: readonly Figure[]): string {
  const total = figures.reduce((sum, { amount }) => sum + amount, 0)
  if (total === 0) return '<p class="muted">暂无数据</p>'
  let before = 0
  const segments = figures.map(({ label, value, display, amount, tone }) => {
    const share = (amount / total) * RING_LENGTH
    // A negative offset moves the start of the dash forward past the earlier segments. For amounts
    // 3 and 1, the second segment starts at 245.04, with a dash of 80.18 and a gap of 246.54.
    const offset = -before
    before += share
    if (share <= 0) return ''
    const dashes = [Math.max(share - RING_GAP, 0), Math.max(RING_LENGTH - share + RING_GAP, 0.5)]
    return `<circle cx="75" cy="75" r="52" stroke="${TONE_COLOURS[tone]}" stroke-dasharray="${dashes.map((dash) => dash.toFixed(2)).join(' ')}" stroke-dashoffset="${offset.toFixed(2)}"><title>${label}：${display ?? value}</title></circle>`
  })
  // Neither a finger nor paper can hover.
  const legend = figures.map(
    ({ label, value, display, tone }) => `<li class="${tone}">${label} <b>${display ?? value}</b></li>`,
  )
  return `<div class="ring"><svg viewBox="0 0 150 150" role="img" aria-label="占比图"><g fill="none" stroke-width="26" transform="rotate(-90 75 75)">${segments.join('')}</g></svg><ul>${legend.join('')}</ul></div>`
}

function trend(figures: readonly Figure[]): string {
  // This also keeps `figures.length - 1` below from being 0.
  if (figures.length < 2) return '<p class="muted">至少需要两个数据点才能绘制趋势线。</p>'
  const amounts = figures.map(({ amount }) => amount)
  const lowest = Math.min(...amounts)
  // Equal amounts have a span of 0; dividing by 1 instead gives a flat line at the bottom.
  const span = Math.max(...amounts) - lowest || 1
  // SVG counts y downwards, so the lowest amount sits at 186 and the highest at 34. Amounts 10,
  // 20, 30 land on (34, 186), (320, 110) and (606, 34).
  const points = figures.map((figure, place) => ({
    ...figure,
    x: (34 + (place * 572) / (figures.length - 1)).toFixed(1),
    y: (186 - ((figure.amount - lowest) / span) * 152).toFixed(1),
  }))
  const line = `<polyline points="${points.map(({ x, y }) => `${x},${y}`).join(' ')}" fill="none" stroke="${TONE_COLOURS.good}" stroke-width="2.5"/>`
  const dots = points.map(
    ({ x, y, label, display, amount }) =>
      `<circle cx="${x}" cy="${y}" r="4" fill="${TONE_COLOURS.good}"><title>${label}：${display ?? amount}</title></circle><text x="${x}" y="212" text-anchor="middle" font-size="10">${label}</text>`,
  )
  return `<svg class="trend" viewBox="0 0 640 220" role="img" aria-label="趋势图">${line}${dots.join('')}</svg>`
}

/** Text patterns miss much that runs. In an image nothing does, and nothing is fetched. */
function drawing(svg: string, title: string): string {
  const cleaned = sanitizeSvg(svg)
  if (!cleaned) return ''
  // A lone surrogate has no encoding in an address.
  const whole = withNamespace(cleaned).replace(/\p{Surrogate}/gu, '\ufffd')
  // `encodeURIComponent` throws on a lone surrogate, so the replacement has to come first. It also
  // encodes `#`, which would otherwise cut the address off as a fragment.
  const address = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(whole)}`
  return `<img class="drawing" alt="${title}" src="${escapeText(address)}">`
}

function sanitizeSvg(svg: string): string {
  return svg
    .replace(/<script[\s\S]*?<\/script\s*>/gi, '')
    .replace(/\s+on[a-z]+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>]+)/gi, '')
    .replace(/javascript\s*:/gi, '')
}

function withNamespace(svg: string): string {
  // A browser reads an SVG image as XML and does not draw it without the namespace. Only the first
  // tag is changed; nested ones inherit it.
  return svg.replace(/<svg\b[^>]*/i, (tag) =>
    /\sxmlns\s*=/.test(tag) ? tag : `<svg xmlns="http://www.w3.org/2000/svg"${tag.slice('<svg'.length)}`,
  )
}
