/*
 * Keeps the messages that a parent reads in the app and the devices registered for push. Other
 * code adds messages through tellParent, and the routes here list them and mark them as read. Each
 * route that touches rows compares or stores the caller's account id, so parents work on their own
 * rows. Devices are added and removed by registration id.
 */
import * as v from 'valibot'
import { DAY_MS } from '../../../../src/kit/time/cloud-days.ts'
import { parent } from '../../accounts/guards.ts'
import { id } from '../../ground/fields.ts'
import { anyone, type Family, found, route } from '../../ground/route.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { table } from '../../ground/store.ts'

interface OfParent {
  id: string
  schoolId: string
  parentId: string
}

const messages = table<OfParent & { message: string; createdAt: number; readAt: number | null }>('message')
/** The id is the device's registration. No push leaves this cloud. */
export const pushDevices = table<OfParent>('push-device')

/**
 * Age is checked when the list is read. Nothing here deletes older messages, and one exactly 30
 * days old is no longer listed.
 */
const KEPT_MS = 30 * DAY_MS
const MOST_LISTED = 50

const device = v.strictObject({ registrationId: id })

export const messageFamily: Family = {
  name: 'parent-messages',
  routes: [
    route('GET /parent/subscribe-config', { who: anyone }, () => ({ data: { templateIds: [] } })),

    route('GET /parent/notifications', { who: parent }, ({ school, account, now }) => ({
      data: school(messages)
        .where(({ parentId, createdAt }) => parentId === account.id && createdAt > now - KEPT_MS)
        .slice(-MOST_LISTED)
        .reverse(),
      pushAvailable: true,
      pushPlatforms: ['android', 'hmos'],
    })),

    route('POST /parent/notifications/read', { who: parent, body: v.strictObject({ id }) }, (call) => {
      const { school, account, body, now } = call
      // Matching the parent as well gives somebody else's message the same answer as one that does
      // not exist.
      const own = school(messages).find((row) => row.id === body.id && row.parentId === account.id)
      // A message that was already read keeps its first readAt, so repeating the request does not
      // move the time.
      school(messages).put({ ...found(own, '消息不存在'), readAt: own?.readAt ?? now })
      return {}
    }),

    route('POST /parent/notifications/device', { who: parent, body: device }, ({ school, account, body }) => {
      school(pushDevices).add({ id: body.registrationId, parentId: account.id })
      return {}
    }),

    route(
      'POST /parent/notifications/disable',
      { who: parent, body: device },
      ({ school, account, body }) => {
        // Both the registration and the parent must match, so one parent cannot switch off a
        // device registered to another.
        school(pushDevices).removeWhere(
          (row) => row.id === body.registrationId && row.parentId === account.id,
        )
        return {}
      },
    ),
  ],
}

/**
 * Asks for no more than the school's tables and the time, so a route can pass its whole call. The
 * message starts out unread.
 */
export function tellParent(
  { school, now }: { school: SchoolDb; now: number },
  parentId: string,
  message: string,
) {
  school(messages).add({ parentId, message, createdAt: now, readAt: null })
}
