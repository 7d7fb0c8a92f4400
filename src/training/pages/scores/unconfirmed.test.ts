/*
 * Runs the score pages against a simulated phone and cloud, and compares the scores that the cloud
 * holds in the end. The subject is a score whose fate the phone does not know: its reply was lost,
 * it was refused, or the phone crashed. A repeat must not book it twice, and a correction must
 * take its place. PAGES gives three ways of typing the same shape, so that the shared cases run on
 * each, and most cases start from a 13.5 whose reply was lost.
 */
import { describe, expect, test } from 'vitest'
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { DAY_MS } from '../../../kit/time/cloud-days.ts'
import { refusal } from '../../testing/small-cloud.ts'
import { type CoachPage, type CoachPhone, coachPhone } from '../../testing/test-coach.ts'
import { MOST_BYTES } from '../../vault/contents.ts'
import { saveList } from './entry/modes/list.ts'
import { importPastedList } from './entry/modes/paste.ts'

/** The ways to type a score, as far as their fates are the same. */
const PAGES = {
  entry(page: CoachPage) {
    const entry = page.openEntry()
    return {
      type: (score: string) => entry.draft.fill({ a: score }),
      typed: () => entry.draft.inputs.value['a'] ?? '',
      save: (): Promise<unknown> => saveList(entry),
      showAgain: entry.takeUp,
      failure: entry.saving.failure,
    }
  },
  paste(page: CoachPage) {
    const entry = page.openEntry()
    const { draft } = entry
    return {
      // An empty score gives an empty paste text, not a name without a score.
      type: (score: string) => draft.edit({ pasteMode: true, pasteText: score && `张三 ${score}` }),
      // The name is cut off again, so that all three pages answer with the bare score.
      typed: () => draft.pasteText.value.replace('张三 ', ''),
      save: (): Promise<unknown> => importPastedList(entry),
      showAgain: entry.takeUp,
      failure: entry.saving.failure,
    }
  },
  athlete(page: CoachPage) {
    const test = page.openAthlete('a')
    return {
      type: (score: string) => test.type('100m', score),
      typed: () => test.inputs.value['100m'] ?? '',
      save: (): Promise<unknown> => test.save(() => true),
      showAgain: async () => test.showAgain(),
      failure: test.failure,
    }
  },
}

/**
 * In the order of the cloud's records, which the expected lists below rely on.
 */
const scoresIn = ({ cloud }: CoachPhone) => cloud.records.map((record) => (record as { score: number }).score)

/**
 * The reply fails here, not the request, so the phone cannot tell whether 13.5 was booked. The
 * network is well again when this returns.
 */
async function coachWithLostReply(kind: keyof typeof PAGES) {
  const world = coachPhone()
  const page = await world.launchCoach()
  const scores = PAGES[kind](page)
  scores.type('13.5')
  world.phone.network.trouble = ({ url }) => (url.includes('batch') ? { reply: 'failed' } : undefined)
  await world.done(scores.save())
  world.phone.network.trouble = () => undefined
  return { world, page, scores }
}

describe.each(['entry', 'paste', 'athlete'] as const)('on the %s page', (kind) => {
  // The columns are the fate of the lost 13.5, the text typed after it, the text left in the
  // field, and the cloud's scores once 14 is saved. Resent with 13.5 or nothing in the field, the
  // row is settled and cleared, so 14 is a second score. With 13.6 the field is a correction and
  // stays, so 14 replaces 13.5. Removed, nothing has confirmed it, and 14 replaces it too.
  test.each([
    ['resent', '13.5', '', [13.5, 14]],
    ['resent', '', '', [13.5, 14]],
    ['resent', '13.6', '13.6', [14]],
    ['removed', '13.5', '13.5', [14]],
  ])('a lost run that is %s, with "%s" in its field', async (fate, typed, left, booked) => {
    const { world, page, scores } = await coachWithLostReply(kind)
    scores.type(typed)
    if (fate === 'resent') await page.resendAll()
    else for (const intent of page.outbox.pendingRecordIntents()) page.outbox.forgetRecordIntent(intent)
    await scores.showAgain()
    expect(scores.typed()).toBe(left)
    // Over empty fields it would have the same scores typed again.
    expect(scores.failure.value !== undefined).toBe(left !== '')

    scores.type('14')
    await world.done(scores.save())
    expect(scoresIn(world)).toEqual(booked)
  })

  test('a score is corrected again, whichever write of the first correction is the last before a crash', async () => {
    // Crashes after the first write, then after the second, and so on, until a save ends with the
    // tab still alive. So no number of writes has to be known here.
    for (let writes = 1, crashed = true; crashed; writes++) {
      const { world, page, scores } = await coachWithLostReply(kind)
      scores.type('13.6')
      // Lets the work that typing started come to rest, so that the count begins with the save.
      await world.phone.clock.settle()
      world.phone.crashAfterWrites(writes)
      await world.done(page.tab.outcome(scores.save()))
      crashed = !page.tab.alive
      // The round whose save got through ends in a crash too, so the next launch starts from what
      // was stored.
      world.phone.crash()

      const next = await world.launchCoach()
      const again = PAGES[kind](next)
      const isWaiting = next.outbox
        .pendingRecordIntents()
        .some((intent) => canonicalText(intent).includes('13.6'))
      // Both parts are needed: the cloud may hold 13.6 while the phone still has it waiting. Then
      // the field must show 13.6 again, and 13.7 must replace it instead of counting as another
      // score.
      const isDone = scoresIn(world).includes(13.6) && !isWaiting
      expect(again.typed()).toBe(isDone ? '' : '13.6')
      again.type('13.7')
      await world.done(again.save())
      expect(scoresIn(world)).toEqual(isDone ? [13.6, 13.7] : [13.7])
    }
  })

  test('a batch that is refused as a whole is booked once, after a new start too', async () => {
    const world = coachPhone()
    const page = await world.launchCoach()
    const scores = PAGES[kind](page)
    // The real route is kept and put back after the refusal, so that the resend and the second
    // save can reach it.
    const book = world.cloud.routes['POST /records/batch']
    world.cloud.routes['POST /records/batch'] = () => refusal(403)
    scores.type('13.5')
    await world.done(scores.save())
    if (book) world.cloud.routes['POST /records/batch'] = book

    const next = await world.launchCoach()
    await next.resendAll()
    const again = PAGES[kind](next)
    again.type('13.5')
    await world.done(again.save())
    // One record in all, from the refused save, the resend and the second save together.
    expect(scoresIn(world)).toEqual([13.5])
  })
})

test('a correction that was refused after its page was left can be corrected again', async () => {
  const { world, page } = await coachWithLostReply('entry')
  const book = world.cloud.routes['POST /records/batch']
  // Turns false while the cloud handles the request, so the refusal arrives when the page no
  // longer counts as open.
  let open = true
  world.cloud.routes['POST /records/batch'] = () => {
    open = false
    return refusal(403)
  }
  const entry = page.openEntry({ current: () => open })
  entry.draft.fill({ a: '13.6' })
  await world.done(saveList(entry))
  if (book) world.cloud.routes['POST /records/batch'] = book

  const again = page.openEntry()
  again.draft.fill({ a: '13.7' })
  await world.done(saveList(again))
  // The 13.7 takes the place of the lost 13.5, although the 13.6 between them was refused unseen.
  expect(scoresIn(world)).toEqual([13.7])
})

test('a score is booked once though its page is opened anew before the first save is stored', async () => {
  const world = coachPhone()
  const page = await world.launchCoach()
  const left = page.openAthlete('a')
  left.type('100m', '13.5')
  let next: typeof left | undefined
  let checks = 0
  const isOpen = () => {
    // The second check only queues the opening, so it still answers true itself. Once `next` is
    // set, the first page counts as left, in the middle of its save.
    if (++checks === 2) queueMicrotask(() => (next = page.openAthlete('a')))
    return !next
  }
  await world.done(left.save(isOpen))
  expect(next?.inputs.value).toEqual({ '100m': '13.5' })
  await world.done(next?.save(() => true) ?? Promise.reject())
  expect(scoresIn(world)).toEqual([13.5])
})

const FILLER = 'pe-training-draft:a1:s1:filler'

/**
 * Pads the storage to exactly MOST_BYTES. The filler's key and quotes are already in the measured
 * text, and each x adds one byte, so the rest of the room is also the number of x's.
 */
function fillVault({ vault: { trainingStorage } }: CoachPage): void {
  const taken = trainingStorage.keys().map((key) => [key, trainingStorage.getItem(key)])
  const room = MOST_BYTES - Buffer.byteLength(JSON.stringify(Object.fromEntries([...taken, [FILLER, '']])))
  trainingStorage.setItem(FILLER, 'x'.repeat(room))
}

test('a score that a full vault refused stays on the page, and is stored once there is room', async () => {
  const { page } = await coachWithLostReply('entry')
  const entry = page.openEntry()
  fillVault(page)
  entry.draft.fill({ b: '14.25' })
  expect(entry.draft.notice.value).toContain('草稿尚未保存')

  // The filler stays, so the room for the draft has to come from settling the lost 13.5.
  await page.resendAll()
  await entry.review.load()
  expect(entry.draft.notice.value).toBe('')
  // A newly opened page shows what was stored, not what the first page still had in memory.
  expect(page.openEntry().draft.inputs.value).toEqual({ b: '14.25' })
})

test('a pasted list that was booked while the vault was too full for the page is not booked again', async () => {
  const { world, page } = await coachWithLostReply('paste')
  const entry = page.openEntry()
  fillVault(page)
  // A change that finds no room, so this page is ahead of its stored draft when the list is
  // booked.
  entry.draft.edit({ filterClass: '一班' })
  await page.resendAll()
  await entry.review.load()
  page.vault.trainingStorage.removeItem(FILLER)
  await world.done(importPastedList(entry))
  expect(scoresIn(world)).toEqual([13.5])
})

// The lost score is 13.5 of 7 September. Only another value on a later day is a second score. The
// same value on a later day is still the lost one, and another value on the same or an earlier day
// corrects it.
test.each([
  ['2026-09-14', '13.9', [13.5, 13.9]],
  ['2026-09-14', '13.5', [13.5]],
  ['2026-09-07', '13.9', [13.9]],
  ['2026-09-01', '13.9', [13.9]],
])('after a lost reply on 7 September, %s with %s', async (date, score, booked) => {
  const { world, page } = await coachWithLostReply('athlete')
  const test = page.openAthlete('a')
  test.chooseDate(date)
  test.type('100m', score)
  await world.done(test.save(() => true))
  expect(scoresIn(world)).toEqual(booked)
})

test('of a test that was never sent, each item is booked though the next test takes one of them over', async () => {
  const world = coachPhone()
  const page = await world.launchCoach()
  const test = page.openAthlete('a')
  test.type('100m', '13.5')
  test.type('200m', '27')
  // Here the request fails, so the cloud has seen neither 13.5 nor 27.
  world.phone.network.trouble = ({ url }) => (url.includes('batch') ? { request: 'failed' } : undefined)
  await world.done(test.save(() => true))
  world.phone.network.trouble = () => undefined

  test.chooseDate('2026-09-14')
  test.type('100m', '13.9')
  await world.done(test.save(() => true))
  await page.resendAll()
  // The 27 is unchanged and goes along with the new test, right after 13.9. Resending the first
  // test then adds just its 13.5, and 27 is not booked again.
  expect(scoresIn(world)).toEqual([13.9, 27, 13.5])
  expect(page.outbox.pendingRecordIntents()).toEqual([])
})

test("left open over night, an athlete's test is for the new day, unless results are typed", async () => {
  const { phone, launchCoach } = coachPhone()
  const test = (await launchCoach()).openAthlete('a')
  await phone.clock.advance(DAY_MS)
  // The page was opened on 7 September. The first typing moves it to the new day before the result
  // counts as held.
  test.type('100m', '13.5')
  expect(test.date.value).toBe('2026-09-08')
  await phone.clock.advance(DAY_MS)
  test.showAgain()
  test.type('200m', '27')
  expect(test.date.value).toBe('2026-09-08')

  // With both fields empty again nothing holds the old day, so the next show moves on to the 9th.
  test.type('100m', '')
  test.type('200m', '')
  test.showAgain()
  expect(test.date.value).toBe('2026-09-09')
  // A day that was picked stays over night, even with empty fields.
  test.chooseDate('2026-09-01')
  await phone.clock.advance(DAY_MS)
  test.showAgain()
  expect(test.date.value).toBe('2026-09-01')
})
