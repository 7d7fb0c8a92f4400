/*
 * Saves one timer preset and one rule preset for each teacher at each school, guarded by a
 * revision number. presetRoutes builds the same pair of read and write routes for both, differing
 * in name, kind and whitelist. A write succeeds only when it is based on the revision now stored.
 */
import * as v from 'valibot'
import { ruleTemplateOf, timerPresetOf } from '../../../src/training/presets/whitelists.ts'
import { Refusal } from '../../common/refusal.ts'
import { type AtSchool, anyTeacher } from '../accounts/guards.ts'
import { type Family, found, type Route, route } from '../ground/route.ts'
import { table } from '../ground/store.ts'

const presets = table<{ id: string; schoolId: string; revision: number; value: unknown }>('preset')

/** Each teacher's own, at each school. */
export const presetFamily: Family = {
  name: 'presets',
  routes: [
    ...presetRoutes('timer-default', 'timer-preset', timerPresetOf),
    ...presetRoutes('rule-default', 'rule-template-reference', ruleTemplateOf),
  ],
}

function presetRoutes(name: string, kind: string, whitelist: (value: unknown) => unknown): Route[] {
  // Encoding the three parts as JSON keeps their borders clear, so different parts cannot run
  // together into the same id.
  const idOf = ({ account, schoolId }: AtSchool) => JSON.stringify([account.id, schoolId, name])
  const push = v.strictObject({
    baseRevision: v.pipe(v.number(), v.safeInteger()),
    kind: v.literal(kind),
    value: v.pipe(v.unknown(), v.transform(whitelist), v.check(Boolean)),
  })
  return [
    route(`GET /sync/work/${name}`, { who: anyTeacher }, (call) => {
      const { revision, value } = found(call.school(presets).get(idOf(call)), '还没有保存过预设')
      return { data: { revision, value } }
    }),

    route(`PUT /sync/work/${name}`, { who: anyTeacher, body: push }, (call) => {
      const { school, schoolId, body } = call
      // Nothing saved counts as revision 0, so a first save must send 0. With revision 3 stored, a
      // push based on 3 becomes 4, while one based on 2 is refused and told that 3 is current.
      const revision = school(presets).get(idOf(call))?.revision ?? 0
      if (body.baseRevision !== revision) {
        throw new Refusal(409, 'REVISION_CONFLICT', '云端已有另一份预设', { data: { current: { revision } } })
      }
      school(presets).put({ id: idOf(call), schoolId, revision: revision + 1, value: body.value })
      return { data: { revision: revision + 1 } }
    }),
  ]
}
