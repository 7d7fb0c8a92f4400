/*
 * Stores two kinds of settings for a school, each as one text under its key. Teachers read them
 * and administrators replace them. A key with nothing saved reads as null.
 */
import * as v from 'valibot'
import { administrator, teacher } from '../accounts/guards.ts'
import { type Family, route } from '../ground/route.ts'
import { table } from '../ground/store.ts'

const setting = v.strictObject({
  key: v.picklist(['trainingSchedule', 'scoreThresholds']),
  value: v.pipe(v.string(), v.maxLength(65_536)),
})

export const settings = table<{ id: string; schoolId: string; key: string; value: string }>('setting')

/** A school's settings are texts that the cloud does not read. */
export const settingFamily: Family = {
  name: 'settings',
  routes: [
    route('GET /settings/:key', { who: teacher }, ({ school, params }) => ({
      data: school(settings).find(({ key }) => key === params.key)?.value ?? null,
    })),

    route('POST /settings', { who: administrator, body: setting }, ({ school, body }) => {
      // Removing the old row before adding the new one keeps one row for each key, which the read
      // relies on when it takes the first match.
      school(settings).removeWhere(({ key }) => key === body.key)
      school(settings).add(body)
      return {}
    }),
  ],
}
