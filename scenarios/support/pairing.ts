import type { Page } from 'playwright-core'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { press, see } from './account.ts'
import { openPhone, type Phone, type PhoneOptions } from './phone.ts'

declare const MHUB: MHub

/** The lightest page that has the hub. It is built for every run. */
const QUIET_PAGE = 'about.html'

/** A phone that knows its teacher's computer already, for scenarios that are not about pairing. */
export async function openPairedPhone(options: PhoneOptions): Promise<Phone> {
  const phone = await openPhone(options)
  // In the phone's browser, the address that a page is opened at is the pairing.
  if (options.as === 'browser') return phone
  await phone.open(QUIET_PAGE)
  await phone.page.evaluate(async (address) => {
    await MHUB.verifyNativeAccount()
    await MHUB.connectComputer(address)
  }, phone.computer.pairingAddress)
  return phone
}

/** Opens a page in a tab that has heard of all changes on the computer. */
export async function openAfresh(phone: Phone, address: string, tab: Page = phone.page): Promise<void> {
  await phone.open(QUIET_PAGE, tab)
  await tab.evaluate(async () => {
    await MHUB.verifyNativeAccount()
    await MHUB.getConfig(true)
  })
  await phone.open(address, tab)
}

/** On the connection page. */
export async function pasteComputerAddress({ page, computer }: Phone): Promise<void> {
  await press(page, '扫不了码？粘贴电脑地址')
  await page.getByLabel('粘贴电脑地址').fill(computer.pairingAddress)
  await press(page, '连接这台电脑')
  await see(page, '已连上教学电脑')
}

/** On the connection page: sends what the phone has kept without a computer. */
export async function sendOwnWork({ page }: Phone): Promise<void> {
  await page.locator('#local-transfer-preview').tap()
  await page.getByText('我已确认这些资料属于当前账号和学校').tap()
  await press(page, '送到电脑，等待确认')
  await see(page, '电脑已收到 1 批资料')
}

/** At the computer: saves all that phones have sent there. */
export async function saveSentWork({ computer }: Phone): Promise<void> {
  for (const { transferId } of computer.transfers()) await computer.control.adoptTransfer(transferId)
}
