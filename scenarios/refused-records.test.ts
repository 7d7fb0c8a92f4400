/*
 * Makes one record of each kind in `WORK`, has the computer refuse them all, and follows each
 * one's link from the records list back to the page where it was made. The first loop stores the
 * address of each record in `madeAt`, in the order of `WORK`, and the last loop compares the page
 * it arrives at with that address. In between, the receipts are fetched and a link is tried while
 * the computer cannot be reached.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openPairedPhone } from './support/pairing.ts'
import { press, SLOW } from './support/team-page.ts'

/**
 * One kind of record and how to make it. The first loop uses `page`, `entry`, `query` and
 * `record`; the last one finds the card by `words`, then uses `ask` and `refusal`.
 */
interface Work {
  /** What the record is called on its card. */
  words: string
  page: string
  /** The entry of the lesson that leads there; pages without one are opened by their address. */
  entry?: string
  /**
   * Used just for pages opened by their address. With an `entry`, the lesson's own button supplies
   * the parameters.
   */
  query?: string
  record(page: Page): Promise<void>
  /** Where the page does not tell of the refusal by itself. */
  ask?(page: Page): Promise<void>
  /**
   * The words that have to be visible on the page after the link was followed and `ask`, if there
   * is one, has run.
   */
  refusal: string
}

/**
 * Given to the computer with each refusal. Several pages repeat it in their message, so finding it
 * there shows that the reason came through.
 */
const REASON = '请在手机上核对'

const WORK: Work[] = [
  {
    words: '课堂点名',
    page: 'rollcall.html',
    entry: '点名签到',
    async record(page) {
      await page.locator('.rollcall-cell').first().tap()
      await page.locator('.m-foot button').last().tap()
    },
    refusal: '电脑没能保存这次点名',
  },
  {
    words: '随堂测试',
    page: 'class.html',
    entry: '随堂测试',
    async record(page) {
      await press(page, /^选择学生 /)
      await page.locator('#class-keypad [data-key="8"]').tap()
      await page.locator('#sub').tap()
      // The test is put away before the computer has decided on it.
      await page.getByText('更多设置').tap()
      await press(page, '开始新一次测试')
      await page.getByText('已开始新一次测试').waitFor()
    },
    ask: (page) => press(page, '查看手机登记历史'),
    refusal: '电脑没收下，请核对',
  },
  {
    words: '课堂积分',
    page: 'points.html',
    entry: '宠物积分',
    record: (page) => page.locator('.m-stu').first().tap(),
    refusal: '发送失败',
  },
  {
    words: '班级记录',
    page: 'note.html',
    query: '?kind=incident&c=五年级3班&cid=c503',
    async record(page) {
      await page.getByLabel('发生了什么').fill('扭了脚')
      await press(page, '提交班级记录')
    },
    refusal: `电脑入账失败：${REASON}`,
  },
  {
    words: '训练考勤',
    page: 'team.html',
    query: '?mode=local&team=team-ball',
    async record(page) {
      await page.locator('.m-stu').first().tap()
      await page.locator('#sub').tap()
    },
    refusal: `电脑没收下：${REASON}`,
  },
  {
    words: '赛事比分',
    page: 'meet.html',
    async record(page) {
      // Fills the first field with 0 and the second with 1, so the score also covers a zero.
      for (const field of [0, 1]) await page.getByRole('spinbutton').nth(field).fill(String(field))
      await press(page, '提交登记')
    },
    ask: (page) => press(page, '刷新业务入账状态'),
    refusal: REASON,
  },
]

test('a refused record leads back to its page, with its class and lesson, and from there to the list', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  // Nothing is to be decided before all the records are made; the loop over `received` then
  // refuses each by its `qid`.
  computer.control.commitAfter(null)
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html')
  await press(page, '关闭提醒')
  await page.locator('#home-schedule .m-now').getByRole('button', { name: '进入' }).tap()
  await page.getByText('正在操作：').waitFor()

  const madeAt: URL[] = []
  for (const { page: file, entry, query = '', record } of WORK) {
    await phone.open(entry ? 'index.html?tab=class' : file + query)
    if (entry) await page.locator('[data-panel="register"]').getByRole('button', { name: entry }).tap()
    await record(page)
    madeAt.push(new URL(page.url()))
    // Only the records entered through a lesson carry `lesson=` in their address. This guards the
    // later comparison, which would also pass if both addresses lacked it.
    expect(page.url().includes('lesson='), file).toBe(entry !== undefined)
    // Each record has to arrive before the next page is opened. The expected length grows by one
    // with each round.
    await expect.poll(() => computer.received(), SLOW).toHaveLength(madeAt.length)
  }
  for (const { qid } of computer.received()) await computer.control.refuse(qid, REASON)

  await phone.open('connection.html#records')
  await press(page, '刷新电脑回执')
  await page.getByText(`已核对 ${WORK.length} 条电脑回执`).waitFor()

  const inReach = phone.app.network
  // With no hosts the link cannot reach the computer, and the page has to stay where it is and say
  // so. The saved network is put back before reconnecting.
  phone.app.network = { ...inReach, hosts: {} }
  await page.locator('.records li', { hasText: '课堂积分' }).getByRole('link').tap()
  await page.getByText('本次没有跳转').waitFor()
  phone.app.network = inReach
  await press(page, '重新连接')
  await page.getByText('已连上教学电脑').waitFor()

  for (const [at, { words, ask, refusal }] of WORK.entries()) {
    // `expect.fail` throws, so after this line the address is known to exist for the compiler as
    // well.
    const { pathname, searchParams } = madeAt[at] ?? expect.fail(words)
    // The page has finished its own look at the computer.
    await page.locator('#roster-refresh:enabled').waitFor()
    await page.locator('.records li', { hasText: words }).getByRole('link').tap()
    await page.waitForURL((url) => url.pathname === pathname)
    const arrived = new URL(page.url()).searchParams
    // A parameter that was absent gives null on both sides, so one that the link adds fails the
    // test just as a lost or changed one does.
    for (const name of ['cid', 'pcid', 'lesson', 'kind', 'team']) {
      expect(arrived.get(name), `${words}: ${name}`).toBe(searchParams.get(name))
    }
    await ask?.(page)
    await page.getByText(refusal).first().waitFor()
    if (await page.getByRole('dialog').isVisible()) await press(page, '关闭')
    // The notes keep no history of their own: their way back leads to the home page.
    if (pathname.endsWith('/note.html')) await page.goBack()
    else await page.locator('.m-back').tap()
    // Besides showing that the list is back, this mark has to be on the card whose link was just
    // followed.
    await page.locator('.records li', { hasText: words }).getByText('刚查看').waitFor()
  }
})
