const PALETTE = {
  top: '#050505',
  bottom: '#161616',
  accent: '#c9dafd',
  white: '#FFFFFF',
  muted: '#777D80',
  disc: '#181818',
  barTrack: '#252525',
  separator: '#1f1f1f',
  ringTrack: 'rgba(255,255,255,0.14)',
}

export const WIDTH = 375
export const LEFT = 28
export const RIGHT = WIDTH - LEFT
export const CENTRE = WIDTH / 2

type Colour = keyof typeof PALETTE

export type Pen = ReturnType<typeof penOn>

/** The few strokes that the report is made of, in the picture's own units. */
export function penOn(context: CanvasRenderingContext2D) {
  function box(x: number, y: number, width: number, height: number, colour: Colour): void {
    context.fillStyle = PALETTE[colour]
    context.fillRect(x, y, width, height)
  }

  function arc(x: number, y: number, radius: number, part: number): void {
    context.beginPath()
    context.arc(x, y, radius, -Math.PI / 2, -Math.PI / 2 + 2 * Math.PI * part)
  }

  return {
    box,
    ground(height: number): void {
      const fade = context.createLinearGradient(0, 0, 0, height)
      fade.addColorStop(0, PALETTE.top)
      fade.addColorStop(1, PALETTE.bottom)
      context.fillStyle = fade
      context.fillRect(0, 0, WIDTH, height)
    },
    /** `y` is the text's middle; `font` is its weight and size, such as `bold 13px`. */
    text(
      words: string,
      x: number,
      y: number,
      colour: Colour,
      font: string,
      align: CanvasTextAlign = 'left',
    ): void {
      context.fillStyle = PALETTE[colour]
      context.font = `${font} sans-serif`
      context.textAlign = align
      context.textBaseline = 'middle'
      context.fillText(words, x, y)
    },
    /** In the font of the last text. */
    widthOf: (words: string) => context.measureText(words).width,
    separator: (y: number) => box(LEFT, y - 0.5, RIGHT - LEFT, 1, 'separator'),
    /** `part` runs from 0 to 1. */
    bar(x: number, y: number, length: number, height: number, part: number): void {
      box(x, y, length, height, 'barTrack')
      box(x, y, length * part, height, 'accent')
    },
    disc(x: number, y: number, radius: number, colour: Colour): void {
      arc(x, y, radius, 1)
      context.fillStyle = PALETTE[colour]
      context.fill()
    },
    /** Clockwise from the top, over `part` of the circle. */
    ring(x: number, y: number, part: number, colour: Colour): void {
      if (part <= 0) return
      arc(x, y, 30, Math.min(1, part))
      context.strokeStyle = PALETTE[colour]
      context.lineWidth = 7
      context.lineCap = 'round'
      context.stroke()
    },
  }
}
