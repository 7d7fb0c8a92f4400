/*
 * Drives the score entry pages by touch and checks what a teacher would see: where keys stand,
 * which class is chosen, and what becomes of unsaved input or a running timing. Several tests
 * start from openEntry, which leads to an open score field, while the others open an address of
 * their own. The simulated computer behind the phone is changed in the middle of a test, and the
 * page has to follow. Code passed to evaluate runs inside the page and shares no variables with
 * the test around it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { PE_SCORE_INPUT as ScoreInput } from '../../src/pe/m/score-entry/input/score-input.ts'
import type { PE_SCORE_ENTRY as ScoreEntry } from '../../src/pe/m/score-entry/score-entry.tsx'
import { FINAL } from '../support/final-page.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { FIFTH, PATIENT, SEVENTH } from '../support/fitness.ts'
import { openAfresh, openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'
import { fillStorage } from '../support/storage.ts'

/**
 * Both constants are globals of the page, so they can be used only inside evaluate callbacks. The
 * imports above give their types alone.
 */
declare const PE_SCORE_ENTRY: typeof ScoreEntry
declare const PE_SCORE_INPUT: typeof ScoreInput

/**
 * Goes in by the list, as a finger would: it taps the first score and waits for the manual field,
 * so a caller can press keys at once.
 */
async function openEntry(size: 'phone' | 'small' = 'phone') {
  const phone = await openPhone({ as: 'browser', size })
  await phone.open(`${FIFTH}&p=rope_skip_1min`)
  await phone.page.locator('#single-list .m-score').first().tap()
  await phone.page.locator('#manual').waitFor()
  return { phone, page: phone.page, field: phone.page.locator('#manual') }
}

/** Where the key stands on the screen after everything has been drawn. */
const topOf = (page: Page, key: string) =>
  page.evaluate(async (name) => {
    await new Promise(requestAnimationFrame)
    return document.querySelector(`[data-key="${name}"]`)?.getBoundingClientRect().top
  }, key)

// Each round holds a finger on key 5 while the queue bar comes or goes above it. The key has to
// stay at the same height, or the next press would land on a neighbour.
test('the keys keep their place under the fingers, whatever comes and goes above them', async () => {
  const { phone, page, field } = await openEntry()
  const { control } = phone.computer
  // Keeps the computer from settling the record by itself, so that refuse and accept below decide
  // when the bar changes.
  control.commitAfter(null)
  for (const key of '190') await page.locator(`[data-key="${key}"]`).tap()
  await page.locator('#lapbtn').tap()
  await expect.poll(() => phone.computer.received().length, PATIENT).toBe(1)
  const qid = phone.computer.received()[0]?.qid ?? ''
  const fingers = await fingersOn(page)
  const [five, before] = [await middleOf(page, '[data-key="5"]'), await topOf(page, '5')]
  // Measures once with the finger down and once more after the bar has changed. The finger lifts
  // only at the end, so the change falls within the press, and the next round can begin a new one.
  const underFinger = async (happens: () => unknown, bar: 'visible' | 'hidden') => {
    await fingers.down(1, five)
    expect(await topOf(page, '5')).toBe(before)
    await happens()
    // Without this wait the second measurement could be taken before the bar has changed, and
    // would prove nothing.
    await page.locator('#m-queuebar').waitFor({ state: bar, ...PATIENT })
    expect(await topOf(page, '5')).toBe(before)
    await fingers.up(1)
  }

  // The order matters: the refusal brings the bar up, and accepting the same record takes it away
  // again.
  await underFinger(() => control.refuse(qid), 'visible')
  await underFinger(() => control.accept(qid), 'hidden')
  await page.locator('[data-key="⌫"]').tap()
  // The two held presses typed 55, and one deletion leaves 5. The 190 sent before is no longer in
  // the field.
  expect(await field.inputValue()).toBe('5')
  expect(await topOf(page, '5')).toBe(before)
})

// Mounts the input on a bare block whose parse function supplies the preview text. The key is
// measured without a preview, with one, and after the field has been emptied.
test('a preview line of its own moves no key either', async () => {
  const { page } = await openEntry()
  await page.evaluate(() => {
    const block = document.createElement('section')
    block.innerHTML = '<input id="own"><div id="keys"><button data-key="A">A</button></div>'
    // In place of the page's own keypad: two cannot both hold still.
    document.querySelector('main')?.replaceChildren(block)
    const [field, keypad] = [block.querySelector('input'), block.querySelector('div')]
    // The field has to stay editable here, because Playwright's fill waits for an input that is
    // not read-only.
    if (field)
      PE_SCORE_INPUT.mount(field, keypad, { parse: (text) => `读作 ${text}`, readOnlyOnTouch: false })
  })
  const before = await topOf(page, 'A')
  await page.locator('#own').fill('7')
  await page.getByText('读作 7').waitFor()
  expect(await topOf(page, 'A')).toBe(before)
  await page.locator('#own').fill('')
  expect(await topOf(page, 'A')).toBe(before)
})

test('on a small screen the save button comes up for a tap on the field and for input brought back', async () => {
  const { page, field } = await openEntry('small')
  // The button counts as in view when its lower edge is not below the upper edge of the foot bar.
  // With the bar at 600, a lower edge at 590 passes and one at 610 does not.
  const isInView = () =>
    page.locator('#lapbtn').evaluate((button) => {
      const bar = document.querySelector('.m-foot')?.getBoundingClientRect().top ?? 0
      return button.getBoundingClientRect().bottom <= bar
    })
  await page.evaluate(() => scrollTo(0, 0))
  // Typing on the keypad alone must not scroll the page; only the tap on the field below brings
  // the button up.
  await page.locator('[data-key="2"]').tap()
  expect(await isInView()).toBe(false)
  await field.tap()
  expect(await isInView()).toBe(true)
  // Back at the top before the reload, so the place the browser restores has the button out of
  // view. The page has to bring it up itself because of the 2 typed earlier.
  await page.evaluate(() => scrollTo(0, 0))
  await page.reload()
  await field.waitFor()
  // By then the browser has restored the old place, and the page has drawn what came late.
  await page.waitForTimeout(1500)
  await expect.poll(isInView, PATIENT).toBe(true)
})

test('a class is chosen, and another one only when nothing is lost', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  // The address names an item, a pcid and a lesson but no class, so the page first has to ask for
  // one.
  await phone.open('fitness.html?p=rope_skip_1min&pcid=P&lesson=L')
  await page.getByRole('button', { name: '去选班级' }).tap()
  await page.getByRole('button', { name: '五年级3班（45）' }).tap()
  await page.locator('#single-list .m-score').first().tap()
  const { searchParams } = new URL(page.url())
  // Compares names and order. The choice adds c, cid and t, the lesson stays, and the pcid from
  // the first address is gone.
  expect([...searchParams.keys()]).toEqual(['p', 'c', 'cid', 't', 'lesson'])
  expect(await page.evaluate(() => sessionStorage.getItem('pe-m-selected-class'))).toBe('五年级3班')

  // One typed digit is enough to count as unsaved input and block the change of class.
  await page.locator('[data-key="7"]').tap()
  await page.locator('#se-class-btn').tap()
  await page.locator('.se-class-opt', { hasText: '七年级2班' }).tap()
  await page.getByText('当前班级还有计时或待提交成绩，请先提交或撤销后再切换班级').waitFor()
  expect(await page.locator('#se-class-list').isVisible()).toBe(true)
  // After the refusal the list is still open. Tapping the class already chosen closes it and
  // leaves the address as it was.
  await page.locator('.se-class-opt.on').tap()
  expect(await page.locator('#se-class-list').isVisible()).toBe(false)
  expect(new URL(page.url()).searchParams.get('c')).toBe('五年级3班')
})

// The address names a task the computer does not know. The page has to say so in an alert and
// offer a link to the register tab, not a form to fill in.
test('a test task that is gone stops the page, and leads back', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await phone.open('fitness.html?task=gone')
  const card = page.getByRole('alert').filter({ hasText: '任务暂不能继续登记' })
  expect(await card.getByRole('link', { name: '返回课堂' }).getAttribute('href')).toBe(
    'index.html?tab=register',
  )
  await expect.poll(() => page.locator('#m-state').textContent()).toBe('任务待核对')
})

test('a timing can be given up where it began, after its task, exam, grade or class has gone', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  const { school, control } = computer
  // Pairs the address where a timing starts with the step that removes what it was started for.
  // The losses add up from round to round, so each address must still work after the ones before
  // it.
  const began: [string, () => unknown][] = [
    ['fitness.html?task=task-fitness', () => school.testTasks.splice(0)],
    [FINAL, control.removeExams],
    [
      SEVENTH,
      () => Object.assign(school.students.find(({ classId }) => classId === 'c702') ?? {}, { grade: 9 }),
    ],
    [
      FIFTH,
      () => {
        school.students = school.students.filter(({ classId }) => classId !== 'c503')
      },
    ],
  ]
  // Playwright dismisses dialogs when nobody listens, which would answer no to a question about
  // giving up. One listener serves all the rounds.
  page.on('dialog', (question) => void question.accept())
  for (const [address, lose] of began) {
    await phone.open(address)
    await page.locator('[data-side="left"]').tap()
    lose()
    // Comes back by the address of a different class, so the page has to lead to the old timing by
    // its link.
    await openAfresh(phone, 'entrance.html?c=九年级1班&cid=c901')
    await page.getByRole('link', { name: '返回原计时处理' }).tap()
    await page.getByText('但这里已不能登记它的成绩').waitFor()
    await page.getByRole('button', { name: '放弃原计时' }).tap()
    // No stopwatch may be left over, since the next round starts its own.
    await expect.poll(() => page.locator('[data-pe-sw]').count()).toBe(0)
  }
})

// Both tabs show the same exam, but the second has turned to an item without a stopwatch. The heat
// started in the first must not be offered there for giving up.
test('a heat is not given up from a second tab that shows an item without a stopwatch', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  const second = await phone.newTab()
  for (const tab of [page, second]) await phone.open(FINAL, tab)
  await second.getByRole('button', { name: '跳绳' }).tap()
  await page.locator('[data-side="left"]').tap()
  await phone.leave()
  await phone.comeBack()
  // A missing button can't be waited for, so the second tab gets a moment to react before the
  // count.
  await second.waitForTimeout(300)
  expect(await second.getByRole('button', { name: '放弃原计时' }).count()).toBe(0)
})

test('the way back keeps input only when the phone holds it', async () => {
  const { page } = await openEntry()
  const back = page.locator('.m-back')
  const sheet = page.getByRole('dialog', { name: '还有输入尚未登记为成绩' })
  const keep = sheet.getByRole('button', { name: '保留草稿并返回课堂' })
  // Collects the page's alerts and accepts them at once; an open dialog would hold up the page.
  const alerts: string[] = []
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message())
    void dialog.accept()
  })
  await page.locator('[data-key="7"]').tap()

  await back.tap()
  await sheet.getByRole('button', { name: '取消' }).tap()
  await expect.poll(() => sheet.count()).toBe(0)
  // From here the draft can't be kept, so choosing to keep it must end in the alert and leave the
  // page open. After the later call to fillStorage the same choice leads to the home page.
  await fillStorage(page, 'pe-m-form-draft:')
  await page.locator('[data-key="8"]').tap()
  await back.tap()
  await keep.tap()
  // Compares the whole list, so a second alert or another text would fail as well.
  await expect.poll(() => alerts).toEqual(['未能核对手机草稿，已留在本页。请先核对并保存成绩。'])
  await fillStorage(page, '')
  await page.locator('[data-key="0"]').tap()
  await back.tap()
  await keep.tap()
  await page.waitForURL('**/index.html*')
})

// Builds a bar beside a hidden bank of buttons. A tap on a chip has to reach its button, whose
// handler moves the on class, and that change has to come back to the chips.
test('the bar shows the buttons that a page keeps hidden, and presses them', async () => {
  const { page } = await openEntry()
  await page.evaluate(() => {
    const scope = document.createElement('main')
    scope.id = 'own'
    // The class name holds markup on purpose. The check further down expects it as plain text, so
    // barHtml has to escape it.
    const bar = PE_SCORE_ENTRY.barHtml({
      domain: 'final',
      entries: [],
      current: { name: '<b>一班</b>', id: '' },
      projects: { id: 'own-rail' },
    })
    scope.innerHTML = `${bar}<div id="bank" hidden><button class="m-chip on" data-i="0">跳绳</button><button class="m-chip" data-i="1">50米</button></div>`
    document.body.prepend(scope)
    const bank = scope.querySelector('#bank')
    bank?.addEventListener('click', ({ target }) => {
      for (const button of bank.children) button.classList.toggle('on', button === target)
    })
    PE_SCORE_ENTRY.mount(scope, { entries: [], current: { name: '', id: '' } })
    // The rail's id is the one given to barHtml under projects, so this finds the place the bar
    // reserved for the chips.
    PE_SCORE_ENTRY.mirror(bank, scope.querySelector('#own-rail'))
  })
  const chips = page.locator('#own .se-chip')
  expect(await chips.allTextContents()).toEqual(['跳绳', '50米'])
  expect(await page.locator('#own #se-class-btn b').textContent()).toBe('<b>一班</b>')
  await chips.last().tap()
  await expect.poll(() => page.locator('#own .se-chip.on').allTextContents()).toEqual(['50米'])
  expect(await page.locator('#own .se-bar').getAttribute('data-se-step')).toBe('entry')
  // With its bank emptied, the rail has nothing left to show and must hide without another call to
  // mirror.
  await page.evaluate(() => document.querySelector('#bank')?.replaceChildren())
  await expect.poll(() => page.locator('#own-rail').isVisible()).toBe(false)
})
