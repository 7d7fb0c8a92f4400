/*
 * Checks how classes are listed, matched, labelled and refused from one shared configuration, and
 * what the links to a class look like. The shared data holds a doubled class name and an id with
 * two names, so the cases turn on whether the id, the name or the class list decides.
 */
import { describe, expect, it, test } from 'vitest'
import { classUrl, homeUrl } from './links.ts'
import {
  blockedKind,
  type ClassSource,
  classEntries,
  classLabel,
  findClass,
  sameClass,
} from './score-classes.ts'

/**
 * Both k1 and k2 are called 一班, so that name alone picks neither. The students of k3 carry two
 * names, which keeps k3 off the confirmed list even though the class list has a row for it.
 */
const twins: ClassSource = {
  students: [
    { classId: 'k2', className: '一班' },
    { classId: 'k1', className: '一班' },
    { classId: 'k1', className: '一班' },
    { classId: 'k3', className: '二班' },
    { classId: 'k3', className: '三班' },
    { className: '四班' },
    {},
  ],
  classes: [
    { id: 'k1', name: '一班' },
    { class_id: 'k2', className: '一班' },
    { id: 'k3', name: '二班' },
  ],
}

describe('the classes that can be picked', () => {
  const names = (config: ClassSource) =>
    classEntries(config).map(({ id, name, count }) => `${id} ${name} ${count}`)

  it.each<[string, ClassSource, string[]]>([
    ['those that the computer confirms', twins, ['k1 一班 2', 'k2 一班 1']],
    [
      'none whose row is missing, double or has another name',
      {
        ...twins,
        classes: [
          { id: 'k1', name: '一班' },
          { id: 'k1', name: '一班' },
          { id: 'k2', name: '二班' },
        ],
      },
      [],
    ],
    [
      "all of the phone's own roster",
      { ...twins, __local: true },
      ['k3 二班 2', ' 四班 1', ' 未分班 1', 'k1 一班 2', 'k2 一班 1'],
    ],
  ])('are %s', (_, config, expected) => expect(names(config)).toEqual(expected))

  it('are told apart by their id where they share a name', () => {
    const entries = classEntries(twins)
    const [first] = entries
    expect([findClass(entries, '一班'), findClass(entries, '一班', 'k2')?.id]).toEqual([null, 'k2'])
    expect(findClass(entries, '二班', 'k2')).toBe(null)
    expect(sameClass(first, { name: '一班', id: '' }, entries)).toBe(false)
    expect(sameClass(first, { name: '', id: 'k1' }, entries)).toBe(true)
    expect(classLabel({ name: '一班', id: 'k1' }, entries)).toBe('一班 · 编号 k1')
  })
})

describe('another class in the address', () => {
  const entry = { id: 'k2', name: '初一 2班' }
  const inBrowser = (token: string) => token
  it.each([
    [
      'fitness.html?c=初一1班&cid=k1&b=B7&task=T1&p=run_50m_s&t=x&from=home#top',
      inBrowser,
      'fitness.html?p=run_50m_s&c=初一+2班&cid=k2&t=x&from=home#top',
    ],
    ['/pe/m/final.html?p=1&pcid=9&b=1&b=2&t=x', () => '', 'final.html?c=初一+2班&cid=k2&p=1&b=1&b=2'],
  ])('%s', (address, tokenFor, expected) => {
    // Decoding leaves a plus sign alone, so the space in the name still shows as `+` in the
    // expected address.
    expect(decodeURIComponent(classUrl(address, entry, tokenFor))).toBe(expected)
  })
})

test('the home page gets the class with its signs', () => {
  expect(homeUrl({ name: '一 班&', id: '' }, 'k')).toBe('index.html?tab=class&c=%E4%B8%80%20%E7%8F%AD%26&t=k')
})

// With an id, its row must carry the same name: k1 is listed as 一班, so 二班 is refused. Without one,
// 一班 fits two rows and stays ambiguous.
test.each([
  ['k1', '二班', 'unavailable-class'],
  ['k9', '一班', 'unavailable-class'],
  ['', '一班', 'ambiguous'],
  ['k1', '一班', 'ambiguous'],
  ['k5', '五班', 'no-roster'],
])('class %s %s is blocked as %s', (id, name, kind) => {
  // k5 gets a row but no student, the one combination that gives `no-roster`.
  const config = { ...twins, classes: [...(twins.classes ?? []), { id: 'k5', name: '五班' }] }
  expect(blockedKind(config, name, id, 'ambiguous')).toBe(kind)
})

// A local roster has no class list to check against, so only the students count: 四班 has one, 五班
// has none.
test("the phone's own roster proves nothing against a class that has students", () => {
  expect(blockedKind({ ...twins, __local: true }, '四班', '', 'ambiguous')).toBe('ambiguous')
  expect(blockedKind({ ...twins, __local: true }, '五班', '', 'ambiguous')).toBe('unavailable-class')
})
