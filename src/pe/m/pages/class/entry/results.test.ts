/*
 * Pins down how typed text becomes a result, a fault or a preview, and how single keys build up
 * that text. Each expectation runs the real functions against presets looked up by item name.
 */
import { expect, test } from 'vitest'
import { FIRST_ITEM, presetNamed } from '../test/items.ts'
import { readResult, resultPreview, shortFault, timeText, typeResult } from './results.ts'

/**
 * An unknown name falls back to FIRST_ITEM, so a misspelt item is judged by that item's rules.
 */
const preset = (name: string) => presetNamed(name) ?? FIRST_ITEM

test('a result is read in the unit of its item, and as minutes only on the long runs', () => {
  // 3:38 is 3 × 60 + 38 = 218, while 3:60 fails because seconds must stay below 60.
  const cases: [item: string, text: string, value: number | undefined][] = [
    ['800米跑', '3:38', 218],
    ['800米跑', '3：38', 218],
    ['800米跑', "3'38", 218],
    ['800米跑', '3′38″', 218],
    ['800米跑', ' 3分38秒 ', 218],
    ['800米跑', '1:02.5', 62.5],
    ['800米跑', '218', 218],
    ['800米跑', '3.38', 3.38],
    ['800米跑', '3:60', undefined],
    ['800米跑', '0:00', undefined],
    ['800米跑', '3分38', undefined],
    ['50米跑', '8.05', 8.05],
    ['50米跑', '3:38', undefined],
    ['50米跑', '0', undefined],
    ['一分钟跳绳', '0', 0],
    ['一分钟跳绳', '12.5', undefined],
    ['一分钟跳绳', '+5', undefined],
    ['坐位体前屈', '-3.5', -3.5],
    ['立定跳远', '-3.5', undefined],
    ['实心球', '.5', undefined],
    ['实心球', '5.', undefined],
    ['实心球', '', undefined],
  ]
  for (const [item, text, value] of cases) {
    // Item and text stand on both sides so that a failing case names itself.
    expect([item, text, readResult(text, preset(item))]).toEqual([item, text, value])
  }
})

test('times keep their zeros, a refused text says why, and keys mix no minutes with fractions', () => {
  expect([2, 8.1, 8.125].map(timeText)).toEqual(['2.00', '8.10', '8.125'])
  const faults = ['3:', '3:75', '.'].map((text) => shortFault(text, preset('800米跑')))
  expect(faults).toEqual(['还没输完', '秒数须小于 60', '格式不对'])
  expect(['62.5', '59.996'].map((text) => resultPreview(text, preset('800米跑')))).toEqual([
    '1 分 2.5 秒',
    '1 分 0 秒',
  ])
  // Replays keys one by one: after 3:38 the dot is dropped, which leaves 3:385.
  const typed = (keys: string) => [...keys].reduce((text, key) => typeResult(text, key as '1'), '')
  expect([typed('3:38.5'), typed('218.5:'), typed('35±'), typed('35±±⌫')]).toEqual([
    '3:385',
    '218.5',
    '-35',
    '3',
  ])
})
