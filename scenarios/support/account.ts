import type { Page } from 'playwright-core'
import { trialAccess } from '../../stand-ins/owners.ts'
import type { Phone } from './phone.ts'

export const press = (page: Page, name: string) => page.getByRole('button', { name }).first().tap()

export const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()

/** Fills in the sign-in form; the choice of a school comes next. */
export async function signIn(page: Page, phone: string, password = trialAccess.password): Promise<void> {
  await page.locator('#pw-phone').fill(phone)
  await page.locator('#pw-password').fill(password)
  await press(page, '登录并继续')
}

export const enterSchool = (page: Page, name: string) =>
  page.locator('#pw-school .m-lanes > *', { hasText: name }).getByRole('button').tap()

/** Has a code sent to the number, reads it in another app, and types it in. */
export async function proveNumber(phone: Phone, number: string, newPassword: string): Promise<void> {
  const { page, cloud } = phone
  await page.locator('#pw-phone').fill(number)
  await page.locator('#pw-password').fill(newPassword)
  await press(page, '获取验证码')
  await see(page, '验证码已发送')
  await phone.leave()
  await phone.comeBack()
  await see(page, /\d+ 秒后重发/)
  await page.locator('#pw-code').fill(cloud.control.smsCode(number))
}

interface Newcomer {
  name: string
  number: string
  password: string
  /** A parent's, from the child's coach. */
  code?: string
}

/** From the sign-in form; the choice of a school comes next. */
export async function register(phone: Phone, { name, number, password, code }: Newcomer): Promise<void> {
  const { page } = phone
  await press(page, '注册账号')
  await page.getByLabel('显示名称').fill(name)
  if (code) await page.getByLabel('孩子邀请码').fill(code)
  await page.getByText('我已阅读并同意').tap()
  await proveNumber(phone, number, password)
  await press(page, '注册并登录')
}
