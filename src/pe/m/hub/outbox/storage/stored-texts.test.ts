/*
 * Runs the store in one of two tabs that share a test phone's storage, and checks that the other
 * tab's changes arrive while this one is listening and also after it was frozen.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import { createStoredTexts } from './stored-texts.ts'

test('knows what other pages change, also while this one rests in the back-forward cache', async () => {
  const phone = testPhone({ local: { 'a:1': 'one', 'b:1': 'else' } })
  const [tab, other] = [phone.openTab(), phone.openTab()]
  const heard: unknown[] = []
  const texts = createStoredTexts(tab.env, 'a:', (id, text) => heard.push([id, text]))
  const now = () => [texts.version(), Object.fromEntries([...texts.ids()].map((id) => [id, texts.get(id)]))]
  const [first] = now()
  other.env.local.set('a:2', 'two')
  await phone.clock.settle()
  const [second, all] = now()
  expect(all).toEqual({ 1: 'one', 2: 'two' })

  // Frozen, this tab misses both writes, so the old texts must be dropped and read again on
  // thawing.
  tab.freeze()
  other.env.local.remove('a:1')
  other.env.local.set('a:2', 'new')
  await phone.clock.settle()
  tab.thaw()
  const [third, left] = now()
  expect(left).toEqual({ 2: 'new' })
  expect(new Set([first, second, third]).size).toBe(3)
  expect(heard.at(-1)).toEqual(['2', 'new'])
})
