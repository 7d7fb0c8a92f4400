/** The computer or the cloud answers, but says no. `code` is for the phone's program, the message for the teacher. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Further members of the reply. */
    readonly details: object = {},
  ) {
    super(message)
  }
}
