import { Blob, Buffer, Face, Font, shape } from 'harfbuzzjs'
import subsetFont from 'subset-font'

/** The icon font with nothing in it but these icons, still written as words. Refuses names it does not know. */
export async function subsetIcons(font: Uint8Array, names: readonly string[]): Promise<Uint8Array> {
  const find = await iconFinder(font)
  const icons = names.map((name) => ({ name, character: find(name) }))
  const unknown = icons.filter((icon) => icon.character === undefined).map((icon) => icon.name)
  if (unknown.length > 0) throw new Error(`The icon font has no ${unknown.join(', ')}`)
  const text = icons.map((icon) => icon.name + icon.character).join('')
  // Letters would otherwise bring along every icon that can be spelt with them: nearly all.
  return subsetFont(font, text, { targetFormat: 'woff2', noLayoutClosure: true })
}

/** Looks icons up by name: each also has a character of its own, and only by that can it be kept. */
export async function iconFinder(font: Uint8Array): Promise<(name: string) => string | undefined> {
  const plain = await subsetFont(font, undefined, { keepAllGlyphs: true, targetFormat: 'sfnt' })
  const face = new Face(new Blob(plain))
  const shapes = new Font(face)
  const characters = new Map(
    [...face.collectUnicodes()].map((code) => [shapes.nominalGlyph(code), String.fromCodePoint(code)]),
  )
  return (name) => {
    const drawn = new Buffer()
    drawn.addText(name)
    drawn.guessSegmentProperties()
    shape(shapes, drawn)
    const [icon, ...rest] = drawn.getGlyphInfos()
    return icon && rest.length === 0 ? characters.get(icon.codepoint) : undefined
  }
}
