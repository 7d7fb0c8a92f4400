/*
 * Turns the signed-in teacher's books into analysis feeds. A phone gets the business chosen at the
 * desk, with a manifest around it, and the file covers all of them. Both go through feedOf, which
 * mirrors the books afresh on each call, so a feed shows them as they stand at that moment.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { Business } from '../../../src/pe/analysis/history/history-feed.ts'
import { createHistory } from '../../../src/pe/analysis/history/pe-m-history.ts'
import { createCatalogue } from '../../../src/pe/entrance/catalogue/catalogue.ts'
import { PE_ENTRANCE_CORE } from '../../../src/pe/entrance/entrance-core.ts'
import { Refusal } from '../../common/refusal.ts'
import { defaultOwner, otherSchool } from '../../owners.ts'
import type { Device } from '../identity/device.ts'
import type { School } from '../school/school.ts'
import type { Workspace } from '../workspace.ts'
import { mirrorOf } from './mirror.ts'

interface SnapshotWorld {
  device: Device
  school: School
  /** Fails while nobody is signed in. */
  workspace(): Workspace
  scope(): Business
  now(): Date
}

const LABELS = { fitness: '体质健康', final: '期末成绩', entrance: '体育中考', team: '训练' }
const SNAPSHOT_LIFE_MS = 10 * 60_000

/**
 * Other members of the request are dropped, and a request lacking either id makes v.parse throw.
 */
const asker = v.object({ accountId: v.string(), workspaceId: v.string() })

/** The books as the phone's analysis gets them. */
export function createSnapshots({ device, school, workspace, scope, now }: SnapshotWorld) {
  const history = createHistory({ standards: createCatalogue(), entranceCore: PE_ENTRANCE_CORE })

  function feedOf(covering: Business | 'all') {
    const { books, owner } = workspace()
    const { schoolName } = owner.workspaceId === otherSchool.workspaceId ? otherSchool : defaultOwner
    const mirror = mirrorOf(books, school, schoolName, now())
    const { feed } = history.buildAnalysisFeed(mirror, { scope: covering, exportedAt: now().toISOString() })
    // Has to run before the feed is returned: the mirror it was built from carries student numbers
    // and phones, and a throw here stops the snapshot and the file alike.
    history.assertNoSensitive(feed)
    return feed
  }

  return {
    /** For the phone app, of the business that the desk has chosen. */
    snapshot(request: unknown): object {
      const { accountId, workspaceId } = v.parse(asker, request)
      const { owner } = workspace()
      if (accountId !== owner.accountId || workspaceId !== owner.workspaceId) {
        throw new Refusal(409, 'HUB_ACCOUNT_MISMATCH', '电脑上登录的不是这位老师或这所学校')
      }
      // Each call gets a new snapshotId, even for unchanged books, and expires 600,000 ms after
      // now().
      const manifest = {
        ...owner,
        expiresAt: now().getTime() + SNAPSHOT_LIFE_MS,
        snapshotId: randomUUID(),
        sourceDeviceId: device.identity.deviceId,
        dataGeneration: '1',
        summary: { scope: scope(), label: LABELS[scope()] },
      }
      // Nothing is awaited since the manifest was made, so its summary and the feed name the same
      // business.
      return { manifest, feed: feedOf(scope()) }
    },
    /** The file with every business. */
    file: () => feedOf('all'),
  }
}
