/*
 * Works the training desk inside the workbench as a coach would, with replies lost, calls refused
 * and accounts changed along the way. One test follows scores from entry to export, the other a
 * batch that could not be sent. `hands` gives both the same few gestures and a look at the cloud's
 * records. The thread through both is that a batch is booked once, at the school it was entered
 * for, however often it is sent.
 */
import { text as textOf } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { schoolDb } from '../../stand-ins/cloud/ground/school-rows.ts'
import { addAthlete } from '../../stand-ins/cloud/training/athletes.ts'
import { records, teams } from '../../stand-ins/cloud/training/tables.ts'
import { defaultOwner, otherSchool } from '../../stand-ins/owners.ts'
import { newWorkbench, type Workbench } from '../support/workbench.ts'

/**
 * Ten names, as the string is spread into its eight characters. The first would be a formula in a
 * spreadsheet and the second markup in a web page, which puts the two exports to the test.
 */
const NEWCOMERS = ['=1+1', '<b>甲', ...'乙丙丁戊己庚辛壬']

function hands({ tab, page, cloud }: Workbench) {
  const press = (name: string) => tab.getByRole('button', { name, exact: true }).first().click()
  return {
    press,
    see: (text: string) => tab.getByText(text).first().waitFor(),
    goTo: (view: string) => tab.getByRole('navigation').getByRole('button', { name: view }).click(),
    type: (name: string, text: string) => tab.getByLabel(`${name} 本次成绩`).fill(text),
    // Rows without a `clientRecordId` are left out, so the count covers what was sent with an
    // identifier of its own.
    entered: () =>
      cloud.withWorld(({ db }) => db(records).where(({ clientRecordId }) => clientRecordId !== null)),
    async download(name: string) {
      // The wait for the download is set up together with the press; begun afterwards, it could
      // miss the file.
      const [file] = await Promise.all([page.waitForEvent('download'), press(name)])
      return textOf(await file.createReadStream())
    },
  }
}

test('a coach builds a team, enters scores over a lost reply, revokes one and exports the rest', async () => {
  const workbench = await newWorkbench()
  const { tab, cloud, computer } = workbench
  const { press, see, goTo, type, entered, download } = hands(workbench)
  workbench.expectError(/ERR_CONNECTION_RESET|422/)
  cloud.withWorld(({ db, now }) => {
    const school = schoolDb(db, defaultOwner.workspaceId)
    for (const name of NEWCOMERS)
      addAthlete(school, now, { name, className: '新生班', event: 'sprint', initialScore: 15 })
  })
  await workbench.open()
  await see('24 名队员')

  await goTo('队伍管理')
  await press('新建队伍')
  await tab.getByLabel('队伍名称').fill('新苗队')
  await press('创建队伍')
  await see('当前队伍还没有队员')
  await press('加入队员')
  await tab.getByLabel('搜索姓名或班级').fill('新生班')
  await expect.poll(() => tab.getByRole('checkbox').count()).toBe(10)
  for (const box of await tab.getByRole('checkbox').all()) await box.check()
  await press('加入 10 人')
  await tab.locator('.desk-lanes > div', { hasText: '壬' }).getByRole('button').click()
  await press('确定')
  await see('田径 · 9 人')
  expect(await tab.getByRole('button', { name: '移出' }).count()).toBe(9)

  await goTo('成绩台账')
  await press('批量录成绩')
  await type('=1+1', '14.2')
  await type('<b>甲', '13.95')
  // One impossible score makes the cloud refuse the whole batch, so the two good ones are not
  // booked either. They stay in the form, and just this field is typed again.
  await type('乙', '-15')
  await press('保存成绩')
  await see('云端明确拒收，本批未入账。')
  await type('乙', '15')
  // The batch is booked but the answer is lost. The fields are locked so that the retry sends the
  // same content, and the result is 3 records and not 6.
  cloud.control.dropNextReply('/records/batch')
  await press('保存成绩')
  await see('原提交结果待核对，输入已保留。')
  expect(await tab.getByLabel('乙 本次成绩').isDisabled()).toBe(true)
  await press('原样重试')
  await see('共 3 条')
  expect(entered()).toHaveLength(3)
  expect(await tab.locator('.desk-nav .m-num').count()).toBe(0)

  // 15.00 is the score of 乙, so the other two are left for the exports.
  await tab.getByRole('button', { name: '15.00' }).click()
  await press('撤销本条')
  await press('确认撤销')
  await see('共 2 条')
  const csv = await download('导出 CSV')
  // Drops the first column and compares the next four. The apostrophe before `=1+1` makes a
  // spreadsheet take it as text; the markup may stay, as it means nothing in a CSV file.
  expect(csv.split('\r\n').map((line) => line.split(',').slice(1, 5).join())).toEqual(
    expect.arrayContaining(["'=1+1,新生班,100米,14.2", '<b>甲,新生班,100米,13.95']),
  )
  await goTo('成长分析')
  await see('数值越小越好')
  expect(await download('导出成长报告')).toContain('<td>&lt;b&gt;甲</td><td>新生班</td><td>13.95秒</td>')

  await goTo('队伍管理')
  await press('新建队伍')
  await tab.getByLabel('队伍名称').fill('二队')
  // The account changes while the form is open. 二队 must not be created at the other school, whose
  // page still says that it has no team.
  computer.control.signIn(otherSchool)
  await press('创建队伍')
  await see('还没有运动队')
  await press('取消')
  await press('关闭训练')
  await workbench.page.getByText('没有打开的标签').waitFor()
})

test('a batch that never left waits in the sync centre over a reload, and only at its own school', async () => {
  const workbench = await newWorkbench()
  const { tab, cloud, computer } = workbench
  const { press, see, goTo, type, entered } = hands(workbench)
  workbench.expectError(/503|ERR_CONNECTION_RESET/)
  cloud.withWorld(({ db }) => {
    // Gives the other school a team of its own, so its page can be told from the first school's.
    schoolDb(
      db,
      otherSchool.workspaceId,
    )(teams).add({ name: '河湾足球队', sport: 'football', description: '' })
  })
  await workbench.open()
  await see('24 名队员')
  await press('批量录成绩')
  await type('王浩宇', '14.2')
  // Escape must not throw away the typed score, which the save below still sends.
  await workbench.page.keyboard.press('Escape')
  cloud.control.failNext(503, '/records/batch')
  await press('保存成绩')
  await press('稍后核对')
  await see('批量成绩 · 1 条')

  await goTo('成绩台账')
  cloud.control.dropNextReply('/records')
  await press('刷新数据')
  await see('网络连接失败')
  const ledgerReads = () => cloud.heard.filter(({ path }) => path === '/records').length
  const readsBefore = ledgerReads()
  // Holds back the answer to the retry for 1.5 seconds. The test waits until the cloud has heard
  // the request and then changes the account, so the first school's records arrive when the second
  // school is already signed in. Nothing of them may show.
  cloud.control.delayReplies(1500)
  await press('重试')
  await expect.poll(ledgerReads).toBeGreaterThan(readsBefore)
  computer.control.signIn(otherSchool)
  cloud.control.delayReplies(0)
  await see('河湾足球队 · 足球')
  await see('没有符合条件的成绩')
  await goTo('同步中心')
  await see('本机没有待确认成绩')
  expect(await tab.locator('body').textContent()).not.toMatch(/田径队|王浩宇/)

  computer.control.signIn(defaultOwner)
  // The waiting batch is still there when its own teacher returns, and the retry books it as
  // exactly one record.
  await workbench.open()
  await goTo('同步中心')
  await press('原样重试')
  await see('本机没有待确认成绩')
  expect(entered()).toMatchObject([{ score: 14.2, event: '100m' }])

  await goTo('成绩台账')
  await press('批量录成绩')
  await type('王浩宇', '14.1')
  // The score was typed under the first account and saved under the second. It goes to neither
  // school but waits in the sync centre until the first teacher is back.
  computer.control.signIn(otherSchool)
  await press('保存成绩')
  await see('河湾足球队 · 足球')
  computer.control.signIn(defaultOwner)
  await workbench.open()
  await goTo('同步中心')
  await see('批量成绩 · 1 条')

  await press('刷新数据')
  await see('刷新数据')
  // With nobody signed in, the next refresh has to say that the account is gone and offer the way
  // back.
  computer.control.signIn(null)
  await press('刷新数据')
  await see('教师账号已退出或已过期')
  await press('返回账号')
  await workbench.page.getByText('没有打开的标签').waitFor()
})
