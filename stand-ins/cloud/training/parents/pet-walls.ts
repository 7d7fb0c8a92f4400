/*
 * Shows parents the pet walls of the classes their approved children are in. The route collects
 * the class names and picks the school's walls by them, so a parent with no such child gets an
 * empty list. The start data stores one ready-made snapshot, which is sent on as it was stored.
 */
import { parentOwner } from '../../../owners.ts'
import { parent } from '../../accounts/guards.ts'
import { type Family, route } from '../../ground/route.ts'
import { schoolDb } from '../../ground/school-rows.ts'
import { table } from '../../ground/store.ts'
import { childrenOf } from './tables.ts'

const petWalls = table<{ id: string; schoolId: string; className: string; snapshot: object }>('pet-wall')

const CLASS_NAME = '五年级3班'
const PETS = [
  { kind: 12, name: '青岚龙', lv: 6 },
  { kind: 3, name: '卯兔', lv: 4 },
  { kind: 15, name: '霜牙狼', lv: 4 },
  { kind: 8, name: '申猴', lv: 3 },
  { kind: 19, name: '星火精灵', lv: 2 },
  { kind: 10, name: '戌狗', lv: 2 },
]

/** Nothing here publishes a wall, so one class has one from the start. */
export const petWallFamily: Family = {
  name: 'pet-walls',
  routes: [
    route('GET /parent/class-pet-wall', { who: parent }, (call) => {
      // Two children in one class give one name, and their wall is listed once.
      const classes = new Set(childrenOf(call).map(({ className }) => className))
      return { data: call.school(petWalls).where(({ className }) => classes.has(className)) }
    }),
  ],
  startData({ db, now }) {
    // The pet count follows PETS, but the level figures are written by hand and must change with
    // it: (6 + 4 + 4 + 3 + 2 + 2) / 6 = 3.5, with 6 the highest.
    const snapshot = {
      className: CLASS_NAME,
      pets: PETS.map((pet) => ({ ...pet, exp: 12, expMax: 40 })),
      petCount: PETS.length,
      avgLv: 3.5,
      maxLv: 6,
      graduations: 1,
      tank: { stage: 2, total: 7, story: '穿过风之峡谷', exp: 260, nextNeed: 400, pct: 65 },
      syncedAt: new Date(now).toISOString(),
    }
    schoolDb(db, parentOwner.workspaceId)(petWalls).add({ className: CLASS_NAME, snapshot })
  },
}
