import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { CLOUD_API } from '../../src/kit/cloud-api.ts'
import { schoolDb } from '../../stand-ins/cloud/ground/school-rows.ts'
import { addAthlete } from '../../stand-ins/cloud/training/athletes.ts'
import { startTeams } from '../../stand-ins/cloud/training/start-data.ts'
import { athletes, records, teamMembers, teams } from '../../stand-ins/cloud/training/tables.ts'
import { defaultOwner, otherSchool } from '../../stand-ins/owners.ts'
import { chooseLargeFile } from '../support/large-file.ts'
import { openPhone } from '../support/phone.ts'
import {
  linkByCode,
  openTraining,
  shownPage,
  type TrainingPhone,
  trainingPhone,
  vaultOpen,
} from '../support/training.ts'

const ROSTER = '/pages/roster/index'

/**
 * The last match is taken because pages that were left can stay in the document beneath the shown
 * one. `exact` matters for strings only; Playwright ignores it for a regular expression.
 */
const tap = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().tap()
const said = (page: Page, text: string | RegExp) => page.getByText(text).last().waitFor()
const fill = (page: Page, label: string, text: string) => page.getByLabel(label).fill(text)
/**
 * Reads the cloud's table and not the page, and returns every match, so a test can tell no
 * athlete, one and a duplicate apart.
 */
const named = ({ cloud }: TrainingPhone, name: string) =>
  cloud.withWorld(({ db }) => db(athletes).where((athlete) => athlete.name === name))

test('a new school pastes its list, founds the track team and checks it in', async () => {
  const phone = await trainingPhone()
  const { page, cloud } = phone
  // Both tables are emptied before the launch, so the page never gets to see the start data.
  cloud.withWorld(({ db }) => {
    db(athletes).removeWhere(() => true)
    db(teams).removeWhere(() => true)
  })
  await phone.launch(ROSTER)
  await vaultOpen(page)
  await tap(page, '添加学员')
  await tap(page, '批量导入名单')
  // Every fourth line, from 0 on, carries a class: 0 gives "初一1班 学生0 13.5" and 1 gives "学生1 13.5".
  // The summary expected below therefore shows a class for 学生0 but none for 学生1 and 学生2.
  const lines = Array.from({ length: 40 }, (_, at) => `${at % 4 ? '' : '初一1班 '}学生${at} 13.5`)
  await page.getByLabel('粘贴名单').fill(lines.join('\n'))
  await tap(page, '导入到短跑')
  await said(page, '共识别 40 名学生：学生0（初一1班）、学生1、学生2 等 40 人。')
  await tap(page, '确认导入')
  await said(page, '成功导入 40 名短跑学生')

  await phone.goTo('/pages/teams/index')
  await tap(page, '一键建田径队（40名学员全入队）')
  await tap(page, '创建')
  await said(page, '田径队已建好，40 人入队')
  await tap(page, '管理队伍')
  await tap(page, /^田径队 田径/)
  await tap(page, '去打卡')
  // Numbering starts at 0, so 学生39 is the fortieth and last athlete of the pasted list.
  await shownPage(page, '/pages/attendance/index').getByText('学生39').waitFor()
})

test('450 join in slices, and those of a refused slice stay ticked', async () => {
  const phone = await trainingPhone()
  const { page, cloud } = phone
  phone.expectError(/503/)
  cloud.withWorld(({ db, now }) => {
    const school = schoolDb(db, defaultOwner.workspaceId)
    for (let at = 0; at < 450; at++)
      addAthlete(school, now, { name: `新生${at}`, event: 'sprint', initialScore: 14 })
  })
  const slices: number[] = []
  await page.route('**/members', (route) => {
    // Counts attempts, not successes: a slice is noted before the cloud has seen it. The failure
    // is armed before `fallback` lets the request go on, so it hits the second slice itself.
    if (route.request().method() === 'POST') slices.push(route.request().postDataJSON().athleteIds.length)
    if (slices.length === 2) cloud.control.failNext(503, `/teams/${startTeams.track}/members`)
    return route.fallback()
  })
  await phone.launch(`/packages/teams/detail?id=${startTeams.track}`)
  await tap(page, '添加队员')
  await said(page, '新生449')
  // Clicks all the rows in one go inside the page, as 450 separate taps would each need a round
  // trip. The text filter leaves out athletes who are not called 新生.
  await page.locator('.tick', { hasText: '新生' }).evaluateAll((rows: HTMLElement[]) => {
    for (const row of rows) row.click()
  })
  await tap(page, '确认入队（450）')
  await said(page, '已确认 200 人，剩余勾选保留，请重试')
  await tap(page, '确认入队（250）')
  await said(page, '已确认入队 250 人')
  // The first run sends 200 that are accepted and 200 that are refused, and stops there. The 250
  // still ticked then go as 200 and 50.
  expect(slices).toEqual([200, 200, 200, 50])
  const members = cloud.withWorld(({ db }) =>
    db(teamMembers).where(({ teamId }) => teamId === startTeams.track),
  )
  // The team starts with 24 members. A total of 474 shows that the refused slice left nothing
  // behind and that nobody joined twice.
  expect(members).toHaveLength(24 + 450)
})

test('one athlete through a lost reply, another phone’s change and its deletion', async () => {
  const phone = await openTraining(ROSTER, { size: 'cheap' })
  const { page, cloud } = phone
  phone.expectError(/ERR_|409|410/)
  // Calls the cloud's API straight from the test, so the page keeps its older copy of the athlete.
  // The id is looked up by name at each call, which needs the athlete to be in the table by then.
  const onOtherPhone = (method: string, body?: object) =>
    fetch(`${cloud.origin}/api/athletes/${named(phone, '甲乙')[0]?.id}`, {
      method,
      headers: { authorization: `Bearer ${cloud.control.tokenFor()}` },
      body: body ? JSON.stringify(body) : null,
    })
  async function editScore(score: string) {
    await tap(page, /甲乙/)
    await tap(page, '编辑学员')
    // `getByLabel` matches part of a label, so the rest of this one, after the open bracket, can
    // be left out.
    await page.getByLabel('初始成绩（第一项').fill(score)
  }

  await tap(page, '单个添加学员')
  await page.getByLabel('姓名', { exact: true }).fill('甲乙')
  await page.getByLabel('初始成绩（第一项').fill('14')
  await tap(page, '200米')
  // Typed key by key, so the field also has to cope with the unfinished "31." on the way to 31.5;
  // `fill` would set the value in one step.
  await page.getByLabel('200米（秒）').pressSequentially('31.5')
  // The cloud carries out the add and only its answer is lost. The second tap must therefore be
  // recognised as the same submission, or the table would hold two athletes of this name.
  cloud.control.dropNextReply('/athletes')
  await tap(page, '保存学生')
  await said(page, '；输入已保留')
  await tap(page, '保存学生')
  await said(page, '已添加（上次提交已成功，未重复创建）')
  expect(named(phone, '甲乙')).toHaveLength(1)
  await page.getByLabel('搜索学生姓名或班级').fill('甲乙')
  await said(page, '31.50秒')

  await editScore('13')
  // The change comes after the form was opened and touches the class only, while the form changed
  // the score only.
  await onOtherPhone('PUT', { className: '初二4班' })
  await tap(page, '保存修改')
  await said(page, '班级：我填「未分班」 · 云端现为「初二4班」')
  await tap(page, '用我的修改覆盖')
  await said(page, '在训名册')
  // Overwriting settles just the field that was edited here: the score becomes 13, and the class
  // set on the other phone survives.
  expect(named(phone, '甲乙')).toMatchObject([{ className: '初二4班', initialScore: 13 }])

  await editScore('12')
  // Deleted while the form is open, so saving meets an athlete who no longer exists and must not
  // create a new one.
  await onOtherPhone('DELETE')
  await tap(page, '保存修改')
  await said(page, '甲乙 已在云端被删除（不可恢复）。没有自动重建')
  expect(named(phone, '甲乙')).toEqual([])
})

test('an add whose reply was lost does not bring back an athlete who has been deleted since', async () => {
  const phone = await openTraining(`${ROSTER}?add=1`)
  const { page, cloud } = phone
  phone.expectError(/ERR_|410/)
  await fill(page, '姓名', '甲乙')
  await fill(page, '初始成绩（第一项', '14')
  cloud.control.dropNextReply('/athletes')
  await tap(page, '保存学生')
  await said(page, '；输入已保留')
  // The first add did reach the cloud, so there is a row to delete. The repeated tap must report
  // that and leave the table empty.
  cloud.withWorld(({ db }) => db(athletes).removeWhere(({ name }) => name === '甲乙'))
  await tap(page, '保存学生')
  await said(page, '此前已提交成功但随后被删除')
  expect(named(phone, '甲乙')).toEqual([])
  // The earlier submission is settled by now, so this tap counts as a new add. The anchored
  // pattern below tells its plain message from the longer one for a repeated submission.
  await tap(page, '保存学生')
  await said(page, /^已添加$/)
  expect(named(phone, '甲乙')).toHaveLength(1)
})

test('a new test item is scored at once and graded by its line; out of reach the input stays', async () => {
  const phone = await openTraining('/packages/settings/index', { team: '田径队' })
  const { page, cloud } = phone
  await page.getByLabel('测试项名称').fill('折返冲刺')
  await tap(page, '添加测试项')
  await page.getByLabel('折返冲刺达标线').fill('5')
  // A generous line of 20 seconds, so that the 100 m result on the athlete's profile is graded 优秀
  // further down.
  await page.getByLabel('100米优秀线').fill('20')
  await phone.cutCloud(true)
  await tap(page, '保存达标线')
  await said(page, '网络连接失败')
  await phone.cutCloud(false)
  await tap(page, '保存达标线')
  await said(page, '已保存达标线')
  // Only the pass line was filled in, as 5, and the excellent line shows the same value after
  // saving.
  expect(await page.getByLabel('折返冲刺优秀线').inputValue()).toBe('5')
  await phone.goTo('/packages/athleteProfile/index?id=athlete-1')
  await shownPage(page).getByText('优秀', { exact: true }).waitFor()

  await phone.goTo('/pages/scores/index')
  await tap(page, /切换项目/)
  await tap(page, '折返冲刺⁺')
  await said(page, '折返冲刺 · 单位：秒')
  // The outer `entries()` adds the row number: row 0 gets 4.8 and row 1 gets 5.2. With both lines
  // at 5 seconds and less being better, 4.8 is excellent and 5.2 fails, with no grade in between.
  for (const [row, [time, grade]] of Object.entries({ '4.8': 'excellent', '5.2': 'fail' }).entries()) {
    await page.locator('.entry-row input').nth(row).fill(time)
    await page.locator(`.entry-row[data-grade="${grade}"]`).waitFor()
  }
  await tap(page, '保存折返冲刺成绩（2 项）')
  await said(page, '已录入 2 条 折返冲刺成绩')
  expect(cloud.withWorld(({ db }) => db(records).where(({ score }) => score === 4.8))).toHaveLength(1)
})

test('settings that could not be read take no edit until they are', async () => {
  const phone = await openTraining('/pages/training/index')
  const { page } = phone
  // The cloud is cut only after the app has opened on another page, so it is the reading of the
  // settings that fails and not the start.
  await phone.cutCloud(true)
  await phone.goTo('/packages/settings/index')
  await said(page, '设置未加载完整')
  expect(await page.getByLabel('100米优秀线').isDisabled()).toBe(true)
  await phone.cutCloud(false)
  await tap(page, /设置未加载完整/)
  // `fill` waits until the field can be edited, so this step passes only once the retry has read
  // the settings.
  await fill(page, '100米优秀线', '13')
})

test('sheets keep their byte-order mark, and a backup brings a deleted team back once', async () => {
  const phone = await openTraining('/pages/profile/index')
  const { page, cloud, app } = phone
  async function fromToolbox(entry: string) {
    await tap(page, '教练工具箱')
    await tap(page, entry)
  }
  async function chooserOfRestore() {
    // The wait for the chooser starts before the tap; the other way round, the event could fire
    // before anyone listens.
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), fromToolbox('数据恢复导入')])
    return chooser
  }

  await fromToolbox('导出签到表格')
  await tap(page, /^导出 .* 签到表格$/)
  await said(page, '文件已保存')
  await tap(page, '关闭')
  await fromToolbox('数据备份导出')
  await expect.poll(() => app.files.taken.length).toBe(2)
  // Files come in the order in which they were saved, the sheet first. The empty buffer only
  // satisfies the type, as the poll above has made sure of two files.
  const [sheet, backup = Buffer.alloc(0)] = app.files.taken.map(({ bytes }) => bytes)
  // Decoding a buffer keeps the byte-order mark, so it can be checked here. Spreadsheet programs
  // such as Excel use it to recognise UTF-8.
  expect(sheet?.toString()).toMatch(/^\uFEFF姓名,班级/)

  const chooser = await chooserOfRestore()
  // One byte more than 12 MB: 12 × 1,048,576 + 1. The check on `/import` below shows that the file
  // is refused on the phone, before anything is sent.
  await chooser.element().evaluate(chooseLargeFile, { name: 'backup.json', size: 12_582_913 })
  await said(page, '备份超过12 MB，请缩小范围')
  expect(cloud.heard.filter(({ path }) => path.startsWith('/import'))).toEqual([])

  cloud.withWorld(({ db }) => db(teams).remove(startTeams.basketball))
  // The same backup is restored twice. The first run adds the one team removed above, the second
  // finds everything there and changes nothing.
  for (const outcome of [/新增 1 条/, /全部 \d+ 条已存在，未改动/]) {
    const file = { name: 'backup.json', mimeType: 'application/json', buffer: backup }
    await (await chooserOfRestore()).setFiles(file)
    await tap(page, '恢复')
    await said(page, outcome)
  }
  expect(cloud.withWorld(({ db }) => db(teams).all())).toHaveLength(3)
})

/**
 * Keeps each write from reaching the cloud and leaves it unanswered until the test fulfils it. The
 * returned array is filled as calls arrive, so callers poll its length.
 */
async function holdWrites(page: Page): Promise<Route[]> {
  const held: Route[] = []
  await page.route(`${CLOUD_API}/api/**`, (call) => {
    // Reads go on as usual, and so do the account calls, which the phone needs in order to link
    // again while a write is held.
    const isWrite = call.request().method() !== 'GET' && !call.request().url().includes('/app-account/')
    return isWrite ? held.push(call) : call.fallback()
  })
  return held
}

/** Resolves once the page has had the reply and drawn what it makes of it. */
async function answerLate(page: Page, call: Route | undefined, data: object): Promise<void> {
  // This answer does not come from the cloud, so it has to bring its own header that lets a page
  // of another origin read it.
  await call?.fulfill({ json: { success: true, data }, headers: { 'access-control-allow-origin': '*' } })
  await (await call?.request().response())?.finished()
  // The first frame callback runs before that frame is painted; the second runs only when the next
  // frame is due, after the page has had its chance to draw.
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))))
}

/**
 * Maps a route to the steps that make its page send one write. The test counts on exactly one, and
 * looks afterwards for the names typed here, so a new entry should type one of those.
 */
const WRITES: Record<string, (page: Page) => Promise<void>> = {
  '/pages/teams/index': async (page) => {
    await tap(page, '新建队伍')
    await fill(page, '队名', '迟来的名字')
    await tap(page, '排球')
    await tap(page, '创建队伍')
  },
  [`${ROSTER}?add=1`]: async (page) => {
    await fill(page, '姓名', '甲乙')
    await fill(page, '初始成绩（第一项', '14')
    await tap(page, '200米')
    await fill(page, '200米（秒）', '31')
    await tap(page, '保存学生')
  },
  [`/packages/teams/detail?id=${startTeams.basketball}`]: (page) => tap(page, '中锋'),
  '/packages/athleteProfile/index?id=athlete-1': async (page) => {
    await tap(page, '编辑')
    await tap(page, '保存')
  },
  '/packages/settings/index': (page) => tap(page, '保存时间表'),
  '/packages/school/manage': (page) => tap(page, '生成邀请码'),
  '/pages/profile/index': async (page) => {
    await tap(page, defaultOwner.teacherName)
    await fill(page, '教练昵称', '迟来的名字')
    await tap(page, '保存')
  },
}

test.each(Object.entries(WRITES))(
  '%s drops a reply that comes after a change of school',
  async (route, write) => {
    const phone = await openTraining(route)
    const { page, cloud, app } = phone
    // The covered page asks the other school for its team or athlete, in vain.
    phone.expectError(/401|404/)
    // Holding starts once the page is open, so that only the write made below is counted.
    const held = await holdWrites(page)
    await write(page)
    await expect.poll(() => held.length).toBe(1)

    // The page learns of the other school when its session ends and it links again.
    app.set('otherSchool')
    cloud.control.expireSessions('pages')
    await phone.goTo('/packages/teamManager/index')
    await page.waitForFunction(
      (id) => localStorage.getItem('currentSchoolId')?.includes(id),
      otherSchool.workspaceId,
    )
    await vaultOpen(page)
    await said(page, '还没有队伍')
    // One body serves all the routes: the pages differ in whether they would use an id, a name or
    // an invitation code.
    await answerLate(page, held[0], { id: 'athlete-1', name: '迟来的名字', code: 'ABCDEF' })
    expect(await page.locator('.training-toast').innerText()).toBe('')
    // Takes the text of the whole document, covered pages included, and the local storage, so a
    // trace of the old school is found even where the coach would not see it.
    expect(await page.evaluate(() => document.body.textContent + JSON.stringify(localStorage))).not.toMatch(
      /甲乙|迟来的名字|ABCDEF/,
    )
    // Still one: the late answer did not set off a further write.
    expect(held).toHaveLength(1)
  },
)

test('in a browser a coach founds a school, and a founding answered after a change of school moves nobody', async () => {
  const phone = await openPhone({ as: 'browser', insecure: false, cloud: true, size: 'cheap' })
  const { page } = phone
  const schoolNow = () => page.evaluate(() => localStorage.getItem('currentSchoolId'))
  async function found(name: string) {
    // Only the part after `#` changes, so the app moves to the page without being loaded again.
    await page.evaluate(() => location.assign('#/packages/school/index'))
    await fill(page, '学校名称', name)
    await tap(page, '创建学校')
  }
  await phone.open('/training/index.html#/packages/appLink/index?role=teacher')
  await linkByCode(phone, defaultOwner)
  await shownPage(page, '/pages/training/index').waitFor()

  // Nothing is held yet, so this founding goes through and moves the coach to the new school.
  await found('新校')
  await shownPage(page, '/pages/attendance/index').waitFor()
  expect(await schoolNow()).not.toContain(defaultOwner.workspaceId)

  const held = await holdWrites(page)
  await found('迟来的学校')
  await expect.poll(() => held.length).toBe(1)
  // While the second founding is still unanswered, the coach goes back to the first school; the
  // late answer must not move the phone away from it.
  await page.getByRole('button', { name: '进入', exact: true }).first().tap()
  await expect.poll(schoolNow).toContain(defaultOwner.workspaceId)
  await answerLate(page, held[0], { school: { id: 'late', name: '迟来的学校' } })
  expect(await schoolNow()).toContain(defaultOwner.workspaceId)
})
