import { expect, test } from 'vitest'
import { makeSchool } from '../../../../../stand-ins/computer/school/school.ts'
import { PE_TEST_TASK_CLIENT } from './client.tsx'

const { list, get, participants, project, decorate } = PE_TEST_TASK_CLIENT
const owner = { accountId: 'a1', workspaceId: 's1' }
const school = makeSchool(new Date('2026-09-07T00:00:00Z'))
const published = school.testTasks.map((task) => ({ ...task, owner }))
/**
 * Picked by position, the first and the fourth, so this depends on the order in which the school
 * holds its tasks.
 */
const [fitness, , , team] = published
/**
 * The changes replace whole top-level values: a row with `projects` drops all the projects of the
 * fitness task.
 */
const ofTask = <T>(changes: T) => ({ owner, testTasks: [{ ...fitness, ...changes }] })
const time = { key: 'k', name: 'n', unit: '秒', inputKind: 'time' }

// `roster:7` and 7 both come down to the id `7`, so that row names one participant twice. The
// `team_record` row fails because that domain asks for a team and a date in place of a class.
test.each<[object, boolean]>([
  [{}, true],
  [{ projects: [{ ...time, unit: '', inputKind: 'score' }] }, true],
  [{ version: '1' }, false],
  [{ status: 'done' }, false],
  [{ revision: 1.5 }, false],
  [{ revision: 0 }, false],
  [{ classId: '' }, false],
  [{ owner: { ...owner, workspaceId: 's2' } }, false],
  [{ projects: [{ ...time, unit: '米' }] }, false],
  [{ projects: [time, time] }, false],
  [{ projects: [null] }, false],
  [
    {
      participants: [
        { id: 'roster:7', name: 'x' },
        { id: 7, name: 'y' },
      ],
    },
    false,
  ],
  [{ domain: 'team_record' }, false],
])('a task with %j is listed: %s', (changes, listed) => {
  // The source holds a single task, so true stands for a length of 1 and false for 0.
  expect(list(ofTask(changes))).toHaveLength(Number(listed))
})

test('a task is found by id and kind, for its own teacher alone', () => {
  const config = { owner, testTasks: published }
  expect(list(config)).toHaveLength(4)
  expect(get(config, 'task-fitness', 'fitness')?.revision).toBe(1)
  expect(get(config, 'task-fitness', 'final')).toBe(null)
  expect(list({ testTasks: published })).toEqual([])
})

test('the roster is cut to exactly the participants, or refused', () => {
  const task = get({ owner, testTasks: published }, 'task-fitness', 'fitness')
  const rows = school.students
  const chosen = participants(task, rows)
  expect(chosen).toHaveLength(40)
  const [first, second] = chosen ?? []
  if (!first || !second) throw new Error('Nobody takes part')
  const others = rows.filter((row) => row !== first)
  // In turn: one participant missing, one there twice, one replaced by a second copy of another, a
  // wrong name and a wrong grade. The third still has 40 rows but only 39 different ids, which is
  // why `taskRows` compares both counts.
  for (const changed of [
    others,
    [...rows, first],
    [...others, second],
    [...others, { ...first, name: '别人' }],
    [...others, { ...first, grade: 1 }],
  ]) {
    expect(participants(task, changed)).toBe(null)
  }
  expect(participants(null, others)).toBe(others)
  const ofTeam = get({ owner, testTasks: [team] }, 'task-team', 'team_record')
  // Team rows are known by `member_id` and compared by name alone; the gender `?` shows that it is
  // not looked at.
  const members = (ofTeam?.participants ?? []).map(({ id, name }) => ({ member_id: id, name, gender: '?' }))
  expect(participants(ofTeam, members, true)).toEqual(members)
})

test('records carry the task and its rules', () => {
  const task = get({ owner, testTasks: published }, 'task-fitness', 'fitness')
  const payload = { batch_id: 'b', task_id: 'old' }
  expect(decorate(null, payload)).toBe(payload)
  expect(decorate(task, payload)).toEqual({
    batch_id: 'b',
    task_id: 'task-fitness',
    task_revision: 1,
    task_rule_fingerprint: 'task-fitness-rules-1',
  })
  // The caller's payload keeps its old id, because `decorate` writes into a copy.
  expect(payload.task_id).toBe('old')
  expect([project(task, 'run_50m_s'), project(task, 'run_50m_s', '米')]).toEqual([true, false])
})
