/*
 * Checks which parts of the training menu are drawn for which options, and which tapped
 * notifications open a page. The menu is rendered to a string and its links are counted; the
 * reminders run against a simulated phone whose notification plugin hands its listener to the
 * test.
 */
import { expect, test } from 'vitest'
import { testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { markup } from '../../../../kit/ui/markup.ts'
import { TrainingMenu, type TrainingMenuOptions } from './list.tsx'
import { followReminders } from './reminder.ts'

/**
 * Splitting gives one piece more than there are matches: `a-b-c` split at the dash has 3 pieces,
 * so the count is 2.
 */
const count = (html: string, part: string) => html.split(part).length - 1

test.each<[TrainingMenuOptions, { links: number; local: number }]>([
  [
    { inApp: true, local: false },
    { links: 20, local: 0 },
  ],
  [
    { inApp: false, local: true },
    { links: 0, local: 1 },
  ],
  [
    { inApp: true, role: 'locked' },
    { links: 0, local: 0 },
  ],
])('the menu for %o', (options, { links, local }) => {
  const html = markup(<TrainingMenu {...options} />)
  expect(count(html, 'href="/training/')).toBe(links)
  expect(count(html, 'team.html?mode=local')).toBe(local)
  // The one role in the table is a closed one, so having a role stands for being sent to switch
  // accounts. A row with a teacher would need another condition here.
  expect(count(html, '切换账号')).toBe(options.role ? 1 : 0)
})

const reminder = { title: '澜跃训练提醒', data: { team_id: 't1', date: '2026-09-07' } }

test.each([
  ['a reminder of an earlier version', reminder, 'teacher', 1],
  ['the same, on a phone left to a parent', reminder, 'parent', 0],
  ['one without a team', { ...reminder, data: { team_id: ' ', date: '2026-09-07' } }, 'teacher', 0],
  ['one with half a date', { ...reminder, data: { team_id: 't1', date: '2026-9-07' } }, 'teacher', 0],
  ['another notification', { ...reminder, title: '待办提醒' }, 'teacher', 0],
])('%s', (_, notification, role, opened) => {
  let tap = (_action: object) => {}
  const LocalNotifications = {
    async addListener(_event: string, listener: typeof tap) {
      // An async function runs at once up to its first `await`, so `tap` is already the real
      // listener when `followReminders` returns.
      tap = listener
    },
  }
  const phone = testPhone({
    app: testApp({ plugins: { LocalNotifications } }),
    local: { 'pe-app-active-role': role },
  })
  const tab = phone.openTab()
  // True for the parent as well: the role is looked at when a reminder is tapped, not when
  // listening begins.
  expect(followReminders(tab.env)).toBe(true)
  tap({ notification })
  expect(tab.addresses).toHaveLength(opened)
})
