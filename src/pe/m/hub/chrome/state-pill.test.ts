/*
 * Runs `show` on a hand-made pill and connection and compares the text left in the pill with the
 * one expected.
 */
import { expect, test } from 'vitest'
import type { ConnectionMode } from '../records.ts'
import { createStatePill } from './state-pill.ts'

const MISSED = '离线名单 · 暂时没找到电脑，回到同一 Wi‑Fi/热点后会自动重连'
const TASK = '任务已停用 · 请在电脑核对'

test.each<[string, boolean, ConnectionMode, string, string]>([
  ['the state alone beside a title', true, 'cached', MISSED, '离线名单'],
  ['the same for a page that claims to be connected', true, 'cached', '已连接', '离线名单'],
  ['all of it elsewhere', false, 'cached', MISSED, MISSED],
  ['all of any other notice', true, 'cached', TASK, TASK],
])('says %s', (_, inHeader, mode, text, said) => {
  const pill = {
    textContent: '',
    className: 'm-state',
    classList: { contains: () => false },
    // Any object but null stands for a header, and then the label loses everything from ` · ` on.
    closest: () => (inHeader ? {} : null),
  }
  const page = { getElementById: () => pill } as unknown as Document
  // The label is the same in all rows, so `TASK` differs from it and stays whole.
  const connection = { now: () => ({ mode, label: MISSED }) }
  createStatePill(page, { connection } as unknown as Parameters<typeof createStatePill>[1]).show(text)
  expect(pill.textContent).toBe(said)
})
