/*
 * Tests the backup, class and staff rules by calling the routes of a test cloud, as a client
 * would. Each test starts a cloud of its own. Calls without extra headers act for the home school,
 * while the others name a new school or carry a colleague's token.
 */
import { expect, test } from 'vitest'
import { readBackup } from '../../../../src/training/page-kit/backup/backup-file.ts'
import { defaultOwner, otherSchool, otherTeacher } from '../../../owners.ts'
import { bearer, testCloud } from '../../testing.ts'

const home = defaultOwner.workspaceId

test('a backup has the shape that the phone accepts, and cannot take over the rows of another school', async () => {
  const cloud = await testCloud()
  const { data: backup } = await cloud.call<object>('GET /export?business=complete')
  // The reader is the one from the client's own source, and it must give the file back with
  // nothing lost or altered.
  expect(readBackup(JSON.stringify(backup), home)).toEqual(backup)

  const { data } = await cloud.call<{ school: { id: string } }>('POST /schools', { name: '新校' })
  const atNewSchool = { 'x-school-id': data.school.id }
  expect(await cloud.call('POST /import/complete', backup, atNewSchool)).toMatchObject({ status: 422 })
  // With the school id taken out, the first check no longer stops the file. Its row ids still
  // belong to the home school, whose three teams must stay there.
  await cloud.call('POST /import/complete', { ...backup, schoolId: undefined }, atNewSchool)
  expect((await cloud.call('GET /teams')).data).toHaveLength(3)
})

test('a renamed class takes its athletes along; a deleted one leaves them their text', async () => {
  const cloud = await testCloud()
  const firstClass = async () =>
    (await cloud.call<{ className: string }[]>('GET /athletes')).data[0]?.className
  await cloud.call('PUT /classes/class-1', { name: '五(3)班' })
  // The deletion comes after the rename, so the last line tests both: the new name reached the
  // athlete and outlived the entry.
  await cloud.call('DELETE /classes/class-1')
  expect(await firstClass()).toBe('五(3)班')
})

test.each([
  ['member', 'PUT /athletes/athlete-1', { status: 'injured' }],
  ['member', `POST /schools/${home}/invite`, {}],
  ['member', 'POST /teams', { name: '二队', sport: 'track' }],
  ['admin', `DELETE /schools/${home}/members/${defaultOwner.accountId}`, {}],
  ['admin', `POST /schools/${otherSchool.workspaceId}/invite`, {}],
  ['viewer', 'PUT /athletes/athlete-1', { coachComment: '好' }],
  ['viewer', 'POST /import', { athletes: [] }],
])('a %s is refused: %s', async (role, address, body) => {
  const cloud = await testCloud()
  // Only an owner may set roles, so this call has to act as the owner before the colleague tries
  // the address.
  await cloud.call(`POST /schools/${home}/members/${otherTeacher.accountId}`, { role })
  const colleague = bearer(cloud.control.tokenFor(otherTeacher))
  expect(await cloud.call(address, body, colleague)).toMatchObject({ status: 403 })
})
