/*
 * Checks that a failed load is reported and not remembered, while a good one is fetched once and
 * kept.
 */
import { expect, test, vi } from 'vitest'
import { fileOnDemand, soundOnDemand } from './on-demand.ts'

test.each([
  ['no network', () => Promise.reject(new TypeError('Load failed'))],
  ['an error page', async () => new Response('{}', { status: 503 })],
  ['half a file', async () => new Response('{"a"')],
])('after %s the teacher is told, and the next call fetches it for good', async (_, trouble) => {
  // Only the first fetch meets the trouble; later ones build a fresh Response.
  const fetch = vi.fn(async () => new Response('{"a":1}')).mockImplementationOnce(trouble)
  const table = fileOnDemand({ fetch }, '拼音表', 'table.json', (file) => file.json())

  await expect(table.get()).rejects.toThrow('拼音表未能载入')
  expect(table.kept()).toBeUndefined()
  expect(await Promise.all([table.get(), table.get()])).toEqual([{ a: 1 }, { a: 1 }])
  expect(table.kept()).toBe(await table.get())
  // One failed fetch, and one that the two simultaneous calls share; the later get adds none.
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('a sound plays from its file until it is in memory', async () => {
  const sound = soundOnDemand({ fetch: async () => new Response('beep') }, 'start.mp3')
  sound.fetchAhead()
  // Still the file, as the fetch begun above cannot finish before this synchronous line.
  expect(sound.address()).toBe('start.mp3')
  await expect.poll(sound.address).toMatch(/^blob:/)
})
