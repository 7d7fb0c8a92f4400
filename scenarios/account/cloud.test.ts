/*
 * Calls the team cloud's client directly in a page and compares its answers with the rows in the
 * cloud's tables. It covers what happens when a batch is written but its reply is lost, so that
 * the sender has to repeat it. The same steps run in the app and in a browser, which differ in how
 * they obtain a session. A last test covers the update card.
 */
import { expect, test } from 'vitest'
import type { TeamCloud } from '../../src/pe/team-cloud/create-team-cloud.ts'
import { marks, records } from '../../stand-ins/cloud/training/tables.ts'
import { trialAccess } from '../../stand-ins/owners.ts'
import { openPhone } from '../support/phone.ts'

declare const PE_TEAM_CLOUD: TeamCloud

test.each(['app', 'browser'] as const)(
  'in the %s, marks and results whose reply is lost stand once',
  async (as) => {
    const { page, cloud, open, expectError } = await openPhone({ as, cloud: true })
    // The dropped replies show up as failed loads in the browser, so they are announced here.
    expectError(/Failed to load resource.*cloud\.invalid/)
    await open('about.html')
    await page.addScriptTag({ url: 'team-cloud.js' })
    const { otherTeacherPhone: phone, password } = trialAccess
    if (as === 'app') await page.evaluate(() => PE_TEAM_CLOUD.acquireNativeSession())
    else
      await page.evaluate((who) => PE_TEAM_CLOUD.loginWithPassword(who.phone, who.password), {
        phone,
        password,
      })

    const { teams } = await page.evaluate(() => PE_TEAM_CLOUD.loadTeamConfig())
    const ids = teams.members
      .filter(({ team_id }) => team_id === 'team-track')
      .map(({ member_id }) => member_id)
    // Turns a failure into a value: the error's code if it has one, otherwise 'lost'. The
    // operation id is chosen by the caller, so a test can repeat a batch under the same id.
    const mark = (opId: string, status: string, athleteIds = ids) =>
      page.evaluate(
        ([id, items]) =>
          PE_TEAM_CLOUD.submitAttendanceBatch(items, id, { session: 'morning' }).catch(
            ({ code }) => code ?? 'lost',
          ),
        [opId, athleteIds.map((athleteId) => ({ athleteId, status }))] as const,
      )
    const statuses = () => cloud.withWorld(({ db }) => db(marks).all()).map(({ status }) => status)

    cloud.control.actOlder(true)
    // An older cloud that can't handle sessions must refuse the batch before any mark is written.
    expect([await mark('all', 'on_time'), statuses()]).toEqual(['ATTENDANCE_SESSION_UNSUPPORTED', []])
    cloud.control.actOlder(false)
    cloud.control.dropNextReply()
    // The marks are stored although the sender hears nothing.
    expect(await mark('all', 'on_time')).toBe('lost')
    await mark('correction', 'late', ids.slice(0, 1))
    // The repeat is recognised by its id and answered as replayed, without being applied again.
    // The correction made in between therefore stands: one 'late' and 23 'on_time' make 24.
    expect(await mark('all', 'on_time')).toMatchObject({ count: 24, replayed: true, sessionAck: true })
    expect(statuses()).toEqual(['late', ...Array(23).fill('on_time')])

    const results = ids.map((athleteId) => ({
      athleteId,
      score: 31.5,
      event: '400m',
      clientRecordId: `of-${athleteId}`,
    }))
    const submit = (opId: string) =>
      page.evaluate(([id, items]) => PE_TEAM_CLOUD.submitRecordsBatch(items, id).catch(() => 'lost'), [
        opId,
        results,
      ] as const)
    cloud.control.dropNextReply()
    expect(await submit('heat')).toBe('lost')
    expect(await submit('heat')).toMatchObject({ count: 24, replayed: true })
    // A new operation id isn't recognised as a repeat, yet the same 24 rows are found to exist and
    // are skipped. The table ends with 24 rows after three submissions.
    expect(await submit('heat-again')).toMatchObject({ count: 0, skipped: 24 })
    expect(cloud.withWorld(({ db }) => db(records).where(({ event }) => event === '400m'))).toHaveLength(24)
  },
)

test('the About card offers the newer version that the cloud tells of', async () => {
  const { page, open } = await openPhone({ as: 'app' })
  await open('about.html')
  await page.getByRole('button', { name: '检查更新' }).tap()
  await page.getByText('有新版本 v1.1.0').waitFor()
  expect(await page.getByRole('link', { name: '下载安装包' }).getAttribute('href')).toMatch(/\.apk$/)
})
