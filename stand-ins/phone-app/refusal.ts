/** The app answers, but says no: `code` is what the page gets to read. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    message: string = code,
    readonly details: Record<string, unknown> = {},
  ) {
    super(message)
  }
}
