import { fieldsOf } from '../plain-data.ts'

/** What a failure says of itself, else the caller's words. Unlike `errorText`, it also reads plain objects. */
export function failureText(error: unknown, fallback: string): string {
  const { message } = fieldsOf(error)
  return typeof message === 'string' && message !== '' ? message : fallback
}
