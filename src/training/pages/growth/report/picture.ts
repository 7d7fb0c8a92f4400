/*
 * Paints the report onto a canvas and encodes it as a PNG. The layout is worked out first, because
 * the canvas needs its height before anything is drawn and the lower sections move with the number
 * of rows above them. The draw functions then share one pen and use the picture's own units, 375
 * wide, whatever the pixel ratio. They repeat the constants that layoutOf adds up, so a changed
 * row height or gap must hold for both.
 */
import { type GrowthReportData, gainText } from './figures.ts'
import { CENTRE, LEFT, type Pen, penOn, RIGHT, WIDTH } from './pen.ts'

/**
 * The header and the rings lie above this at fixed heights, so it does not depend on the data.
 */
const RANKING_TOP = 256
const RANK_ROW = 50
const EVENT_ROW = 32
/** From a section's separator to its first row, and from its last row to the next separator. */
const SECTION_HEAD = 42
const SECTION_FOOT = 12
const HIGHLIGHT = 80
const FOOTER = 48
const SHARPEST = 3
const SIGNATURE = '青禾练伴 · 运动员成长系统'

/** The report as a PNG, as sharp as the screen is. Fails in words for the coach. */
export async function reportPicture(data: GrowthReportData, pixelRatio: number): Promise<Blob> {
  // A ratio of 0 or NaN falls back to 2, and a ratio of 4 is cut to 3, which makes the canvas 1125
  // pixels wide.
  const scale = Math.min(SHARPEST, pixelRatio || 2)
  const { eventsTop, highlightTop, height } = layoutOf(data)
  const canvas = document.createElement('canvas')
  canvas.width = Math.floor(WIDTH * scale)
  canvas.height = Math.floor(height * scale)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('无法生成图片，请重试')
  // Comes after the size is set, since setting a canvas's width or height resets its transform.
  context.scale(scale, scale)

  const pen = penOn(context)
  // The ground goes first, as it fills the whole picture and would cover earlier strokes.
  pen.ground(height)
  drawHeader(pen, data)
  drawRings(pen, data)
  drawRanking(pen, data)
  drawEvents(pen, data, eventsTop)
  drawHighlight(pen, data, highlightTop)
  drawFooter(pen, height)

  // toBlob reports a failed encoding by passing null, not by throwing.
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!picture) throw new Error('图片生成失败')
  return picture
}

function layoutOf({ topRows, distribution }: GrowthReportData) {
  // With 8 top rows and 3 events, eventsTop is 256 + 42 + 400 + 12 = 710, highlightTop is 710 + 42
  // + 96 + 12 = 860, and the height is 860 + 80 + 48 = 988.
  const eventsTop = RANKING_TOP + SECTION_HEAD + RANK_ROW * topRows.length + SECTION_FOOT
  const highlightTop = eventsTop + SECTION_HEAD + EVENT_ROW * distribution.length + SECTION_FOOT
  return { eventsTop, highlightTop, height: highlightTop + (topRows.length > 0 ? HIGHLIGHT : 0) + FOOTER }
}

function drawHeader(pen: Pen, { date }: GrowthReportData): void {
  pen.box(0, 0, WIDTH, 4, 'accent')
  pen.text('青禾练伴', LEFT, 34, 'accent', 'bold 13px')
  pen.text('BATTLE REPORT', RIGHT, 34, 'muted', 'bold 10px', 'right')
  pen.text('成长战报', CENTRE, 74, 'white', 'bold 26px', 'center')
  pen.text(date, CENTRE, 98, 'muted', '11px', 'center')
}

function drawRings(pen: Pen, { rings }: GrowthReportData): void {
  for (const [place, { label, count, share }] of rings.entries()) {
    // Quarters of the width seat three rings evenly, at 93.75, 187.5 and 281.25; a fourth would be
    // centred on the right edge.
    const x = (WIDTH * (place + 1)) / 4
    pen.ring(x, 178, 1, 'ringTrack')
    pen.ring(x, 178, share / 100, place === rings.length - 1 ? 'white' : 'accent')
    pen.text(`${share}%`, x, 178, 'white', 'bold 15px', 'center')
    pen.text(label, x, 224, 'white', 'bold 11px', 'center')
    pen.text(`${count} 人`, x, 238, 'muted', '10px', 'center')
  }
}

function drawRanking(pen: Pen, { topRows, totalImproved }: GrowthReportData): void {
  // With 12 improved and 8 rows the line reads "12 人突破 · 前 8"; when every improved athlete is
  // listed the second half is left out.
  const cut = totalImproved > topRows.length ? ` · 前 ${topRows.length}` : ''
  // Bars are relative to the best gain: 10 fills all 277 units and 5 fills half. The small floor
  // keeps the divisor above zero.
  const largest = Math.max(0.0001, ...topRows.map(({ gain }) => gain))
  drawHeading(pen, '突破榜', RANKING_TOP)
  pen.text(`${totalImproved} 人突破${cut}`, RIGHT, RANKING_TOP + 27, 'muted', 'bold 10px', 'right')
  for (const [place, { name, gain, event }] of topRows.entries()) {
    const top = RANKING_TOP + SECTION_HEAD + RANK_ROW * place
    // Destructuring takes the first code point, so a character stored as a surrogate pair stays
    // whole; an empty name gives an empty initial.
    const [initial = ''] = name
    pen.disc(42, top + 18, 14, 'disc')
    pen.text(initial, 42, top + 19, 'accent', 'bold 13px', 'center')
    pen.text(name, 66, top + 12, 'white', 'bold 14px')
    pen.text(event, 66, top + 28, 'muted', '10px')
    pen.text(gainText(gain), RIGHT, top + 12, 'accent', 'bold 14px', 'right')
    pen.bar(66, top + 38, 277, 3, gain / largest)
  }
}

function drawEvents(pen: Pen, { distribution }: GrowthReportData, sectionTop: number): void {
  const largest = Math.max(1, ...distribution.map(({ count }) => count))
  drawHeading(pen, '项目分布', sectionTop)
  for (const [place, { event, count }] of distribution.entries()) {
    const top = sectionTop + SECTION_HEAD + EVENT_ROW * place
    pen.text(event, LEFT, top + 12, 'white', '12px')
    pen.bar(98, top + 7, 213, 8, count / largest)
    pen.text(`${count} 人`, RIGHT, top + 12, 'muted', 'bold 11px', 'right')
  }
}

function drawHighlight(pen: Pen, { topRows: [best] }: GrowthReportData, top: number): void {
  // Matches layoutOf, which reserves no height for this section when there are no top rows.
  if (!best) return
  drawHeading(pen, '本期亮点', top)
  pen.text('最大进步', LEFT, top + 56, 'muted', '11px')
  pen.text(best.name, 94, top + 56, 'white', 'bold 13px')
  pen.text(gainText(best.gain), RIGHT, top + 56, 'accent', 'bold 13px', 'right')
}

function drawFooter(pen: Pen, height: number): void {
  pen.separator(height - 44)
  // Must be the last text before widthOf, which measures in the font set here.
  pen.text(SIGNATURE, CENTRE, height - 24, 'muted', '10px', 'center')
  // The dots keep clear of the words, whose width is that of the phone's font.
  const reach = Math.max(56, pen.widthOf(SIGNATURE) / 2 + 8)
  for (const side of [-reach, reach]) pen.disc(CENTRE + side, height - 24, 2, 'accent')
}

function drawHeading(pen: Pen, title: string, top: number): void {
  pen.separator(top)
  pen.text(title, LEFT, top + 27, 'white', 'bold 15px')
}
