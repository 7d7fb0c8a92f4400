/*
 * Checks how sizes are reduced to a limit and which texts pass as photos.
 */
import { expect, test } from 'vitest'
import { isPhoto } from './photo-text.ts'
import { fitted } from './size.ts'

// In the 1 × 5000 row the width scales to 0.056 and is raised to one pixel; 4000 × 1280 / 3000 is
// 1706.67, rounded to 1707.
test.each([
  [4000, 3000, { longerSide: 280 }, 280, 210],
  [100, 50, { longerSide: 280 }, 100, 50],
  [1, 5000, { longerSide: 280 }, 1, 280],
  [3000, 4000, { width: 1280 }, 1280, 1707],
  [800, 6000, { width: 1280 }, 800, 6000],
])('%i × %i within %o', (width, height, limit, newWidth, newHeight) => {
  expect(fitted({ width, height }, limit)).toEqual({ width: newWidth, height: newHeight })
})

// Base64 comes in fours: AAA fails by its length, while the row with the quote has four characters
// and fails by its alphabet.
test.each([
  ['data:image/jpeg;base64,AAAA', true],
  ['DATA:image/WEBP;base64,AA==', true],
  ['data:image/png;base64,', false],
  ['data:image/png;base64,AAA', false],
  ['data:image/png;base64,AA" ', false],
  ['data:image/svg+xml;base64,AAAA', false],
  ['https://example.org/a.jpg', false],
])('%s is a photo: %s', (text, expected) => {
  expect(isPhoto(text)).toBe(expected)
})
