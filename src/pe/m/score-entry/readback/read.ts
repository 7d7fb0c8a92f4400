/*
 * Collects the computer's scores page by page into one result. Each reply is checked against the
 * revision and total of the first page before its rows are added, and its cursor leads to the next
 * request. A reply that does not fit throws, so the rows gathered before it never reach the
 * caller. A result that is merely incomplete is returned and marked partial.
 */
import { isCount } from '../../../../kit/plain-data.ts'
import type { MHub, ScoresPage } from '../../hub/mhub-api.ts'
import type { ScoreReadbackContext } from './merge.ts'
import type { ComputerScoreRow } from './merge-text.ts'

const MOST_PAGES = 30
const PAGE_ROWS = 200

export interface ComputerScores {
  rows: ComputerScoreRow[]
  /** The computer holds more than it gave. */
  partial: boolean
}

/** All pages are of one state of the computer's books. */
interface Version {
  revision: string
  total: number
}

/**
 * Reads every page of the computer's scores for the context. Gives nothing when nobody waits for them any more;
 * fails when the computer does, and when its pages do not belong together.
 */
export async function readScores(
  hub: Pick<MHub, 'getScores'>,
  context: ScoreReadbackContext,
  isWanted: () => Promise<boolean>,
): Promise<ComputerScores | undefined> {
  const { domain, classId, batchId, project } = context
  const rows: ComputerScoreRow[] = []
  // Catches a cursor that comes back, and counts them: the 30th one ends the loop, so at most 30
  // pages of 200 rows, 6000 in all, are read.
  const cursors = new Set<string>()
  let version: Version | undefined
  let omitted = 0
  let cursor = ''
  do {
    const reply = await hub.getScores({
      domain,
      classId,
      ...(batchId && { batchId }),
      project,
      limit: PAGE_ROWS,
      ...(version && { cursor, revision: version.revision }),
    })
    // Asked before the reply is checked, so a read that was given up ends quietly even on a bad
    // page.
    if (!(await isWanted())) return undefined
    version = versionOf(reply, context, version)
    rows.push(...reply.rows.filter(isRow))
    omitted += Number(reply.omitted) || 0
    cursor = nextCursor(reply)
    if (cursors.has(cursor)) throw new Error('The computer gave the same page twice')
    if (cursor) cursors.add(cursor)
  } while (cursor && cursors.size < MOST_PAGES)
  // Rows that isRow refused count as missing: 199 usable rows of a total of 200 make the result
  // partial.
  return { rows, partial: !!cursor || omitted > 0 || rows.length < version.total }
}

function versionOf(reply: ScoresPage, { owner }: ScoreReadbackContext, first: Version | undefined): Version {
  const { ok, revision, total, rows } = reply
  const of = reply['owner'] as ScoreReadbackContext['owner']
  // A context without an owner accepts any; otherwise both ids must match.
  const isOurs = !owner || (of?.accountId === owner.accountId && of.workspaceId === owner.workspaceId)
  const isPage = ok === true && Array.isArray(rows) && rows.length <= PAGE_ROWS && isOurs
  if (!isPage || !revision || typeof revision !== 'string' || !isCount(total)) {
    throw new Error('The computer gave no page of scores')
  }
  if (first && (first.revision !== revision || first.total !== total)) {
    throw new Error('The computer gave pages of different scores')
  }
  return { revision, total }
}

function nextCursor({ nextCursor: cursor }: ScoresPage): string {
  if (cursor === undefined || cursor === null) return ''
  if (typeof cursor !== 'string') throw new Error('The computer gave no readable cursor')
  return cursor
}

const isRow = (row: unknown): row is ComputerScoreRow =>
  typeof row === 'object' && row !== null && typeof (row as ComputerScoreRow).student_uid === 'string'
