/*
 * Opens the books, the inbox and the staging of one teacher at one school and ties them together:
 * the inbox works on the books, the staging on the inbox, and the books look back at the staging's
 * batches.
 */
import { join } from 'node:path'
import type { OwnerIds } from '../../src/pe/m/hub/records.ts'
import { type Books, openBooks } from './books/books.ts'
import type { Device } from './identity/device.ts'
import { type Inbox, openInbox } from './inbox.ts'
import { earlierRecords } from './school/earlier-records.ts'
import type { School } from './school/school.ts'
import { openStaging, type Staging } from './transfers/staging.ts'

/** What the computer holds for one teacher at one school; another one sees nothing of it. */
export interface Workspace {
  owner: OwnerIds
  books: Books
  inbox: Inbox
  staging: Staging
}

export interface WorkspaceWorld {
  folder: string
  school: School
  device: Device
  now(): Date
}

export function openWorkspace({ accountId, workspaceId }: OwnerIds, world: WorkspaceWorld): Workspace {
  const { folder, school, device, now } = world
  const owner = { accountId, workspaceId }
  // Account a1 at school s1 keeps its points in `a1.s1.points.jsonl`. Encoding stops a slash in an
  // id from naming another folder.
  const file = (kind: string) =>
    join(folder, `${encodeURIComponent(accountId)}.${encodeURIComponent(workspaceId)}.${kind}.jsonl`)

  // `staging` is declared further down, so it is reached through a function. Calling that function
  // before `openStaging` has returned would throw.
  const books: Books = openBooks(school, file('points'), () => staging.batches())
  const inbox = openInbox(file('inbox'), books, now, earlierRecords(school, now()))
  const staging = openStaging(file('transfers'), {
    owner,
    identity: () => device.identity,
    inbox,
    school,
    now,
  })
  return { owner, books, inbox, staging }
}
