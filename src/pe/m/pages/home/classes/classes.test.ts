/*
 * Checks how classes are built from a configuration, how a name and an id lead to one of them, and
 * which class a visit begins with. The cases share one configuration and the entries built from
 * it; the last test instead runs the whole selection against a simulated browser tab.
 */
import { describe, expect, it } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { classLabel } from '../../../score-entry/class-scope/score-classes.ts'
import { findHomeClass, homeClasses, initialClass } from './classes.ts'
import { createClassSelection } from './selection.ts'

const student = (classId: string, className: string) => ({ student_uid: '', name: '', classId, className })

/**
 * Class 7 has students under two names and takes that of the first. 三班 yields three entries: 31,
 * 32 and one without an id. 9 goes by another name in the class list. 40 has no students but one
 * PE class, so it is listed; 41 has neither and is not.
 */
const config: HubConfig = {
  ok: true,
  students: [
    student('7', '一班'),
    student('7', '旧一班'),
    student('31', '三班'),
    student('32', '三班'),
    student('', '三班'),
    student('9', '九班'),
    student('', ''),
  ],
  classes: [
    { id: '7', name: '一班' },
    { id: '31', name: '三班' },
    { id: '32', name: '三班' },
    { id: '9', name: '改名的九班' },
    { id: '40', name: '新班' },
    { id: '41', name: '没有体育课的班' },
  ],
  peClasses: [{ peClassId: 'p40', rosterClassId: '40', name: '新班' }],
}
const classes = homeClasses(config)
const phoneOnly: HubConfig = { ok: true, __local: true, students: [student('', '二班'), student('', '二班')] }

it('lists classes by their number, and new PE classes before they have students', () => {
  // Both sides are sorted, so this checks the labels and student counts but not the order of the
  // list.
  expect(classes.map((entry) => `${classLabel(entry, classes)} ${entry.students.length}`).sort()).toEqual(
    ['一班 2', '三班 1', '三班 · 编号 31 1', '三班 · 编号 32 1', '九班 1', '新班 0', '未分班 1'].sort(),
  )
})

describe('a class is found only beyond doubt', () => {
  // Name, id and the id that should be found. 三班 alone fits three entries and so finds none, and
  // 一班 with 32 contradicts itself.
  it.each([
    ['', '7', '7'],
    ['一班', '', '7'],
    ['三班', '', undefined],
    ['三班', '32', '32'],
    ['一班', '32', undefined],
    ['九班', '9', undefined],
    ['新班', '40', '40'],
    ['', '', undefined],
  ])('%s %s', (name, id, found) => {
    expect(findHomeClass(config, classes, { name, id })?.id).toBe(found)
  })

  it('with the phone’s own roster the name is enough', () => {
    expect(findHomeClass(phoneOnly, homeClasses(phoneOnly), { name: '二班', id: '' })?.students).toHaveLength(
      2,
    )
  })

  it('without a class list of the computer there is none', () => {
    const { classes: _, ...older } = config
    expect(findHomeClass(older, homeClasses(older), { name: '一班', id: '7' })).toBeUndefined()
  })
})

// Query, remembered class, expected id, unresolved text and, in some rows, the lesson's class. An
// empty c still counts as naming a class, so the remembered one is not used; c=三班 borrows the
// remembered id 32 because the names agree.
it.each([
  ['tab=class&c=一班', { name: '三班', id: '32' }, '7', ''],
  ['c=三班', { name: '三班', id: '32' }, '32', ''],
  ['c=', { name: '三班', id: '32' }, undefined, ''],
  ['', { name: '三班', id: '32' }, '32', ''],
  ['', { name: '没了', id: '99' }, undefined, '没了|99'],
  ['', { name: '', id: '' }, classes.find(({ id }) => ['7', '31', '32', '40'].includes(id))?.id, ''],
  ['', { name: '', id: '' }, '32', '', { name: '三班', id: '32' }],
  ['', { name: '一班', id: '7' }, '7', '', { name: '三班', id: '32' }],
])(
  'a visit with "%s" after %j begins with %s',
  (query, remembered, id, unresolved, ofLesson?: { name: string; id: string }) => {
    const first = initialClass(config, classes, new URLSearchParams(query), remembered, ofLesson)
    expect([first.entry?.id, first.unresolved]).toEqual([id, unresolved])
  },
)

it('the class that was chosen last outlives the one that a link has named', () => {
  const address = 'https://school.test/m/index.html?tab=class&c=一班&cid=7&t=code'
  const { env } = testPhone().openTab({ address })
  const visit = createClassSelection(env, config)
  expect(visit.selected.value?.id).toBe('7')
  const other = visit.findClass('三班', '32')
  if (other) visit.selectClass(other)
  // A second selection on the same env plays the next visit. It finds 32 only because the first
  // one took c and cid out of the address, which would otherwise win over the remembered class.
  expect(createClassSelection(env, config).selected.value?.id).toBe('32')
  expect(env.page.address().search).toBe('?tab=class&t=code')
})
