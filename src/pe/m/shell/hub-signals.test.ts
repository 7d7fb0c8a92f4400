/*
 * Checks that `followHub` passes on only real changes, by recording what an effect draws while hub
 * events arrive.
 */
import { effect } from '@preact/signals'
import { expect, test } from 'vitest'
import { testPhone } from '../../../kit/env/test-env.ts'
import type { Connection } from '../hub/records.ts'
import { followHub } from './hub-signals.ts'

test('follows connection and queue, and draws nothing for old news', () => {
  const { page } = testPhone().openTab().env
  let now: Connection = { mode: 'connecting', label: '连接中' }
  // Each call hands out a new object, so equality of reference could not show that nothing
  // changed.
  const state = followHub(page, { connection: () => ({ ...now }), queueCount: () => 2 })
  const drawn: string[] = []
  effect(() => void drawn.push(`${state.connection.value.label} ${state.queueCount.value}`))
  page.emit('pe-m-hub', { kind: 'connection', n: 0, queue: 2 })
  now = { mode: 'connected', label: '已连接电脑' }
  page.emit('pe-m-hub', { kind: 'connection', n: 0, queue: 2 })
  // The count comes from the event, not from `queueCount()`, which still says 2.
  page.emit('pe-m-hub', { kind: 'sent', n: 2, queue: 0 })
  state.stop()
  // Comes after `stop`, so it adds no fourth entry.
  page.emit('pe-m-hub', { kind: 'queued', n: 1, queue: 1 })
  expect(drawn).toEqual(['连接中 2', '已连接电脑 2', '已连接电脑 0'])
})
