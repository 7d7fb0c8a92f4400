/*
 * Plays the after-school part, where a teacher's phone and a parent's phone meet in one cloud. The
 * teacher founds a team, takes its attendance and invites a parent; the code read from her screen
 * lets the parent register, bind the child and ask for leave. The teacher then approves, and the
 * object returned to the caller lets the parent look for the answer. The order matters, since each
 * step uses what an earlier one left in the cloud.
 */
import { expect } from 'vitest'
import { cloudDay } from '../../src/kit/time/cloud-days.ts'
import { teams } from '../../stand-ins/cloud/training/tables.ts'
import { register } from '../support/account.ts'
import type { Phone } from '../support/phone.ts'
import { shownPage, trainingPhone, vaultOpen } from '../support/training.ts'
import { PATIENCE, personWith, type Teacher } from './teacher.ts'

/**
 * Students are imported first and then taken into the team; both messages must give the full
 * number, so a dropped name stops the scenario here.
 */
export async function foundTeam(teacher: Teacher, students: readonly string[]): Promise<void> {
  await openTrainingTab(teacher, '队伍')
  await teacher.tap(/^全部学员/)
  await teacher.tap(/^添加学员$/)
  await teacher.tap('批量导入名单')
  await teacher.page.getByLabel('② 班级').fill('五年级3班')
  await teacher.page.getByLabel('粘贴名单').fill(students.join('\n'))
  await teacher.tap('导入到短跑')
  await teacher.tap('确认导入')
  await teacher.see(`成功导入 ${students.length} 名`)
  await teacher.tap('返回队伍')
  await teacher.tap(/^一键建田径队/)
  await teacher.tap(/^创建$/)
  await teacher.see(`田径队已建好，${students.length} 人入队`)
  await teacher.goTo('工作台')
  await teacher.see('今天先做')
}

/** Takes it on the team page, and finds it in the training application and among the home page's records. */
export async function takeAttendance(teacher: Teacher, { absent }: { absent: string }): Promise<void> {
  const { phone, page } = teacher
  // Takes the last team in the table, so the team meant must be the latest one founded.
  const team = phone.cloud.withWorld(({ db }) => db(teams).all().at(-1))
  // In the app no tap leads to this page, and without a further key its address leads on to the check-in.
  await phone.open(`team.html?team=${team?.id}&from=scenario`)
  await page.getByLabel('选择考勤课次').selectOption('morning')
  await teacher.tap(absent)
  await teacher.tap(/^提交考勤/)
  // The numbers are fixed: the team must have three students, of whom one is tapped as absent.
  await teacher.see('已到 2 人、异常 1 人')

  await teacher.tap('去青禾练伴查看')
  await vaultOpen(page)
  // The check-in itself lists nobody on a day without training.
  await teacher.tap('补签 / 修改签到')
  const list = shownPage(page).filter({ hasText: '本次提交' })
  await list.getByRole('button', { name: '上午', exact: true }).tap()
  // Compares by position, so the absent student must be the last of the three; each row may hold
  // more text than the status.
  await expect
    .poll(() => list.locator('.m-lanes > li').allTextContents(), PATIENCE)
    .toEqual(['准时到场', '准时到场', '没到'].map((status) => expect.stringContaining(status)))

  await teacher.goTo('记录')
  await page.getByRole('button', { name: /田径队.*考勤 缺1.*已同步青禾练伴/ }).waitFor()
}

export interface Invitation {
  child: string
  code: string
}

export async function inviteParent(teacher: Teacher, child: string): Promise<Invitation> {
  await openTrainingTab(teacher, '队伍')
  await teacher.tap('全部队员')
  await teacher.tap(child)
  await teacher.tap('邀请该生家长')
  // The code is read while its dialog is still open.
  const code = await teacher.page.locator('.training-code').innerText()
  await teacher.tap(/^关闭$/)
  await teacher.goTo('工作台')
  await teacher.see('今天先做')
  return { child, code }
}

/** The parent installs the app, registers with the code, and asks for that morning off. */
export async function askForLeave(
  beside: Phone,
  { child, code }: Invitation,
  { date, reason }: { date: string; reason: string },
): Promise<{ findsLeaveApproved(): Promise<void> }> {
  // The second phone is set up beside the first because the invitation and the leave must reach
  // the same cloud.
  const parent = personWith(await trainingPhone({ state: 'signedOut', beside }))
  const { phone, page } = parent
  await phone.open('index.html')
  await page.getByText('我已阅读并同意以上说明').tap()
  await parent.tap('我已了解，开始使用')
  await parent.tap('我是家长')
  await register(phone, { name: `${child}妈妈`, number: '13987654321', password: 'after-school-8', code })
  await parent.tap('进入')
  await parent.tap(/绑定/)
  // The code is used twice, at registration and again here to bind the child.
  await page.getByLabel('邀请码').fill(code)
  await parent.tap(/^绑定$/)

  await parent.tap('请假申请')
  await parent.tap(/^今天/)
  // Turns one page at most, so the date must lie in this month or the next. On 31 January,
  // tomorrow begins with another year and month than today, and the calendar moves on once.
  if (date.slice(0, 7) !== cloudDay(Date.now()).slice(0, 7)) await parent.tap('下个月')
  await parent.tap(date)
  await parent.tap('半天')
  await shownPage(page).getByLabel('请假原因').fill(reason)
  await parent.tap('提交申请')
  await parent.see(/^待审批$/)

  return {
    // Call it after approveLeave; it carries on from the parent's page where the request was sent.
    async findsLeaveApproved() {
      await parent.tap(/^返回$/)
      await parent.tap(/^消息$/)
      await parent.see(`${child} ${date} 的请假申请已通过`)
    },
  }
}

export async function approveLeave(teacher: Teacher, reason: string): Promise<void> {
  await openTrainingTab(teacher, '今日')
  await teacher.tap('家长审批')
  await teacher.see(`原因：${reason}`)
  // The tap takes the first matching button, whatever the reason beside it, so only one request
  // should be pending.
  await teacher.tap(/^通过$/)
  await teacher.see('请假已处理')
  await teacher.tap(/返回/)
  await teacher.goTo('课堂')
  await teacher.see('先点名，再开课。')
}

/** From the home page. */
export async function openTrainingTab(teacher: Teacher, tab: '今日' | '队伍'): Promise<void> {
  await teacher.goTo('训练')
  await vaultOpen(teacher.page)
  // Searches inside the training navigation because a plain name also matches longer ones, as 队伍
  // does in 返回队伍.
  await teacher.page.getByRole('navigation', { name: '训练功能' }).getByRole('button', { name: tab }).tap()
}
