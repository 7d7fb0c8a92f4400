/*
 * Serves the catalogue of sports and test items, mixing the built-in ones with those a school has
 * added. Administrators add, rename and delete the school's own items, while built-in ones come
 * from the shared catalogue and cannot be changed here. groupsOf places the school's items among
 * the groups of a sport, and isHigherBetter answers for items of either origin.
 */
import * as v from 'valibot'
import {
  EVENT_LABELS,
  SPORT_EVENTS,
  SPORT_LABELS,
  SPORTS,
  type SportKey,
} from '../../../src/training/catalogue/sports.ts'
import { INPUT_TYPES, SUB_EVENTS } from '../../../src/training/catalogue/sub-events.ts'
import { administrator, teacher } from '../accounts/guards.ts'
import { text } from '../ground/fields.ts'
import { type Family, found, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { table } from '../ground/store.ts'

const label = text(20)
const newItem = v.strictObject({
  sport: v.picklist(SPORTS),
  label,
  unit: text(8),
  inputType: v.picklist(INPUT_TYPES),
  higherBetter: v.boolean(),
})

/** The id is the item's key. */
export const customItems = table<v.InferOutput<typeof newItem> & { id: string; schoolId: string }>('custom')

/**
 * Indexes the built-in items by key across all groups, for isHigherBetter.
 */
const builtIn = new Map(Object.values(SUB_EVENTS).flatMap((items) => items.map((item) => [item.key, item])))

export const sportFamily: Family = {
  name: 'sports',
  routes: [
    route('GET /sports/universe', { who: teacher }, ({ school }) => ({
      data: {
        sports: SPORTS.map((key) => ({ key, label: SPORT_LABELS[key], groups: groupsOf(school, key) })),
      },
    })),

    route('POST /sports/items', { who: administrator, body: newItem }, ({ school, body }) => ({
      data: { key: school(customItems).add(body).id },
    })),

    route('PUT /sports/items/:key', { who: administrator, body: v.strictObject({ label }) }, (call) => {
      // The body holds nothing but a label, so a rename leaves the unit, input type and direction
      // as they were.
      call.school(customItems).put({ ...requireItem(call.school, call.params.key), ...call.body })
      return {}
    }),

    route('DELETE /sports/items/:key', { who: administrator }, ({ school, params }) => {
      school(customItems).remove(requireItem(school, params.key).id)
      return {}
    }),
  ],
}

/** Nothing for an item that the catalogue has not, or no longer. */
export function isHigherBetter(school: SchoolDb, key: string): boolean | undefined {
  // A built-in item wins over a school's own with the same key. Undefined means unknown and must
  // not be read as false, which means that lower is better.
  return (builtIn.get(key) ?? school(customItems).get(key))?.higherBetter
}

function requireItem(school: SchoolDb, key: string) {
  // Looks among the school's own items alone, so a built-in key is refused as not found.
  return found(school(customItems).get(key), '测试项不存在')
}

/** A school's own track items belong to no single event, and have a group of their own. */
function groupsOf(school: SchoolDb, sport: SportKey): object[] {
  // A school's own basketball item gets the group 'basketball' and joins the built-in group with
  // that key, if there is one; a track item gets 'track_custom'.
  const group = sport === 'track' ? 'track_custom' : sport
  // The stored id goes out as key, and schoolId is left out of the reply.
  const own = school(customItems)
    .where((item) => item.sport === sport)
    .map(({ id, schoolId: _, ...item }) => ({ ...item, key: id, group, custom: true }))
  const groups = SPORT_EVENTS[sport].map((key) => ({
    key,
    label: EVENT_LABELS[key],
    items: key === group ? [...SUB_EVENTS[key], ...own] : SUB_EVENTS[key],
  }))
  // The extra track group appears only when the school has track items of its own, so no empty
  // group is sent.
  return sport === 'track' && own.length > 0
    ? [...groups, { key: group, label: '自定义', items: own }]
    : groups
}
