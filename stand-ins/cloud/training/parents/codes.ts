/*
 * Issues week-long codes that tie a parent to one athlete, and redeems them. A teacher's request
 * stores the code under one id as both a child code and an invite for a parent's registration.
 * Resolving a code tells anyone which school it leads to and changes nothing, while binding takes
 * up a use and writes an approved binding. Both go through usableCode, which answers with the
 * stored row or with the key of a refusal.
 */
import * as v from 'valibot'
import { LINK_CODE_SIGNS } from '../../../../src/kit/account/snapshot.ts'
import { DAY_MS } from '../../../../src/kit/time/cloud-days.ts'
import { Refusal } from '../../../common/refusal.ts'
import { parent, teacher } from '../../accounts/guards.ts'
import { invites, schools } from '../../accounts/tables.ts'
import { text } from '../../ground/fields.ts'
import { anyone, type Family, found, route, type World } from '../../ground/route.ts'
import { newCode } from '../../ground/secrets.ts'
import { table } from '../../ground/store.ts'
import { athletes } from '../tables.ts'
import { bind } from './tables.ts'

interface ChildCode {
  /** The code itself. */
  id: string
  schoolId: string
  athleteId: string
  expiresAt: number
  usedBy: string[]
}

const childCodes = table<ChildCode>('child-code')

const LIFE_MS = 7 * DAY_MS
/** One for each of a child's parents. */
const USES = 2
const REFUSALS = { invalid: '邀请码无效', expired: '邀请码已过期', exhausted: '邀请码已被用完' }

const typed = v.strictObject({ code: text(64) })

/** A coach makes a code for one athlete, and whoever types it follows that athlete at once. */
export const childCodeFamily: Family = {
  name: 'child-codes',
  routes: [
    route('POST /athletes/:id/parent-invite', { who: teacher }, ({ db, school, schoolId, now, params }) => {
      const athleteId = found(school(athletes).get(params.id), '学员不存在').id
      const [code, expiresAt] = [newCode(LINK_CODE_SIGNS, 6), now + LIFE_MS]
      school(childCodes).add({ id: code, athleteId, expiresAt, usedBy: [] })
      // A parent without an account registers with the same code.
      db(invites).put({ id: code, schoolId, role: 'parent' })
      return { data: { code, expiresAt } }
    }),

    route('POST /parent/resolve-code', { who: anyone, body: typed }, (call) => {
      const code = usableCode(call, call.body.code)
      if (typeof code === 'string') return { data: { valid: false, reason: code } }
      const { schoolId } = code
      return { data: { valid: true, schoolId, schoolName: call.db(schools).get(schoolId)?.name } }
    }),

    route('POST /parent/bind-by-code', { who: parent, body: typed }, (call) => {
      const { school, account } = call
      const code = usableCode(call, call.body.code)
      if (typeof code === 'string') throw new Refusal(422, 'INVITE_INVALID', REFUSALS[code])
      // usableCode searches across schools, but this lookup stays in the caller's own. A code from
      // another school finds no athlete here and is refused before a use is taken.
      const child = school(athletes).get(code.athleteId)
      if (!child) throw new Refusal(422, 'INVITE_INVALID', '这个邀请码不属于当前学校')
      // The set keeps one parent from taking both uses: when usedBy is [a] and a types the code
      // again, it stays [a].
      school(childCodes).put({ ...code, usedBy: [...new Set([...code.usedBy, account.id])] })
      bind(school, account.id, child.id, 'approved')
      return { message: `已绑定${child.name}` }
    }),
  ],
}

function usableCode({ db, now }: World, typedCode: string): ChildCode | keyof typeof REFUSALS {
  const code = db(childCodes).get(typedCode)
  if (!code || !db(athletes).get(code.athleteId)) return 'invalid'
  // The end is exclusive, so a code is already expired at exactly expiresAt. One that is both
  // expired and used up reports 'expired'.
  if (code.expiresAt <= now) return 'expired'
  return code.usedBy.length < USES ? code : 'exhausted'
}
