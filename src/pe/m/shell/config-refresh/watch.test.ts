/*
 * Checks when a recording page is told that its roster is out of date. One part compares
 * fingerprints of configurations directly; the other runs watchConfig on a simulated phone whose
 * clock the tests advance by hand. The stubs read a shared `world` object on every call, so a test
 * changes a field there, lets time pass or fires an event, and then looks at the notice and the
 * number of reads.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import type { TeacherWatchers } from '../../hub/account/teacher-context.ts'
import { offlineCopy } from '../../hub/config/offline-copy.ts'
import type { HubConfig } from '../../hub/records.ts'
import { fingerprint, watchConfig } from './watch.ts'

const config = (changes: Partial<HubConfig> = {}): HubConfig => ({
  ok: true,
  students: [{ student_uid: 'u1', name: '陆星辰', classId: 'c1', className: '三班', avatar: 'x.png' }],
  classes: [{ id: 'c1', name: '三班' }],
  fitnessBatches: [{ batch_id: 'fit', school_year: '2026', term: 1, round: '全校', locked: false }],
  ...changes,
})
/**
 * Appends to the standard batches instead of replacing them, so the extra batch is the only
 * difference a fingerprint can see.
 */
const batch = (more: object) => ({ fitnessBatches: [...(config()['fitnessBatches'] as object[]), more] })

// The last column says whether both fingerprints must be equal. `m-2026-09-07` fits the pattern
// for day batches and is dropped, while `fit-2` does not and counts as a change.
test.each<[string, HubConfig, string, boolean]>([
  [
    "the phone's own copy, which holds less of each student",
    offlineCopy(config()) ?? config(),
    'final',
    true,
  ],
  [
    'a batch made of the day on which this phone sent results',
    config(batch({ batch_id: 'm-2026-09-07' })),
    'final',
    true,
  ],
  ['a new batch', config(batch({ batch_id: 'fit-2' })), 'final', false],
  ['a new fitness task, on a page that has none', config({ fitnessTasks: [{}] }), 'final', true],
  ['a new fitness task, on the page that works them off', config({ fitnessTasks: [{}] }), 'fitness', false],
])('%s', (_, other, page, same) => {
  // The path matters: `fitnessTasks` joins the comparison only when it ends in `/fitness` or
  // `/fitness.html`.
  const path = `/pe/m/${page}.html`
  expect(fingerprint(other, path) === fingerprint(config(), path)).toBe(same)
})

function openPage(guard = () => '') {
  const phone = testPhone()
  const tab = phone.openTab({ address: 'https://school.test/pe/m/final.html' })
  const world = {
    live: config(),
    reads: 0,
    state: 'same' as 'same' | 'checking' | 'gone',
    form: 'pc',
    notice: '',
  }
  // Filled while watchConfig starts, so a test can call `returned` in the hub's place.
  let watchers: TeacherWatchers = {}
  const hub = {
    accountGeneration: () => 1,
    draftScope: () => 'pc',
    formScope: () => world.form,
    token: () => 'code',
    async getConfig() {
      world.reads++
      return world.live
    },
  }
  const watch = watchConfig(
    tab.env,
    {
      hub,
      watchTeacher(given) {
        watchers = given
        return { same: async () => true, state: () => world.state, stop: () => undefined }
      },
      screen: {
        show: (text) => void Object.assign(world, { notice: text }),
        hide: () => void Object.assign(world, { notice: '' }),
      },
    },
    config(),
    { guard },
  )
  return { phone, tab, world, watch, tell: () => watchers }
}

const changed = config({ classes: [{ id: 'c1', name: '四班' }] })

test('speaks up after a minute, refuses to reload over work, and is silent when all is as before', async () => {
  let reason = '还有未提交的成绩，请先提交或清空后再切换班级'
  const { phone, tab, world, watch } = openPage(() => reason)
  world.live = changed
  // Without `checkNow` the first read waits the full 60 seconds: none at 59, one by 61.
  await phone.clock.advance(59_000)
  expect(world.notice).toBe('')
  await phone.clock.advance(2000)
  expect(world.notice).toBe('电脑名单或项目已更新。当前录入保持不变。')

  watch.press()
  expect(world.notice).toBe('还有未提交的成绩，请先提交或清空后再刷新名单')
  expect(tab.addresses).toEqual([])
  reason = ''
  watch.press()
  expect(tab.addresses).toHaveLength(1)

  // The next read falls 60 seconds after the last; a fingerprint equal to the first one hides the
  // notice.
  world.live = config()
  await phone.clock.advance(60_000)
  expect(world.notice).toBe('')
})

test('goes on after a glance at another app, and ends with the teacher or the computer', async () => {
  const { phone, tab, world, tell } = openPage()
  world.state = 'checking'
  tab.hide()
  await phone.clock.advance(300_000)
  expect(world.reads).toBe(0)

  world.live = changed
  // Becoming visible triggers a look, but `checking` stops it before the read and no timer is set.
  // Only `returned` gets the reading going again.
  tab.show()
  await phone.clock.settle()
  expect(world.reads).toBe(0)
  world.state = 'same'
  tell().returned?.()
  await phone.clock.settle()
  expect(world.notice).not.toBe('')

  world.form = 'another computer'
  await phone.clock.advance(60_000)
  expect([world.notice, world.reads]).toEqual(['', 1])
  // Ending is final: the old scope coming back does not revive the watch.
  world.form = 'pc'
  await phone.clock.advance(120_000)
  expect(world.reads).toBe(1)
})
