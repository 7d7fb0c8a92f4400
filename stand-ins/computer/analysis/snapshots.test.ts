/*
 * Plays the whole way of a snapshot, from a started computer over the phone app's bridge to the
 * code that accepts replies on the phone. The device is listed, approved and listed again before
 * anything can be read with it. The same books are then fetched as the desk's file, which has to
 * cover every business without giving away private details.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { AnalysisFeed } from '../../../src/pe/analysis/feed/feed.ts'
import { acceptDevices, acceptSnapshot } from '../../../src/pe/m/pages/analysis/computer/replies.ts'
import { createAccount } from '../../phone-app/account.ts'
import { createAnalysisHistory } from '../../phone-app/analysis-history.ts'
import { approveWaiting, createDeviceApproval } from '../../phone-app/device-approval.ts'
import { startComputer } from '../index.ts'

test('the app reads a snapshot that the phone accepts, and the file holds everything but what is private', async () => {
  const computer = await startComputer()
  onTestFinished(() => computer.close())
  const account = createAccount('teacher')
  const deviceApproval = createDeviceApproval(account)
  const bridge = createAnalysisHistory({
    account,
    deviceApproval,
    network: () => ({ addresses: [], hosts: { '192.168.1.50': '127.0.0.1' } }),
  })
  // Nothing is approved yet, so the list is empty. The approval has to come between the two calls,
  // as the second supplies the device that the read needs.
  expect(acceptDevices(bridge('devices', {}))).toEqual([])
  approveWaiting(deviceApproval)
  const [approved] = acceptDevices(bridge('devices', {}))

  computer.control.chooseAnalysisScope('entrance')
  const reply = await bridge('read', {
    ...approved,
    address: computer.origin.replace('127.0.0.1', '192.168.1.50'),
  })
  const lease = { ...account.requireIdentity(), key: '', revision: 0, check: () => true as const }
  const { feed } = acceptSnapshot(reply, lease, Date.now())
  // Comparing sets also fails on an empty list of records, so at least one record must have
  // arrived with a numeric total.
  expect(new Set(feed.entrance.records.map(({ total }) => typeof total))).toEqual(new Set(['number']))
  expect(feed.fitness.batches).toEqual([])
  // Only the account differs from the lease accepted above, so the refusal comes from that alone.
  expect(() => acceptSnapshot(reply, { ...lease, accountId: 'a2' }, Date.now())).toThrow(
    '账号、学校或有效期不符',
  )

  const text = await (await fetch(`${computer.deskAddress}analysis-feed.json`)).text()
  const { fitness, final, entrance, team }: AnalysisFeed = JSON.parse(text)
  expect([fitness, final, entrance, team].map(({ incomplete }) => incomplete)).toEqual([
    false,
    false,
    false,
    false,
  ])
  expect(fitness.batches[1]?.records[0]?.total?.single?.grade).toBeDefined()
  const { student_number, guardian_phone } = computer.school.students.at(-1) ?? {}
  // The quotes make the student number match only as a whole JSON string, not as digits inside a
  // longer value.
  expect(text).not.toMatch(new RegExp(`"${student_number}"|${guardian_phone}|感冒`))
})
