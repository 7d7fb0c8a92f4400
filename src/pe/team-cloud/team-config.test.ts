/*
 * Checks how cloud teams, members and plans take the local form, and which event keys may go to
 * the cloud with and without a catalogue.
 */
import { expect, test } from 'vitest'
import { catalogOf, cloudEventUsable } from './events.ts'
import { adaptConfig } from './team-config.ts'

test('gives a plan to its team by id or by an unmistakable name, and counts the sessions of all others', () => {
  const teams = [
    { id: 't1', name: '田径 训练队（男）' },
    { id: 't2', name: '篮球队' },
    { id: 't3', name: '篮球队(女)' },
  ]
  const members = ['archived', 'injured', 'leave'].map((status) => ({
    athleteId: status,
    teamId: 't1',
    status,
  }))
  const on = (date: string) => [{ seq: 1, date }]
  // The name of t1 shortens to 田径, so p1 goes there. 篮球队 fits t2 and t3 alike, which leaves out 2
  // sessions, and the unknown id `gone` leaves out 1 although its name would fit: 3 in all.
  const config = adaptConfig(
    teams,
    [{ id: 't1', members }, null],
    [
      { id: 'p1', teamName: '田径队', sessions: on('2026-09-18') },
      { id: 'p2', ref: 'r2', teamId: 't2', sessions: on('2026-09-17') },
      { teamName: '篮球队', sessions: [...on('2026-09-17'), ...on('2026-09-18')] },
      { teamId: 'gone', teamName: '田径队', sessions: on('2026-09-17') },
    ],
  )
  expect(config.teams.members.map(({ status }) => status)).toEqual(['伤病', 'leave'])
  expect(config.teams.sessions).toMatchObject([
    { session_id: 'r2:1', team_id: 't2' },
    { session_id: 'p1:1', team_id: 't1', venue: '' },
  ])
  expect(config.unmatchedPlans).toBe(3)
})

const items = [{ key: 'high_jump', higherBetter: 1 }, { key: 'high_jump' }]
const catalog = catalogOf({ sports: [{ groups: [{ items }] }] })

// `constructor` is a name that plain objects inherit, so a lookup by bare key would find it.
test.each([
  ['hj', null, undefined, true],
  ['sttj', null, true, false],
  ['constructor', null, undefined, false],
  ['hj', catalog, true, true],
  ['hj', catalog, false, false],
  ['lj', catalog, true, false],
])(
  '%s with the catalogue %j and higher-is-better %s may go to the cloud: %s',
  (key, known, higher, usable) => {
    expect(cloudEventUsable(key, known, higher)).toBe(usable)
  },
)
