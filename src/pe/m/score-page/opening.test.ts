/*
 * Opens the page for a range of addresses against one config and boils each outcome down to a
 * string: the joined names of the roster, the kind of a blocked class, or the state itself.
 */
import { expect, test } from 'vitest'
import type { HubConfig } from '../hub/records.ts'
import { openScorePage } from './opening.ts'

const owner = { accountId: 'a', workspaceId: 'w' }
const student = (id: string) => ({ student_uid: id, name: id, className: '九1', classId: 'c1' })
const task = (task_id: string, names: readonly string[]) => ({
  version: 1,
  domain: 'final',
  status: 'open',
  task_id,
  revision: 1,
  ruleFingerprint: 'f',
  batchId: 'b',
  classId: 'c1',
  class_text: '九1',
  owner,
  projects: [{ key: '跳绳', name: '跳绳', unit: 'count', inputKind: 'count' }],
  participants: names.map((id) => ({ id, name: id })),
})
/**
 * 丙 takes part in the task `left` but is not among the students, which blocks that task.
 */
const config = {
  ok: true,
  owner,
  classes: [
    { id: 'c1', name: '九1' },
    { id: 'c2', name: '九2' },
  ],
  students: [student('甲'), student('乙')],
  testTasks: [task('t', ['乙']), task('left', ['乙', '丙'])],
} as HubConfig

// An empty `task=` still counts as asking for a task, since only null means none.
test.each([
  ['c=九1', '甲乙'],
  ['c=九2', ''],
  ['c=九2&cid=c2', 'no-roster'],
  ['', 'no-class'],
  ['c=九1&cid=c2', 'unavailable-class'],
  ['c=九1&cid=c1&task=t', '乙'],
  ['c=九1&cid=c1&task=', 'task-blocked'],
  ['c=九1&task=t', 'task-blocked'],
  ['c=九1&cid=c1&task=left', 'task-blocked'],
])('?%s opens with "%s"', (query, expected) => {
  const opened = openScorePage(config, new URL(`https://localhost/final.html?${query}`), 'final')
  // An empty roster joins to '', which `??` keeps, so 九2 without an id counts as open.
  const names = opened.state === 'open' ? opened.roster.students.map(({ name }) => name).join('') : undefined
  expect(names ?? ('kind' in opened ? opened.kind : opened.state)).toBe(expected)
})
