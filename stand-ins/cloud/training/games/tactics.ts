/*
 * Keeps tactic boards for two sports and lets teachers list, save and delete them. One POST serves
 * both creating and changing, told apart by whether the body has an id. The players and arrows
 * must be arrays, but their elements may be anything, so a reader cannot rely on their shape.
 */
import * as v from 'valibot'
import { teacher } from '../../accounts/guards.ts'
import { id, text } from '../../ground/fields.ts'
import { type Family, found, route } from '../../ground/route.ts'
import { table } from '../../ground/store.ts'

const sport = v.picklist(['basketball', 'football'])
const board = v.strictObject({
  id: v.optional(id),
  sport,
  name: text(60),
  data: v.strictObject({ players: v.array(v.unknown()), arrows: v.array(v.unknown()) }),
})

type Board = Omit<v.InferOutput<typeof board>, 'id'>

export const tactics = table<Board & { id: string; schoolId: string }>('tactic')

export const tacticFamily: Family = {
  name: 'tactics',
  routes: [
    route('GET /tactics', { who: teacher, query: v.strictObject({ sport: v.optional(sport) }) }, (call) => ({
      data: call
        .school(tactics)
        .where((tactic) => tactic.sport === (call.query.sport ?? tactic.sport))
        .reverse(),
    })),

    route('POST /tactics', { who: teacher, body: board }, ({ school, body: { id: known, ...content } }) => {
      const rows = school(tactics)
      // The stored row is spread first, so its id and schoolId stay while the content is replaced.
      // An unknown id is refused and creates nothing.
      const saved = known
        ? rows.put({ ...found(rows.get(known), '战术不存在'), ...content })
        : rows.add(content)
      return { data: { id: saved.id } }
    }),

    route('DELETE /tactics/:id', { who: teacher }, ({ school, params }) => {
      school(tactics).remove(found(school(tactics).get(params.id), '战术不存在').id)
      return {}
    }),
  ],
}
