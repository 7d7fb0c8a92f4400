/*
 * Checks how the standard is chosen and how the region picker moves between cohorts. Both tests
 * use a real catalogue without a store; the picker's sheet is replaced by a scripted one.
 */
import { expect, test } from 'vitest'
import { createCatalogue } from '../../../../entrance/catalogue/catalogue.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { askForRegion } from './region-picker.ts'
import { chooseStandard, regionLine, standardWarning } from './standard-choice.ts'

const catalogue = createCatalogue()
const settings = { region: '330100', cohort: 2026 }
const custom = (id: string) => ({
  settings,
  customStandards: { [id]: { region_name: '别处', cohort_year: 1999 } },
})

// An override with cohort 0 takes 2026 from the settings. The last two cases differ only in the
// custom standard's id: under the chosen region's id it lifts the warning, yet the line keeps 杭州市
// and 2026.
test.each([
  [{}, undefined, '杭州市 · 2028 届（跟随电脑）', '当届规则待发布'],
  [{ settings }, { region: '331000', cohort: 0 }, '台州市 · 2026 届（手机自选）', ''],
  [custom('pe-exam-331000-2026'), undefined, '杭州市 · 2026 届（跟随电脑）', '该地区评分表仍'],
  [custom('pe-exam-330100-2026'), undefined, '杭州市 · 2026 届（跟随电脑）', ''],
])(
  'the standard follows phone, computer and year, and a custom one keeps its place %#',
  (entrance, override, line, warning) => {
    const config: HubConfig = { ok: true, entrance }
    const choice = chooseStandard(config, { catalogue, override, year: 2028 })
    // Seven characters are enough to tell the two warnings apart.
    expect([regionLine(choice), standardWarning(choice.standard).slice(0, 7)]).toEqual([line, warning])
  },
)

test('from a later cohort the picker leads round to the first, and chooses a region with that one', async () => {
  const answers = ['switch-year', 'r:331000']
  const asked: string[] = []
  // Records the title and the last row, which is the one that switches the cohort.
  const sheet = async (title: string, actions: readonly { label: string }[]) => {
    asked.push(`${title} ${actions.at(-1)?.label}`)
    return answers.shift()
  }
  const chosen = await askForRegion(
    { hub: { sheet }, catalogue, year: 2026 },
    catalogue.getStandard('330100', 2029),
  )
  expect(asked).toEqual(['选择地区（2029 届） 换一届（2026 / 2027 / 2029）', '选择地区（2026 届） 再换一届'])
  expect(chosen).toEqual({ region: '331000', cohort: 2026 })
})
