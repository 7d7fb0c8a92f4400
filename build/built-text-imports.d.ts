/**
 * Types any import ending in `?built-text` as a default-exported string.
 */
declare module '*?built-text' {
  const text: string
  export default text
}
