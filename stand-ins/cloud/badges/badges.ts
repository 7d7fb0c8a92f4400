/*
 * Shows teachers the badges there are and lets them wear one. The definitions are fixed when the
 * module loads, while a row for each account says which badges it owns and which it wears. The
 * list joins the two, and wearing checks both before it stores the choice. Neither route awards a
 * badge.
 */
import * as v from 'valibot'
import { PE_BADGE_MAP } from '../../../src/pe/m/pages/badges/badge-map.ts'
import { Refusal } from '../../common/refusal.ts'
import { defaultOwner } from '../../owners.ts'
import { anyTeacher } from '../accounts/guards.ts'
import { id } from '../ground/fields.ts'
import { type Family, route } from '../ground/route.ts'
import { table } from '../ground/store.ts'

type Definition = [badgeId: string, name: string, conditionText: string]

const definitions: Definition[] = [
  ...PE_BADGE_MAP.SEED.map(({ badgeId, name, conditionText }): Definition => [badgeId, name, conditionText]),
  // Newer than the phone's pictures.
  ['early_bird', '晨练之星', '累计带晨练 ≥ 30 次'],
]

/** By account: badges go with a teacher from school to school. */
const collections = table<{ id: string; owned: string[]; worn: string | null }>('badges')

const choice = v.strictObject({ badgeId: id })

export const badgeFamily: Family = {
  name: 'badges',
  routes: [
    route('GET /commerce/badges', { who: anyTeacher }, ({ db, account }) => {
      // An account without a row owns and wears nothing; reading does not create the row.
      const { owned, worn } = db(collections).get(account.id) ?? { owned: [] as string[], worn: null }
      const badges = definitions.map(([badgeId, name, conditionText]) => ({
        badgeId,
        assetKey: badgeId,
        name,
        conditionText,
        owned: owned.includes(badgeId),
        worn: badgeId === worn,
      }))
      return { data: { badges, wornBadgeId: worn } }
    }),

    route(
      'POST /commerce/badges/wear',
      { who: anyTeacher, body: choice },
      ({ db, account, body: { badgeId } }) => {
        // This check must come first: an unknown badge is not owned either, and would get the 403
        // below instead of a 404.
        if (!definitions.some(([known]) => known === badgeId))
          throw new Refusal(404, 'BADGE_NOT_FOUND', '没有这枚徽章')
        const collection = db(collections).get(account.id)
        // A missing row is refused here too, so the spread below has a collection to copy.
        if (!collection?.owned.includes(badgeId))
          throw new Refusal(403, 'BADGE_NOT_OWNED', '这枚徽章还没获得')
        // One field holds the worn badge, so a new choice takes the old one off.
        db(collections).put({ ...collection, worn: badgeId })
        return { data: { wornBadgeId: badgeId } }
      },
    ),
  ],
  startData({ db }) {
    const owned = ['sample_one', 'fitness_data_officer', 'training_navigator']
    db(collections).put({ id: defaultOwner.accountId, owned, worn: null })
  },
}
