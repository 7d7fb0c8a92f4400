/*
 * Keeps a school's list of class names and counts the athletes in each. The link between a class
 * and its athletes is the name itself, not an id. That is why a name may occur only once in a
 * school, and why a rename has to rewrite the athletes as well.
 */
import * as v from 'valibot'
import { Refusal } from '../../../common/refusal.ts'
import { defaultOwner } from '../../../owners.ts'
import { administrator, teacher } from '../../accounts/guards.ts'
import { text } from '../../ground/fields.ts'
import { type Family, found, route, type World } from '../../ground/route.ts'
import { type SchoolDb, schoolDb } from '../../ground/school-rows.ts'
import { table } from '../../ground/store.ts'
import { athletes } from '../tables.ts'

export const classes = table<{ id: string; schoolId: string; name: string }>('class')

const named = v.strictObject({ name: text(32) })

/** The agreed class names. Athletes carry their class as text, which a deleted entry leaves alone. */
export const classFamily: Family = {
  name: 'classes',
  routes: [
    route('GET /classes', { who: teacher }, ({ school }) => ({
      data: school(classes)
        .all()
        .map(({ id, name }) => ({ id, name, athleteCount: pupilsOf(school, name).length })),
    })),

    route('POST /classes', { who: administrator, body: named }, ({ school, body }) => {
      requireFreeName(school, body.name)
      return { data: school(classes).add(body) }
    }),

    route('PUT /classes/:id', { who: administrator, body: named }, ({ school, now, params, body }) => {
      const before = requireClass(school, params.id)
      // An unchanged name is not looked up, as the class would collide with itself.
      if (body.name !== before.name) requireFreeName(school, body.name)
      // The athletes are found by the old name, so it must come from the row as it was before the
      // change. They get a new updatedAt because their own row changes too.
      for (const athlete of pupilsOf(school, before.name)) {
        school(athletes).put({ ...athlete, className: body.name, updatedAt: now })
      }
      return { data: school(classes).put({ ...before, ...body }) }
    }),

    route('DELETE /classes/:id', { who: administrator }, ({ school, params }) => {
      school(classes).remove(requireClass(school, params.id).id)
      return {}
    }),
  ],
  startData,
}

/**
 * Also used when an athlete is moved to a class by id, so both places refuse an unknown class
 * alike.
 */
export const requireClass = (school: SchoolDb, id: string) => found(school(classes).get(id), '班级不存在')

const pupilsOf = (school: SchoolDb, name: string) =>
  school(athletes).where(({ className }) => className === name)

function requireFreeName(school: SchoolDb, wanted: string): void {
  if (school(classes).find(({ name }) => name === wanted))
    throw new Refusal(409, 'CLASS_EXISTS', '已有同名班级')
}

function startData({ db }: World): void {
  const school = schoolDb(db, defaultOwner.workspaceId)
  const names = school(athletes)
    .all()
    .map(({ className }) => className)
  // Class names 'A', 'A' and '' give one class 'A'. The athletes must be in the store before this
  // runs.
  for (const name of new Set(names.filter(Boolean))) school(classes).add({ name })
}
