import type { OwnerIds } from '../../src/pe/m/hub/records.ts'
import { accountByPhone, memberships } from '../../stand-ins/cloud/accounts/tables.ts'
import { register } from '../support/account.ts'
import { pasteComputerAddress, saveSentWork, sendOwnWork } from '../support/pairing.ts'
import type { Teacher } from './teacher.ts'

const NUMBER = '13912345678'
/** The computer spells it 五年级3班, and numbers its students otherwise. Two of them have the same name. */
const TYPED_CLASS = '五（3）班'

/** Gives the account and school that the cloud has made for her. */
export async function registerAndTypeClass(teacher: Teacher): Promise<OwnerIds> {
  const { phone, page } = teacher
  await phone.open('index.html')
  await page.getByText('手机先上课').tap()
  await page.getByText('我已阅读并同意以上说明').tap()
  await teacher.tap('我已了解，开始使用')
  await register(phone, { name: '林老师', number: NUMBER, password: 'on-the-track-7' })
  await page.getByLabel('新学校名称').fill('松涛小学')
  await teacher.tap('创建学校')

  const lines = phone.computer.school.students
    .filter(({ className }) => className === '五年级3班')
    .map(({ name, gender }, at) => `${at + 1},${name},${gender},五年级`)
  await page.getByLabel('班级名称').fill(TYPED_CLASS)
  await page.getByLabel('学生名单').fill(lines.join('\n'))
  await teacher.tap('保存到本机')
  await teacher.see('已保存到本机。')
  await teacher.tap('返回学生名册')
  await teacher.tap('返回课堂')

  return phone.cloud.withWorld(({ db }) => {
    const accountId = accountByPhone(db, 'teacher', NUMBER)?.id ?? ''
    return {
      accountId,
      workspaceId: db(memberships).find((row) => row.accountId === accountId)?.schoolId ?? '',
    }
  })
}

export async function callRollAlone(teacher: Teacher, { absent }: { absent: string }): Promise<void> {
  await teacher.open('点名签到', TYPED_CLASS)
  await teacher.tap(`${absent}，当前到齐`)
  await teacher.tap(/^提交点名|保存/)
  await teacher.see('已存手机 · 待电脑确认')
  await teacher.goBack()
}

/** Follows the home page's notice, pairs, and has the computer save what the phone has kept so far. */
export async function moveWorkOver(teacher: Teacher): Promise<void> {
  const { phone } = teacher
  await teacher.see('1 条是没连电脑时记的')
  await teacher.tap('去处理')
  await pasteComputerAddress(phone)
  await teacher.see('手机里有 45 名学生、1 条登记还没送到电脑')
  await sendOwnWork(phone)
  // Once the work is saved there, the page may notice by itself and take the button away.
  await teacher.tap('查看电脑保存结果')
  await saveSentWork(phone)
  await teacher.tap('确定')
  await teacher.see('已入账 1 条')
  await teacher.goBack()
  await teacher.goTo('工作台')
  // The computer spells her class otherwise.
  await teacher.see('请点“切换班级”，选一个班级')
}
