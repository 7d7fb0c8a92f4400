/**
 * Types the default export of `subset-font`: font bytes in, a promise of bytes out.
 */
declare module 'subset-font' {
  export default function subsetFont(
    font: Uint8Array,
    text: string | undefined,
    options: { targetFormat: 'sfnt' | 'woff2'; noLayoutClosure?: boolean; keepAllGlyphs?: boolean },
  ): Promise<Uint8Array>
}
