/*
 * Checks the banner's line for an uncaught error: file name without path or query, and
 * placeholders for missing fields.
 */
import { expect, test } from 'vitest'
import { errorLine } from './banner.ts'

test('says what went wrong and where, and never the pairing code', () => {
  const filename = 'http://192.168.1.20:8765/m/todo.html?t=0123456789abcdef#list'
  expect(errorLine({ message: 'x is not defined', filename, lineno: 12 })).toBe(
    'JS: x is not defined @todo.html:12',
  )
  expect(errorLine({})).toBe('JS:  @:?')
})
