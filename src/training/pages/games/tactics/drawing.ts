/*
 * Paints a tactics board on a canvas: the ground, the lines of the court or pitch, then the arrows
 * and players of a play. Positions in a play are percentages of the canvas, so the same play fits
 * a board of any size, while lines, arrowheads and margins are measured in pixels. All helpers
 * share one pen and leave their colours and widths on it, so each sets what it needs or relies on
 * what `drawBoard` set before it.
 */
import type { BoardSport, Play, TacticArrow, TacticPlayer } from './play.ts'

export interface Picture {
  sport: BoardSport
  play: Play
  selectedId: string | undefined
  /** The arrow under the finger. */
  stroke: TacticArrow | undefined
}

/** A canvas with its size in the screen's pixels. */
interface Surface {
  pen: CanvasRenderingContext2D
  w: number
  h: number
}

const GROUND = '#f5e6c8'
const LINES = '#8a5a20'
const OWN = '#2864f0'
const OPPONENT = '#ea580c'
const SCREEN = '#c2410c'
const PREVIEW = 'rgba(40,100,240,0.45)'
const SELECTION = '#161719'
/**
 * Margin in pixels between the canvas edge and the outer line, which keeps that line from being
 * cut off.
 */
const INSET = 6
const HEAD = 10
const { PI } = Math

/**
 * The order is the stacking order. The ground covers the previous picture, arrows lie over the
 * lines, and players come last so that no arrow hides their labels. The court must precede the
 * arrows because it draws with the colours set here.
 */
export function drawBoard(surface: Surface, { sport, play, selectedId, stroke }: Picture): void {
  const { pen, w, h } = surface
  pen.fillStyle = GROUND
  pen.fillRect(0, 0, w, h)
  pen.strokeStyle = LINES
  pen.fillStyle = LINES
  pen.lineWidth = 2
  pen.strokeRect(INSET, INSET, w - 2 * INSET, h - 2 * INSET)
  if (sport === 'basketball') drawHalfCourt(surface)
  else drawPitch(surface)
  // A finished arrow's colour follows from whether it is dashed; the one under the finger is
  // translucent either way.
  for (const arrow of play.arrows) drawArrowLine(surface, arrow, arrow.dashed ? SCREEN : OWN)
  if (stroke) drawArrowLine(surface, stroke, PREVIEW)
  for (const player of play.players) drawPlayer(surface, player, player.id === selectedId)
}

/**
 * Half a court with the basket at the bottom edge. Shares are taken of the area inside the margin:
 * with a width of 360, the key is 151.2 wide and centred.
 */
function drawHalfCourt({ pen, w, h }: Surface): void {
  const [width, height, middle, bottom] = [w - 2 * INSET, h - 2 * INSET, w / 2, h - INSET]
  const keyWidth = 0.42 * width
  const keyTop = bottom - 0.26 * height
  pen.strokeRect(middle - keyWidth / 2, keyTop, keyWidth, bottom - keyTop)
  // From half a turn to a full turn is the upper half of the circle, since y grows downwards.
  arc(pen, middle, keyTop, 0.28 * keyWidth, PI).stroke()
  line(pen, middle - 8, h - 8, middle + 8, h - 8)
  arc(pen, middle, h - 16, 5).stroke()
  pen.beginPath()
  pen.moveTo(INSET, bottom)
  pen.lineTo(INSET, bottom - 0.22 * height)
  // Runs clockwise over the top, and the canvas joins the side line to its start by itself.
  // Capping the radius at half the width keeps the curve within the side lines on a narrow board.
  pen.arc(middle, h - 20, Math.min(0.52 * height, width / 2), 0.98 * PI, 0.02 * PI)
  pen.lineTo(w - INSET, bottom)
  pen.stroke()
}

/**
 * Both ends come from one loop: `inwards` is negative at the bottom, so its boxes grow upwards.
 * With a height of 400, the larger box is 64 deep and its spot lies 43.52 from the end line.
 */
function drawPitch({ pen, w, h }: Surface): void {
  const [width, height, middle] = [w - 2 * INSET, h - 2 * INSET, w / 2]
  line(pen, INSET, h / 2, w - INSET, h / 2)
  arc(pen, middle, h / 2, 0.11 * h).stroke()
  for (const [endLine, inwards] of [
    [INSET, height],
    [h - INSET, -height],
  ] as const) {
    pen.strokeRect(middle - 0.29 * width, endLine, 0.58 * width, 0.16 * inwards)
    pen.strokeRect(middle - 0.14 * width, endLine, 0.28 * width, 0.07 * inwards)
    line(pen, middle - 6, endLine, middle + 6, endLine)
    // Filled with the line colour that `drawBoard` left on the pen.
    arc(pen, middle, endLine + 0.68 * 0.16 * inwards, 2.5).fill()
  }
}

function drawArrowLine({ pen, w, h }: Surface, arrow: TacticArrow, color: string): void {
  const [x1, y1] = [(arrow.x1 * w) / 100, (arrow.y1 * h) / 100]
  const [x2, y2] = [(arrow.x2 * w) / 100, (arrow.y2 * h) / 100]
  // An arrow that has just begun has no length; its angle is then 0, and its head points to the
  // right.
  const heading = Math.atan2(y2 - y1, x2 - x1)
  pen.strokeStyle = color
  pen.fillStyle = color
  pen.lineWidth = 3
  pen.setLineDash(arrow.dashed ? [6, 5] : [])
  line(pen, x1, y1, x2, y2)
  // The dash pattern would otherwise carry over to whatever is stroked next, such as the ring
  // around a selected player.
  pen.setLineDash([])
  pen.beginPath()
  pen.moveTo(x2, y2)
  // The head is a triangle with its tip at the end point and two corners 10 pixels back, 30
  // degrees to either side. For an arrow pointing right to (100, 50) they are about (91.3, 55) and
  // (91.3, 45). Filling closes the shape.
  for (const barb of [heading - PI / 6, heading + PI / 6])
    pen.lineTo(x2 - HEAD * Math.cos(barb), y2 - HEAD * Math.sin(barb))
  pen.fill()
}

function drawPlayer({ pen, w, h }: Surface, player: TacticPlayer, selected: boolean): void {
  const [x, y] = [(player.x * w) / 100, (player.y * h) / 100]
  // At least 11 pixels, so players stay legible on a small board: a width of 300 would give 8.4
  // and uses 11, while 500 gives 14 with a 13-pixel label.
  const radius = Math.max(11, 0.028 * w)
  pen.fillStyle = player.side === 'A' ? OWN : OPPONENT
  arc(pen, x, y, radius).fill()
  if (selected) {
    pen.strokeStyle = SELECTION
    pen.lineWidth = 3
    arc(pen, x, y, radius + 4).stroke()
  }
  pen.fillStyle = '#fff'
  pen.font = `bold ${Math.round(0.95 * radius)}px sans-serif`
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.fillText(player.label || '?', x, y)
}

function line(pen: Surface['pen'], x1: number, y1: number, x2: number, y2: number): void {
  pen.beginPath()
  pen.moveTo(x1, y1)
  pen.lineTo(x2, y2)
  pen.stroke()
}

/** Begins a path around a centre, for the caller to stroke or fill. */
function arc(pen: Surface['pen'], x: number, y: number, radius: number, from = 0): Surface['pen'] {
  // A fresh path each time, or stroking would draw the earlier shapes again.
  pen.beginPath()
  pen.arc(x, y, radius, from, 2 * PI)
  return pen
}
