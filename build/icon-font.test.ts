/*
 * Checks the icon subsetting against the real font: each test cuts a font down and, where that
 * succeeds, looks names up in the result.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { iconNames } from '../src/kit/ui/icon-names.ts'
import { iconFinder, subsetIcons } from './icon-font.ts'

const font = await readFile(new URL('../src/kit/ui/fonts/material-icons-outlined.woff2', import.meta.url))

test('keeps every icon in use as a word', async () => {
  const find = await iconFinder(await subsetIcons(font, iconNames))
  // Filtering for names that are not found makes a failure list exactly the missing icons.
  expect(iconNames.filter((name) => !find(name))).toEqual([])
})

test('leaves out icons that could be spelt with the same letters', async () => {
  const find = await iconFinder(await subsetIcons(font, ['settings_phone']))
  // The letters of `settings` and `phone` remain in the font, yet neither word may still turn into
  // an icon.
  expect(['settings_phone', 'settings', 'phone'].filter(find)).toEqual(['settings_phone'])
})

test('names the icons that the font does not have', async () => {
  await expect(subsetIcons(font, ['groups', 'whistle_blower'])).rejects.toThrow('no whistle_blower')
})
