/*
 * Drives the team page against the training cloud and makes that cloud misbehave. Each test starts
 * from coachOfTwenty, which cuts one team to 20 and empties the marks and results; then
 * cloud.control fails requests, drops a reply or expires sessions, or the tables are edited
 * directly. The outcome is read from the notices on the page and, for attendance and results, from
 * the rows that the cloud holds afterwards.
 */
import { expect, test } from 'vitest'
import { cloudDay, DAY_MS } from '../../src/kit/time/cloud-days.ts'
import { sessions } from '../../stand-ins/cloud/accounts/sessions.ts'
import { athletes, marks, records, teamMembers } from '../../stand-ins/cloud/training/tables.ts'
import { answer, says } from '../support/fitness.ts'
import { openPhone } from '../support/phone.ts'
import { cell, enter, listed, press, SLOW } from '../support/team-page.ts'

/** The app, with no computer paired, and a team of 20 whose last two are injured. */
async function coachOfTwenty() {
  const phone = await openPhone({ as: 'app', size: 'cheap' })
  // The tests below make requests fail on purpose, and the browser reports those as errors that
  // would otherwise fail the test.
  phone.expectError(/Failed to load resource/)
  const team = phone.cloud.withWorld(({ db }) => {
    const rows = db(teamMembers).where(({ teamId }) => teamId === 'team-track')
    for (const { id } of rows.slice(20)) db(teamMembers).remove(id)
    db(marks).removeWhere(() => true)
    db(records).removeWhere(() => true)
    return rows.slice(0, 20).flatMap(({ athleteId }, at) => {
      const athlete = db(athletes).get(athleteId)
      // Places 0 to 17 are active, 18 and 19 injured, so 18 can be present.
      return athlete ? [db(athletes).put({ ...athlete, status: at < 18 ? 'active' : 'injured' })] : []
    })
  })
  // With no further key the app leads on to the training application.
  return { ...phone, team, openTeam: () => phone.open('team.html?team=team-track&from=scenario') }
}

test('attendance adds only who is not recorded or injured, keeps its day, and a correction stands', async () => {
  const { page, cloud, team, openTeam, screenshot } = await coachOfTwenty()
  const stored = () => cloud.withWorld(({ db }) => db(marks).all())
  const sent: string[] = []
  page.on('request', (request) => sent.push(request.postData() ?? ''))
  const today = cloudDay(Date.now())
  // The start of today at UTC+8, whatever the zone of the machine that runs the test.
  const midnight = Date.parse(`${today}T00:00:00+08:00`)
  cloud.withWorld(({ db }) => {
    for (const { id, schoolId } of team.slice(0, 3)) {
      db(marks).add({
        schoolId,
        athleteId: id,
        date: today,
        session: 'morning',
        status: 'late',
        checkInTime: midnight,
      })
    }
  })
  await openTeam()
  await page.getByLabel('选择考勤课次').selectOption('morning')
  await screenshot('team-cloud')
  await page.locator('#sub').tap()
  await answer(page, '确认全员到齐并提交')
  await says(page, '已到 15 人（另 3 人云端当天已有记录，未覆盖）')
  // 18 active athletes less the 3 recorded beforehand gives 15; had the late ones been
  // overwritten, it would be 18.
  expect(stored().filter(({ status }) => status === 'on_time')).toHaveLength(15)

  // The tap falls at 23:50 and the send at 00:10, so the marks must keep the day on which they
  // were begun.
  await page.clock.setFixedTime(midnight - 10 * 60_000)
  await cell(page, 0).tap()
  await page.clock.setFixedTime(midnight + 10 * 60_000)
  cloud.control.failNext(503, '/attendance/batch-session-v2')
  await page.locator('#sub').tap()
  await says(page, '提交失败：')
  // Turns the mark from the failed request into a leave; the next send must carry this correction,
  // not the old mark.
  await cell(page, 0).tap()
  await page.getByLabel('原因').fill('家里有事')
  await press(page, '确认请假')
  await page.getByRole('button', { name: '重试原考勤请求' }).waitFor()
  await page.locator('#sub').tap()
  await says(page, '已到 17 人、异常 1 人')
  const yesterday = stored().filter(({ date }) => date === cloudDay(midnight - DAY_MS))
  // 18 rows, one of them a leave: the retry neither doubled anyone nor lost the correction.
  expect([yesterday.length, yesterday.filter(({ status }) => status === 'leave').length]).toEqual([18, 1])
  expect(await page.getByRole('button', { name: '重试原考勤请求' }).count()).toBe(0)
  // The status goes to the cloud, the typed reason does not.
  expect([sent.join().includes('"leave"'), sent.join().includes('家里有事')]).toEqual([true, false])
})

test('results stand once after a lost reply, and come back after an expired session', async () => {
  const { page, cloud, openTeam } = await coachOfTwenty()
  await openTeam()
  await press(page, '成绩速记')
  for (const at of [0, 1, 2]) await enter(page, at, `14.${at}`)
  // Without a reply the page can't tell whether the results arrived, so it has to keep them and
  // send them again.
  cloud.control.dropNextReply()
  await page.locator('#sub').tap()
  await says(page, '提交失败：请检查网络后重试')
  await enter(page, 3, '14.3')

  cloud.control.expireSessions('pages')
  await page.locator('#sub').tap()
  await says(page, '云端登录已过期，页面已重新连接')
  expect(await listed(page)).toHaveLength(4)
  await page.locator('#sub').tap()
  await expect.poll(() => listed(page), SLOW).toEqual([])
  // Four rows for four results; a batch booked a second time would add more.
  expect(cloud.withWorld(({ db }) => db(records).all()).map(({ score }) => score)).toEqual([
    14, 14.1, 14.2, 14.3,
  ])
})

test('a cloud that fails gives a card to try again, and later the roster that the tab has kept', async () => {
  const { page, cloud, openTeam, screenshot } = await coachOfTwenty()
  cloud.control.failNext(503, '/teams')
  await openTeam()
  await says(page, '云端连接失败')
  await screenshot('team-cloud-failure')
  await press(page, '重新连接')
  await says(page, '云端已连')

  // The same failure as before, but the teams have been loaded once by now, so a kept roster can
  // stand in for the card.
  cloud.control.failNext(503, '/teams')
  await page.reload()
  await says(page, '离线名单')
  await says(page, '当前使用缓存名单')
  await screenshot('team-cloud-cached')
  await cell(page, 0).tap()
  await page.locator('#sub').tap()
  await says(page, '已到 17 人、异常 1 人')
})

test('a session of the school before gives way to a new one; one that never fits ends in a card, not in reloads', async () => {
  const { page, app, cloud, openTeam } = await coachOfTwenty()
  await openTeam()
  await says(page, '田径')
  await page.goto('about:blank')
  app.set('otherSchool')
  await openTeam()
  await says(page, '当前学校暂无训练队')

  cloud.withWorld(({ db }) => {
    for (const session of db(sessions).all()) db(sessions).put({ ...session, schoolId: 's1' })
  })
  await page.evaluate(() => localStorage.removeItem('pe-teacher-session'))
  await openTeam()
  await says(page, '账号或学校已切换')
})
