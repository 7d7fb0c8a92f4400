/*
 * Checks the draft store against simulated phone storage: how keys separate drafts, which failures
 * reach the caller, and that earlier or unreadable text is not lost. Tabs opened from one phone
 * share its storage, while each store made by `draftsOf` remembers by itself which keys it has
 * checked.
 */
import { expect, test } from 'vitest'
import { type TestTab, testPhone } from '../../../../kit/env/test-env.ts'
import { HubError } from '../../hub/hub-error.ts'
import { createFormDrafts } from './store.ts'

const MINE = '["[\\"a1\\",\\"s1\\"]","local"]'
/**
 * Kind, scope and id joined by colons. The first `class` is the kind; the second belongs to the
 * id.
 */
const KEY = `pe-m-form-draft:class:${MINE}:class:初一(3)班`

const draftsOf = ({ env }: TestTab, formScope = () => MINE) => createFormDrafts(env, { formScope })
/**
 * Stands in for a hub that cannot name the scope; the flags decide whether reading and clearing
 * pass the error on.
 */
const failing = (flags: object = {}) => {
  throw new HubError('not now', flags)
}

test('a draft is found again under its teacher, school and computer alone', () => {
  const phone = testPhone()
  const drafts = draftsOf(phone.openTab())
  expect(drafts.write('class', 'class:初一(3)班', { laps: [1] })).toBe(true)
  expect(phone.storage.get(KEY)).toBe('{"laps":[1]}')
  expect(drafts.read('class', 'class:初一(3)班')).toEqual({ laps: [1] })
  expect(draftsOf(phone.openTab(), () => 'other').read('class', 'class:初一(3)班')).toBeNull()
  expect(drafts.read('class', 'class:初一(3)班', 'other')).toBeNull()

  // An empty id becomes `default` and a null value is stored as `{}`.
  expect(drafts.write('todo', '', null)).toBe(true)
  expect(phone.storage.get(`pe-m-form-draft:todo:${MINE}:default`)).toBe('{}')
  // An empty scope is refused, because the hub's scope replaces only an undefined one.
  expect(() => drafts.key('todo', '', '')).toThrow('表单作用域无效')
  drafts.clear('class', 'class:初一(3)班')
  expect(phone.storage.has(KEY)).toBe(false)
})

test('without a known teacher nothing is stored; with an unknown computer every call says so', () => {
  const tab = testPhone().openTab()
  const nobody = draftsOf(tab, () => failing())
  expect(nobody.read('todo')).toBeNull()
  expect(() => nobody.clear('todo')).not.toThrow()
  // Writing and taking snapshots fail with or without a flag. With a scope given, the hub is not
  // asked, so `captured` works.
  for (const drafts of [nobody, draftsOf(tab, () => failing({ storageBindingPending: true }))]) {
    expect(() => drafts.write('todo', '', {})).toThrow('not now')
    expect(() => drafts.readSnapshot('todo')).toThrow('not now')
    expect(drafts.write('todo', '', { items: [] }, 'captured')).toBe(true)
  }
  for (const flag of ['storageBindingPending', 'storageBindingUnavailable']) {
    const drafts = draftsOf(tab, () => failing({ [flag]: true }))
    expect(() => drafts.read('todo')).toThrow('not now')
    expect(() => drafts.clear('todo')).toThrow('not now')
    // Finds what the loop above stored, since all these stores use one tab.
    expect(drafts.read('todo', '', 'captured')).toEqual({ items: [] })
  }
})

test('a full phone refuses the new draft and keeps the earlier one', () => {
  const phone = testPhone()
  const drafts = draftsOf(phone.openTab())
  drafts.write('class', 'class:初一(3)班', { laps: [1] })
  phone.quota = 200
  // The new text has 211 characters against a quota of 200.
  expect(() => drafts.write('class', 'class:初一(3)班', { note: 'x'.repeat(200) })).toThrow()
  expect(drafts.read('class', 'class:初一(3)班')).toEqual({ laps: [1] })
})

test('a storage that only pretends to store is found out', () => {
  const { env } = testPhone().openTab()
  // `set` does nothing, so reading back gives no text and the write must fail.
  const drafts = createFormDrafts(
    { ...env, local: { ...env.local, set: () => {} } },
    {
      formScope: () => MINE,
    },
  )
  expect(() => drafts.write('todo', '', {})).toThrow('草稿保存后读取失败')
})

test('another tab of the phone shows in what is stored', () => {
  const phone = testPhone()
  const [one, other] = [draftsOf(phone.openTab()), draftsOf(phone.openTab())]
  one.write('class', 'class:初一(3)班', { revision: 1 })
  const seen = other.readSnapshot('class', 'class:初一(3)班')
  expect(seen).toEqual({ key: KEY, raw: '{"revision":1}', value: { revision: 1 } })
  one.write('class', 'class:初一(3)班', { revision: 2 })
  expect(other.readSnapshot('class', 'class:初一(3)班').raw).not.toBe(seen.raw)
})

test('what cannot be read is put aside before it is replaced or removed', () => {
  // Each act needs a fresh phone and store: a key once checked is not looked at again.
  for (const act of ['write', 'clear'] as const) {
    const phone = testPhone({ local: { [KEY]: '{"laps":[1' } })
    const drafts = draftsOf(phone.openTab())
    expect(drafts.read('class', 'class:初一(3)班')).toBeNull()
    // `raw` still holds the broken text, which tells it apart from a missing draft, where `raw` is
    // null.
    expect(drafts.readSnapshot('class', 'class:初一(3)班')).toEqual({
      key: KEY,
      raw: '{"laps":[1',
      value: null,
    })
    if (act === 'write') drafts.write('class', 'class:初一(3)班', { laps: [] })
    else drafts.clear('class', 'class:初一(3)班')
    expect(phone.storage.get(KEY)).toBe(act === 'write' ? '{"laps":[]}' : undefined)
    // Searched by value, because the key of the copy contains the time.
    expect([...phone.storage.values()]).toContain('{"laps":[1')
  }
})
