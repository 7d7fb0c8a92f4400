/*
 * Checks the catalogue against the built-in tables and small invented inputs. Most tests ask one
 * shared catalogue made without a store or a crowd list, so it knows only built-in records and
 * holds no registered region. Tests that need shared standards or a storage build their own
 * catalogue, which keeps their changes out of the shared one. The global stubbed at the top
 * concerns only the published catalogue, and it has to exist before the imported modules run.
 */
import { describe, expect, test, vi } from 'vitest'
import { PE_ENTRANCE_STANDARDS } from '../entrance-standards.ts'
import type { EntranceProject } from '../standard.ts'
import { createCatalogue } from './catalogue.ts'
import { localRegionCode, type RegionStore } from './local-regions.ts'
import { requiredMaterials } from './pending-materials.ts'
import { CITY_GROUPS } from './regions.ts'
import { statusLabel } from './status-words.ts'

// vi.hoisted lifts this above the imports. As a plain statement it would run after
// entrance-standards.ts had loaded, too late for a list that is read at load.
vi.hoisted(() => vi.stubGlobal('PE_ENTRANCE_STANDARDS_CROWD', { '510100:2026': { max_score: 60 } }))

const { getStandard, getRegion, selectionMode, regionHasMaterial, listRegionsWithStandard } =
  createCatalogue()

/**
 * An unknown key gives null, as the store's contract has it, and storedIn then reads it as an
 * empty object.
 */
function memoryStore(): RegionStore {
  const texts = new Map<string, string>()
  return { get: (key) => texts.get(key) ?? null, set: (key, text) => void texts.set(key, text) }
}

describe('standards', () => {
  test.each([
    ['331000', '2026', 'verified', 40, 14, '2026年台州市中考体育考试'],
    ['330100', 2026, 'pending_verification', 30, 13, '2026年杭州市区体育中考'],
    ['330100', 2028, 'pending_release', 30, 13, '杭州市2028届体育中考（沿用2026参考模板）'],
    ['330100', 2025, 'pending_verification', 100, 0, '杭州市2025届体育中考'],
    ['510100', 2026, 'not_obtained', null, 0, '成都市2026届体育中考'],
    ['510100', 2027, 'pending_release', null, 0, '成都市2027届体育中考'],
    ['constructor', 2026, 'not_obtained', null, 0, 'constructor2026届体育中考'],
  ])('%s for %s is %s', (code, cohort, status, full, rows, title) => {
    // The id keeps the cohort as it was given, while cohort_year is a number, hence '2026' in the
    // first case. For 2028 Hangzhou borrows its 13 rows of 2026; for 2025 it has no table but has
    // material, so the full score falls back to 100 instead of null.
    expect(getStandard(code, cohort)).toMatchObject({
      standard_id: `pe-exam-${code}-${cohort}`,
      cohort_year: Number(cohort),
      verification_status: status,
      calculation_mode: rows > 0 ? 'raw_and_official_score' : 'official_score',
      max_score: full,
      projects: { length: rows },
      title,
    })
  })

  test('only the regions without an estimated row are verified', () => {
    const regions = listRegionsWithStandard('2026')
    expect(regions).toHaveLength(26)
    const verified = regions.filter(({ code }) => getStandard(code, 2026).verification_status === 'verified')
    // Sorted by Chinese collation, not by code: Wuxi stands between the two Zhejiang cities.
    expect(verified.map(({ name }) => name)).toEqual(['台州市', '无锡市', '舟山市'])
    // The list wants a table of exactly the cohort, although getStandard would answer 2099 with a
    // reference.
    expect(listRegionsWithStandard(2099)).toEqual([])
  })

  test('a reference holds copies of the rows, estimates marked as before', () => {
    const own = getStandard('330100', 2026)
    const reference = getStandard('330100', 2099)
    expect(reference).toMatchObject({ reference_from: 2026, projects: own.projects })
    // Equal content is not enough: the rungs themselves must be new arrays, or editing a reference
    // would change the 2026 table.
    expect(reference.projects[0]?.thresholds[0]).not.toBe(own.projects[0]?.thresholds[0])
  })

  test("teachers' standards join as they were at the start, and never replace a built-in one", () => {
    const rung: [number, number] = [220, 10]
    const projects = [{ ...getStandard('331000', 2026).projects[0], thresholds: [rung] } as EntranceProject]
    const catalogue = createCatalogue({
      crowd: {
        '331000:2026': { max_score: 1 },
        '510100:2099': { projects, region_name: '蓉', max_score: 60 },
        '520100:2099': { verification_status: 'conflict' },
      },
    })
    // Changed after the catalogue was made. The expected 220 below holds only because
    // createRecords copies the rungs at that moment.
    rung[0] = 1
    expect(catalogue.getStandard('331000', 2026).max_score).toBe(40)
    // The name 蓉 from the list gives way to the directory's, since standardOf spreads the identity
    // last.
    expect(catalogue.getStandard('510100', 2099)).toMatchObject({
      verification_status: 'teacher_verified',
      region_name: '成都市',
      projects: [{ thresholds: [[220, 10]] }],
    })
    expect(catalogue.getStandard('520100', 2099).verification_status).toBe('conflict')
    expect(catalogue.getStandard('520100', 2026).verification_status).toBe('pending_verification')
    // 520100 has a record for 2099 but no projects, so it is not listed.
    expect(catalogue.listRegionsWithStandard(2099)).toEqual([{ code: '510100', name: '成都市' }])
  })

  test('the published catalogue takes them from the list that the page holds when it loads', () => {
    expect(PE_ENTRANCE_STANDARDS.getStandard('510100', 2026).max_score).toBe(60)
  })

  test('a status has its words, and nothing else has', () => {
    // STATUS_WORDS is a plain object, so a bare index with 'constructor' would find the inherited
    // function.
    expect(['teacher_verified', 'constructor'].map(statusLabel)).toEqual(['教师贡献·已审核', 'constructor'])
  })
})

describe('regions', () => {
  test('cities stand under their provinces, municipalities by themselves', () => {
    expect(Object.keys(CITY_GROUPS)).toHaveLength(27)
    expect(getRegion('330100')).toEqual({ code: '330100', name: '杭州市', level: 'city', parent: '330000' })
    expect(['460000', '110000'].map(selectionMode)).toEqual(['city', 'province'])
    // '33' is a prefix of 330100 but has no material of its own; the colon in hasMaterial's prefix
    // keeps the two apart.
    expect(['330100', '510100', '33'].map(regionHasMaterial)).toEqual([true, false, false])
    expect(['510100', '330100'].map((code) => requiredMaterials(code)?.region_name)).toEqual([
      '成都市',
      undefined,
    ])
  })

  test('a name has one code on every device', () => {
    // The hash ends at 682035; modulo 900 that is 735, plus 100 gives 835, set after 9 and the
    // province's 61. Another formula would part new entries from those already stored.
    expect(localRegionCode('610000', '安康市')).toBe('961835')
  })

  test('two tabs lose none of the regions that they register', () => {
    const store = memoryStore()
    // Both are made while the store is empty, so the second learns of 961900 only because register
    // reads the store again before it writes.
    const [one, other] = [createCatalogue({ store }), createCatalogue({ store })]
    one.registerLocalRegion('961900', '旧名', '610000')
    one.registerLocalRegion('961900', ' 安康市 ', '610000')
    other.registerLocalRegion('961100', '长'.repeat(25), '610000')
    const names = createCatalogue({ store })
      .getChildren('610000')
      .map(({ name }) => name)
    // Built-in cities come first. The local ones follow by code, because integer-like object keys
    // ascend: 961100 precedes 961900 though it was registered later.
    expect(names).toEqual(['西安市', '长'.repeat(20), '安康市'])
  })

  test('refuses a wrong code or a blank name, and does without a storage that fails', () => {
    const fail = () => {
      throw new Error('no storage')
    }
    const { registerLocalRegion, getStandard } = createCatalogue({ store: { get: fail, set: fail } })
    const tried = [
      ['861900', '甲'],
      ['96190', '甲'],
      ['961900', ' '],
      ['961900', '甲'],
    ] as const
    expect(tried.map(([code, name]) => registerLocalRegion(code, name, '610000'))).toEqual([
      false,
      false,
      false,
      true,
    ])
    expect(getStandard('961900', 2026).region_name).toBe('甲')
  })
})
