import type { Page } from 'playwright-core'

/** From the next page on, the phone's text is set to 130 %. */
export async function enlargeText(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('html { font-size: 130% }')
    document.adoptedStyleSheets = [sheet]
  })
}

/**
 * Where the page, or the sheet that lies over it, is too wide, cuts off, squeezes or overprints a text, covers
 * a control, has one below 44 px or a text below 7:1. One line for each fault; the page is left scrolled anywhere.
 */
export async function lookFaults(page: Page): Promise<string[]> {
  // Rows out of sight would only have a guessed height.
  await page.addStyleTag({ content: '* { content-visibility: visible !important }' })
  const inPage = [
    faults,
    isShown,
    named,
    controlFault,
    writtenIn,
    cutOff,
    squeezed,
    overprinted,
    faint,
    groundOf,
    over,
  ]
  return page.evaluate(`(() => { ${inPage.join('\n')}; return faults() })()`)
}

// What follows runs in the page, and knows nothing but the page and the functions listed above.

/** Red, green and blue up to 255, and the opacity. */
type Colour = [number, number, number, number]

/** One run of text, with the boxes that the letters of its lines fill. */
interface Written {
  element: Element
  lines: DOMRect[]
}

function faults(): string[] {
  const top = [...document.querySelectorAll('[aria-modal="true"], dialog[open]')].filter(isShown).at(-1)
  const elements = [...(top ?? document.body).querySelectorAll('*')].filter(isShown)
  const usable = (element: Element) => !element.closest(':disabled, [aria-disabled="true"], [inert]')
  const controls = elements.filter((element) =>
    element.matches('a[href], button, input, select, textarea, summary, [role="button"], [role="tab"]'),
  )
  const texts = elements.filter((element) => !element.closest('.m-icon, select, textarea')).flatMap(writtenIn)
  const { scrollWidth, clientWidth } = document.documentElement
  const found = [
    scrollWidth > clientWidth && `the page is ${scrollWidth} px wide`,
    ...texts.map(cutOff),
    ...texts.map(squeezed),
    ...texts.map((text, at) => overprinted(text, texts.slice(at + 1))),
    // These two scroll, so the lines are used up before.
    ...controls.filter(usable).map(controlFault),
    ...texts.map(({ element }) => usable(element) && faint(element)),
  ]
  return [...new Set(found.filter((fault) => typeof fault === 'string'))]
}

function isShown(element: Element): boolean {
  return element.checkVisibility({ visibilityProperty: true }) && !element.closest('.m-unseen')
}

function named(element: Element): string {
  const words = element.getAttribute('aria-label') ?? element.textContent.trim().slice(0, 16)
  const owner = element.closest('[class], [id]')
  return `${element.localName} of ${owner?.getAttribute('class') || `#${owner?.id}`} “${words}”`
}

/** Asks where a finger would land, so that a label or an unseen rim counts as part of the control. */
function controlFault(control: Element): string | undefined {
  const target = control.closest('label') ?? control
  const isInText = getComputedStyle(control).display === 'inline' && control.parentElement
  if (isInText && writtenIn(isInText).length > 0) return undefined
  target.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
  const { x, y, width, height } = target.getBoundingClientRect()
  const hit = (right: number, down: number) =>
    document.elementFromPoint(x + width / 2 + right, y + height / 2 + down)
  const middle = hit(0, 0)
  if (!target.contains(middle)) return `${named(control)} lies under ${middle ? named(middle) : 'the edge'}`
  const isWide = width > 43.5 || [-21, 21].every((right) => target.contains(hit(right, 0)))
  const isHigh = height > 43.5 || [-21, 21].every((down) => target.contains(hit(0, down)))
  return isWide && isHigh ? undefined : `${named(control)} is ${Math.round(width)}×${Math.round(height)} px`
}

function writtenIn(element: Element): Written[] {
  const nodes = [...element.childNodes].filter((node) => node instanceof Text && node.data.trim())
  return nodes.map((node) => {
    const range = new Range()
    range.selectNode(node)
    const isUpright = getComputedStyle(element).writingMode !== 'horizontal-tb'
    // A line's box has room for accents above and below, which may well be cut.
    const lines = [...range.getClientRects()]
      .filter(({ width }) => width > 1)
      .map(({ x, y, width, height }) =>
        isUpright
          ? new DOMRect(x + 0.25 * width, y + 1, 0.5 * width, height - 2)
          : new DOMRect(x + 1, y + 0.25 * height, width - 2, 0.55 * height),
      )
    return { element, lines }
  })
}

/** A text has to stay within the screen and within whatever clips or tints it, unless that scrolls. */
function cutOff({ element, lines }: Written): string | undefined {
  for (let box: Element | null = element; box; box = box.parentElement) {
    const { overflowX, overflowY, backgroundColor, display } = getComputedStyle(box)
    if (/auto|scroll/.test(overflowX + overflowY) && box.scrollWidth > box.clientWidth) return undefined
    const holds = overflowX !== 'visible' || backgroundColor !== 'rgba(0, 0, 0, 0)' || box.matches('button')
    if (!holds || display === 'contents') continue
    const { left, right, top, bottom } = box.getBoundingClientRect()
    const scrolls = /auto|scroll/.test(overflowY) || box === document.body
    const sticksOut = (line: DOMRect) =>
      line.left < left || line.right > right || (!scrolls && (line.top < top || line.bottom > bottom))
    if (lines.some(sticksOut)) return `${named(element)} does not fit into ${named(box)}`
    if (scrolls) return undefined
  }
  return undefined
}

function squeezed({ element, lines }: Written): string | undefined {
  const threeCharacters = 3 * Number.parseFloat(getComputedStyle(element).fontSize)
  const isColumn = lines.length > 2 && lines.every(({ width }) => width < threeCharacters)
  return isColumn ? `${named(element)} is squeezed into ${lines.length} short lines` : undefined
}

function overprinted(text: Written, others: Written[]): string | undefined {
  const meet = (a: DOMRect, b: DOMRect) =>
    a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
  // What floats or scrolls by itself passes over other text for a moment only.
  const layerOf = (element: Element | null): Element | null => {
    if (!element) return null
    const { position, overflowY } = getComputedStyle(element)
    return /fixed|sticky|auto|scroll/.test(position + overflowY) ? element : layerOf(element.parentElement)
  }
  const other = others.find(
    ({ element, lines }) =>
      lines.some((line) => text.lines.some((own) => meet(own, line))) &&
      layerOf(element) === layerOf(text.element),
  )
  return other && `${named(text.element)} runs into ${named(other.element)}`
}

function faint(element: Element): string | undefined {
  const light = (colour: Colour) => {
    const [red = 0, green = 0, blue = 0] = colour
      .map((value) => value / 255)
      .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05
  }
  let opacity = 1
  for (let box: Element | null = element; box; box = box.parentElement) {
    opacity *= Number(getComputedStyle(box).opacity)
  }
  if (opacity === 0) return undefined
  const { color, fill } = getComputedStyle(element)
  const ground = groundOf(element)
  const ink = over(ground, element instanceof SVGElement ? fill : color, opacity)
  const contrast = Math.max(light(ink) / light(ground), light(ground) / light(ink))
  return contrast < 7 ? `${named(element)} has ${contrast.toFixed(1)}:1` : undefined
}

/** The colours of all that holds the element, and of what it is laid over. */
function groundOf(element: Element): Colour {
  const layers: Element[] = []
  for (let box: Element | null = element; box; box = box.parentElement) layers.unshift(box)
  const { position, pointerEvents } = getComputedStyle(element)
  if (position === 'absolute' || pointerEvents === 'none') {
    element.scrollIntoView({ block: 'center', behavior: 'instant' })
    const { x, y, width, height } = element.getBoundingClientRect()
    const below = document.elementsFromPoint(x + width / 2, y + height / 2).reverse()
    layers.splice(0, layers.length, ...new Set([...below, ...layers]))
  }
  return layers.reduce<Colour>(
    (ground, layer) => over(ground, getComputedStyle(layer).backgroundColor, 1),
    [255, 255, 255, 1],
  )
}

/** What is seen of a colour, as the browser writes it, on this ground. */
function over(ground: Colour, colour: string, opacity: number): Colour {
  const [red = 0, green = 0, blue = 0, alpha = 1] = colour.match(/[\d.]+/g)?.map(Number) ?? []
  const mixed = (own: number, below: number) => below + (own - below) * alpha * opacity
  return [mixed(red, ground[0]), mixed(green, ground[1]), mixed(blue, ground[2]), 1]
}
