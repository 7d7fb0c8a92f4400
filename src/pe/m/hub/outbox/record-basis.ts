/*
 * Gathers what records are judged against: scope, destination, the computer's identity and the
 * class lists of the cached configuration. Two closure variables hold the state: one the
 * configuration last read with the lists taken from it, the other the last result with the key it
 * was made under. While none of these inputs change, the same result object comes back, so a
 * caller may compare it by reference.
 */
import { asText, mapsIn } from '../../../../kit/plain-data.ts'
import { scopeText } from '../account/owner-scope.ts'
import type { HubServices } from '../hub-services.ts'
import { identityKey } from '../link/proof/computer-identity.ts'
import type { HubConfig } from '../records.ts'
import type { KnownClasses, RecordBasis, RecordContexts } from './services.ts'

const ID = /^[A-Za-z0-9_-]{1,128}$/

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'pairs' | 'connection' | 'config'>

/** Reads teacher, computer and configuration once for a whole list of records. */
export function createRecordBasis(hub: Deps): RecordContexts['basis'] {
  let read: { config: HubConfig | null; live: boolean; text: string; known: KnownClasses | null } | undefined
  let last: { key: string; basis: RecordBasis } | undefined

  const isLive = () => hub.connection.now().mode === 'connected' && hub.config.readThisSession()

  /** The computer sends its configuration again and again, as a rule with the same classes in it. */
  const knownNow = () => {
    const config = hub.config.cached()
    const live = isLive()
    // On the first call read is undefined, which differs from null as well, so it gets filled
    // before read.live is looked at.
    if (read?.config !== config || read.live !== live) {
      const known = config && knownClasses(config, live)
      const text = JSON.stringify(known)
      // Equal text keeps the older object: a fresh configuration with the same classes leaves
      // known the same reference, and the check by reference in the returned function still
      // passes.
      read = { config, live, text, known: read?.text === text ? read.known : known }
    }
    return read.known
  }

  return () => {
    const destination = hub.connection.destination()
    const scope = hub.scope.stored()
    const insideApp = hub.surroundings.insideApp()
    const identity = insideApp ? hub.pairs.computer()?.computerIdentity : undefined
    const computer = identityKey(identity) ? identity : undefined
    const known = knownNow()
    const key = JSON.stringify([destination, scope, insideApp, computer])
    // The lists are not part of the key; their reference stands for them, which spares turning
    // them into text on each call.
    if (last?.key !== key || last.basis.known !== known) {
      last = { key, basis: { scope, destination, insideApp, computer, known } }
    }
    return last.basis
  }
}

/** Reads the configuration's lists; nothing for one that belongs to nobody or has no classes. */
function knownClasses(config: HubConfig, live: boolean): KnownClasses | null {
  const { owner, __local: phoneOnly } = config
  if (phoneOnly || !Array.isArray(config.classes) || !owner) return null
  if (!ID.test(owner.accountId) || !ID.test(owner.workspaceId)) return null
  return {
    owner: scopeText(owner),
    classes: mapsIn(config.classes).map((row) => ({
      id: asText(row['id'] || row['class_id']),
      name: asText(row['name'] || row['className']),
    })),
    peClasses: mapsIn(config.peClasses).map((row) => ({
      id: asText(row['peClassId']),
      classId: asText(row['rosterClassId']),
    })),
    fitnessBatches: mapsIn(config['fitnessBatches']).map((row) => ({
      id: asText(row['batch_id']),
      locked: Boolean(row['locked']),
    })),
    live,
  }
}

/** The one entry with this id; nothing when there are several. */
export function onlyOne<T extends { id: string }>(rows: readonly T[], id: string): T | undefined {
  // For rows a, a, b the id a gives nothing and b gives its row. An empty id finds nothing, even
  // where a row's own id is empty.
  const [found, ...others] = id ? rows.filter((row) => row.id === id) : []
  return others.length > 0 ? undefined : found
}
