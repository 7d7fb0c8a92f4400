/*
 * Checks file delivery against a stubbed app and device: what the plugin receives, what the
 * teacher is told when a save does not succeed, and when a file is refused. `delivery` makes fresh
 * mocks on each call, so no test sees the calls of another.
 */
import { expect, test, vi } from 'vitest'
import { createFileDelivery, LARGEST_FILE_BYTES } from './file-delivery.ts'

function delivery(AppFiles: object | undefined, native = true) {
  const device = { canShare: () => false, share: vi.fn(), download: vi.fn() }
  const app = () => ({ isNative: () => native, platform: () => 'ios' as const, plugins: { AppFiles } })
  return { ...createFileDelivery({ app }, device), device }
}

test('the app gets the bytes, and a media type without parameters', async () => {
  const save = vi.fn(async () => ({ saved: true }))
  // The character is three bytes in UTF-8, E7 94 B2, which base64 turns into `55Sy`.
  const { status } = await delivery({ save }).exportAppFile('甲', 'a.csv', 'text/csv;charset=utf-8')
  expect([status, save.mock.lastCall]).toEqual([
    'saved',
    [{ base64: '55Sy', fileName: 'a.csv', mimeType: 'text/csv' }],
  ])
})

test.each([
  ['请更新 APP', undefined],
  ['系统尚未确认保存', { save: async () => ({}) }],
  ['已取消', { save: () => Promise.reject({ code: 'CANCELLED' }) }],
])('says %s, and downloads nothing in its place', async (words, plugin) => {
  const { exportAppFile, device } = delivery(plugin)
  // The cancelled case resolves and the other two reject; `catch` hands back the error, so either
  // way there is a `message` to read.
  const { message } = await exportAppFile('x', 'a.txt', 'text/plain').catch((error: Error) => error)
  expect(message).toContain(words)
  expect(device.download).not.toHaveBeenCalled()
})

test('a file is refused when the school changes while it is read, or when it is one byte too large', async () => {
  // One answer for each check: true before the file is made, false once its bytes are read.
  const answers = [true, false]
  const inApp = delivery({ save: async () => ({ saved: true }) })
  await expect(inApp.exportAppFile('x', 'a', 'a/b', () => answers.shift() ?? false)).rejects.toThrow('已变化')
  const { shareAppFile } = delivery(undefined, false)
  const ofSize = (bytes: number) => shareAppFile(new Blob([new Uint8Array(bytes)]), 'a', 'a/b')
  expect((await ofSize(LARGEST_FILE_BYTES)).status).toBe('download-started')
  await expect(ofSize(LARGEST_FILE_BYTES + 1)).rejects.toThrow('12 MB')
})
