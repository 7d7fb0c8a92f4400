/** The text that a thrown value has for the teacher. Only an `Error` has one. */
export function errorText(error: unknown, otherwise = ''): string {
  return error instanceof Error && error.message ? error.message : otherwise
}
