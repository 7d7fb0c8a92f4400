import { expect, it } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { createContext, type LessonContext, withLesson } from '../../../shell/lessons/resolution.ts'
import { createActiveLesson } from './active.ts'

const MONDAY = '2026-09-07'
const KEY = 'pe-m-current-lesson.v1'
const entry = (id: string, classId: string) => ({
  id,
  weekday: 1,
  period: id,
  classId,
  className: `${classId}班`,
})
const config: HubConfig = {
  ok: true,
  owner: { accountId: 'a1', workspaceId: 's1' },
  schedule: [entry('1', '7'), entry('2', '8')],
}

function lessonOf(id: string, classId: string, date = MONDAY): LessonContext {
  const lesson = createContext(config, date, entry(id, classId), classId, `p${classId}`)
  if (!lesson) throw new Error('no lesson')
  return lesson
}

const own = lessonOf('1', '7')
const others = lessonOf('2', '8')
const lastWeeks = lessonOf('1', '7', '2026-08-31')

it.each<[string, { given?: LessonContext; kept?: LessonContext }, string | undefined, boolean]>([
  ['the lesson in the address', { given: own, kept: others }, '1', true],
  ['the kept one without it', { kept: own }, '1', true],
  [
    'none when the address names another class’s, and the kept one stays',
    { given: others, kept: own },
    undefined,
    true,
  ],
  ['none when the kept one is another class’s', { kept: others }, undefined, false],
  ['none when the kept one is of another day', { kept: lastWeeks }, undefined, false],
])('begins with %s', (_, { given, kept }, expected, stays) => {
  const phone = testPhone({ local: kept ? { [KEY]: JSON.stringify(kept) } : {} })
  const address = withLesson('https://school.test/pe/m/index.html', given)
  const { lesson } = createActiveLesson({
    env: phone.openTab({ address }).env,
    hub: { ownedKey: (key) => key, localDate: () => MONDAY },
    config,
    scope: { classId: '7', className: '7班', peClassId: 'p7' },
  })
  expect([lesson.value?.scheduleId, phone.storage.has(KEY)]).toEqual([expected, stays])
})
