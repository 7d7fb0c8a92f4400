import { expect } from 'vitest'
import { ITEM_PREFIX } from '../../src/pe/m/hub/outbox/storage/outbox-store.ts'
import { enterSchool, signIn } from '../support/account.ts'
import { PATIENCE, type Teacher } from './teacher.ts'
import { openTrainingTab } from './team.ts'

/** On the home page, which sends by itself: she only looks. */
export async function waitForEmptyOutbox(teacher: Teacher): Promise<void> {
  await teacher.goTo('我的')
  await teacher.page.getByRole('button', { name: /^0 待传记录/ }).waitFor()
  const stored = () =>
    teacher.page.evaluate(
      (prefix) =>
        Object.entries(localStorage).flatMap(([key, text]) =>
          key.startsWith(prefix) ? [JSON.parse(text)] : [],
        ),
      ITEM_PREFIX,
    )
  // The phone keeps the original of what it has moved over; all else leaves with its receipt.
  await expect.poll(stored, PATIENCE).toMatchObject([{ type: 'rollcall', destination: 'local' }])
}

/** Allows the computer to be read, looks at the fifth grade's fitness results there, and keeps the report. */
export async function analyseClass(teacher: Teacher, { records }: { records: number }): Promise<void> {
  const { page } = teacher
  await teacher.goTo('我的')
  await teacher.tap('账号设置')
  await teacher.tap('已连接的设备')
  await teacher.tap('允许这台电脑')
  await teacher.see('手机已允许')
  // The person at the computer confirms after her first look.
  await teacher.tap('刷新请求与授权状态')
  await teacher.tap('刷新请求与授权状态')
  await teacher.see(/^已授权$/)
  await teacher.tap(/^关闭/)
  await teacher.tap('返回我的')

  await teacher.open('查看成绩分析', '五年级3班')
  await teacher.see('手机上没有待传的')
  // Not even the roll call of the first day, whose original the phone keeps.
  expect(await page.getByText('条待传内容').count()).toBe(0)
  await teacher.tap('选择其他来源')
  await page.locator('summary', { hasText: '读取电脑资料' }).tap()
  await teacher.tap('读取电脑快照')
  await teacher.see(/^五年级3班 · .*全校体测/)
  await teacher.see(`共 ${records} 条`)
  await teacher.tap('保存这份报告')
  await teacher.see('报告已保存在本机')
  await teacher.tap('返回课堂')
  await teacher.goTo('记录')
  await teacher.tap(/^历史报告/)
  await teacher.see('本机 1 份')
  await teacher.goBack()
}

export async function handPhoneTo(teacher: Teacher, colleague: string): Promise<void> {
  await teacher.goTo('我的')
  await teacher.tap('账号设置')
  await teacher.tap('退出当前账号')
  await teacher.tap('已核对，继续切换')
  await teacher.see('尚未关联教师账号')
  await signIn(teacher.page, colleague)
  await enterSchool(teacher.page, '青禾小学')
  await teacher.tap('返回我的')
}

/** Whoever holds the phone now looks through its tabs, its saved reports and its training application. */
export async function findNothingOf(holder: Teacher, secrets: RegExp): Promise<void> {
  const findNothingBeside = async (sign: string | RegExp) => {
    await holder.see(sign)
    expect(await holder.page.locator('body').innerText()).not.toMatch(secrets)
  }
  await findNothingBeside('0 个班级')
  await holder.goTo('工作台')
  await findNothingBeside('尚未选择班级')
  await holder.goTo('课堂')
  await findNothingBeside('先点名，再开课。')
  await holder.goTo('记录')
  await findNothingBeside('暂无近期登记')
  await holder.tap(/^历史报告/)
  await findNothingBeside('还没有保存过报告')
  await holder.goBack()
  await openTrainingTab(holder, '今日')
  await findNothingBeside('还没有选择队伍')
  await holder.tap('家长审批')
  await findNothingBeside('暂无待处理的请假申请')
}
