/*
 * Tests the handoff of text between pages with a fake phone, whose clock is moved by hand.
 * `handOver` writes on the quick page and opens a second tab on the same session storage, which
 * stands for the next page in one browser tab.
 */
import { expect, it } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import { createHandoff, tidyHandoff } from './handoff.ts'

const FITNESS = 'https://school.test/pe/m/fitness.html'
const KEY = 'pe-m-score-review.v1'
const cls = { id: 'c1', name: '初一(1)班' }

/** Sends a text from the quick page and opens the fitness page after some seconds. */
async function handOver(seconds: number, owner = { school: 1 }, address = FITNESS) {
  const phone = testPhone()
  const quick = phone.openTab({ address: 'https://school.test/pe/m/quick.html' })
  createHandoff(quick.env, () => ({ school: 1 })).sendToPage('fitness.html?c=x', cls, '张三 9')
  await phone.clock.advance(seconds * 1000)
  const tab = phone.openTab({ address, session: quick.session })
  return { phone, tab, handoff: createHandoff(tab.env, () => owner) }
}

it('hands a text over once, to the same page, class, teacher and computer, within three minutes', async () => {
  const { tab, handoff } = await handOver(179)
  // Asking for the wrong class must not use the text up, so this comes before the successful
  // `take`.
  expect(handoff.take({ id: 'c2', name: '初一(2)班' })).toEqual({ text: '', elsewhere: true })
  expect(handoff.take(cls)).toEqual({ text: '张三 9', elsewhere: false })
  expect(tab.session.has(KEY)).toBe(false)

  // An age of exactly 180 seconds is already too old, while 179 passed above; the second case
  // fails on the owner.
  for (const late of [await handOver(180), await handOver(1, { school: 2 })]) {
    expect(late.handoff.take(cls)).toEqual({ text: '', elsewhere: false })
    expect(late.tab.session.has(KEY)).toBe(false)
  }
})

it('keeps a text while another page has to be seen to first', async () => {
  const { phone, tab, handoff } = await handOver(1, undefined, 'https://school.test/pe/m/final.html')
  // The final page also tidies, but a fresh text for another path survives.
  tidyHandoff(tab.env)
  expect(handoff.take(cls)).toEqual({ text: '', elsewhere: false })
  const { env } = phone.openTab({ address: FITNESS, session: tab.session })
  expect(createHandoff(env, () => ({ school: 1 })).take(cls).text).toBe('张三 9')
})

it('clears away what nobody opened in time', async () => {
  const { phone, tab } = await handOver(60)
  // The team page is not among those that tidy, so this call sets no timer; the next one does.
  tidyHandoff(phone.openTab({ address: 'https://school.test/pe/m/team.html', session: tab.session }).env)
  tidyHandoff(tab.env)
  // 60 + 119 seconds is 179, one short of the limit.
  await phone.clock.advance(119_000)
  expect(tab.session.has(KEY)).toBe(true)
  await phone.clock.advance(1000)
  expect(tab.session.has(KEY)).toBe(false)
})

it('refuses a class without a number', () => {
  const { env, session } = testPhone().openTab()
  expect(() =>
    createHandoff(env, () => ({})).sendToPage('fitness.html', { name: '初一(1)班' }, '张三 9'),
  ).toThrow('班级编号待核对。请在录分页选择班级，再手动粘贴成绩。')
  // The refusal comes before anything is stored.
  expect(session.size).toBe(0)
})
