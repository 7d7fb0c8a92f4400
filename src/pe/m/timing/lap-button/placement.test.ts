/*
 * Checks the pure placement arithmetic with plain boxes, without a page. Most cases use a view of
 * 390 by 844 and a button of 156, so each expected spot can be worked out by hand from the gap of
 * 8.
 */
import { describe, expect, test } from 'vitest'
import { fittingSize, placeButton, placeSettings, type Surroundings, sizeLimits } from './placement.ts'

const view = { width: 390, height: 844 }
const box = (left: number, top: number, width: number, height: number) => ({ left, top, width, height })

test('the size fits the shorter side of the view', () => {
  // 390 × 0.22 is 85.8 and rounds to 86; 390 × 0.5 is 195. The cap of 120 on the smallest size is
  // not reached here.
  expect(sizeLimits(view)).toEqual({ smallest: 86, largest: 195 })
  expect([40, 156, 900].map((size) => fittingSize(size, view))).toEqual([86, 156, 195])
})

describe('the lap button', () => {
  const now = { left: 16, top: 253 }
  const stageAt = (top: number, height = 354): Partial<Surroundings> => ({
    halves: [box(16, top, 179, height), box(195, top, 179, height)],
    headerEnd: 52,
  })

  // Halves at 230 leave 230 − 156 − 8 = 66 above, clear of the header's 52 + 8. At 200 that is
  // only 36, so the button goes below, to 200 + 354 + 8 = 562. A footer at 700 rules this out too,
  // as 562 + 156 passes 692; then it stays at 36, centred at (390 − 156) / 2 = 117.
  test.each<[string, Partial<Surroundings>, { left: number; top: number }]>([
    ['stays where nothing is beneath', stageAt(450), now],
    ['moves above the halves', stageAt(230), { left: 16, top: 66 }],
    ['moves below them when the header is in the way', stageAt(200), { left: 16, top: 562 }],
    [
      'covers the header, in the middle, when nothing fits',
      { ...stageAt(200), footerStart: 700 },
      { left: 117, top: 36 },
    ],
    ['sits on its own place', { ...stageAt(230), dock: box(16, 58, 156, 156) }, { left: 16, top: 58 }],
    [
      'leaves that place when it is out of view',
      { ...stageAt(230), dock: box(16, -20, 156, 156) },
      { left: 16, top: 66 },
    ],
  ])('%s', (_, around, spot) => {
    const nothing = { view, dock: undefined, halves: [], headerEnd: undefined, footerStart: undefined }
    expect(placeButton(now, 156, undefined, { ...nothing, ...around })).toEqual(spot)
  })

  test('stays where it was dragged, also on the halves, but inside the view', () => {
    const around = {
      view,
      dock: undefined,
      halves: [box(0, 0, 390, 844)],
      headerEnd: 52,
      footerStart: undefined,
    }
    // The half fills the view, yet only the edge matters: 390 − 156 = 234.
    expect(placeButton(now, 156, { left: 700, top: 300 }, around)).toEqual({ left: 234, top: 300 })
  })
})

describe('its settings', () => {
  const size = { width: 218, height: 220 }
  const place = (button: { left: number; top: number }, within = view) =>
    placeSettings(
      box(button.left, button.top, 156, 156),
      box(button.left + 108, button.top + 4, 44, 44),
      size,
      within,
    )

  // Above: 400 − 220 − 8 = 172. Below: 60 + 156 + 8 = 224, with left raised from −46 to 8. In the
  // low view neither fits, nor does the right side, so left is 680 − 218 − 8 = 454 and top is cut
  // from 230 to 162.
  test.each([
    ['above it', { left: 200, top: 400 }, view, { left: 138, top: 172 }],
    ['below it at the top', { left: 16, top: 60 }, view, { left: 8, top: 224 }],
    [
      'beside it in a low view',
      { left: 680, top: 230 },
      { width: 844, height: 390 },
      { left: 454, top: 162 },
    ],
  ])('open %s', (_, button, within, spot) => {
    expect(place(button, within)).toEqual(spot)
  })
})
