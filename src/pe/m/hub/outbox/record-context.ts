import type { HubServices, ItemDetails, RecordContexts } from '../hub-services.ts'
import { sameComputer } from '../link/computer-identity.ts'
import { scopeText } from '../owner-scope.ts'
import type { ClassRow, HubConfig, QueueItem, RecordContext } from '../records.ts'
import { RECORD_NUMBER } from './receipt-store.ts'

const CLASS_TYPES: readonly string[] = ['fitness', 'final', 'entrance', 'classscore', 'rollcall']
const ID = /^[A-Za-z0-9_-]{1,128}$/
const DATE = /^\d{4}-\d{2}-\d{2}$/
const MOST_PROJECTS = 16

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'pairs' | 'witnesses' | 'connection' | 'config'>

/** Names a record's class, batch and projects, from the phone's own copy and never from the computer's answer. */
export function createRecordContexts(hub: Deps): RecordContexts {
  const usableConfig = (fresh: boolean) => {
    try {
      const config = hub.config.cached()
      if (!config || config.__local || !Array.isArray(config.classes) || !config.owner) return null
      if (!ID.test(config.owner.accountId) || !ID.test(config.owner.workspaceId)) return null
      const live = hub.connection.now().mode === 'connected' && hub.config.readThisSession()
      return fresh && !live ? null : config
    } catch {
      return null
    }
  }

  const detailsOf = (item: QueueItem, current: string, config: HubConfig | null): ItemDetails => {
    const { destination, data, type } = item
    const target = destination === 'local' ? 'local' : destination === current ? 'current' : 'other'
    if (target === 'other' || (target === 'current' && !isOwnComputer(hub, item))) {
      return {
        target,
        contextAvailable: false,
        classId: '',
        className: '',
        batchId: '',
        projects: [],
        studentCount: 0,
      }
    }
    const classId = textMember(data, 'classId', 'class_id')
    const rows = studentRows(data)
    const uids = rows.map((row) => row['student_uid']).filter((uid) => uid)
    return {
      target,
      contextAvailable: true,
      classId,
      className: textMember(data, 'className', 'class_text') || nameOf(onlyClass(config, classId)),
      batchId: textMember(data, 'batchId', 'batch_id'),
      projects: type === 'fitness' ? fitnessProjects(rows) : oneProject(data),
      projectLabel: textMember(data, 'project_name', 'projectName', 'itemName'),
      studentCount: new Set(uids).size + (data['student_uid'] ? 1 : 0),
    }
  }

  return {
    usableConfig,
    detailsOf,
    clean: cleanContext,
    ofItem(item) {
      const config = usableConfig(true)
      const { type, data, destination, ownerScope } = item
      const owner = config?.owner && scopeText(config.owner)
      if (!config || !owner || !CLASS_TYPES.includes(type)) return null
      if (destination !== hub.connection.destination() || ownerScope !== hub.scope.stored()) return null
      const named = data['owner'] as HubConfig['owner']
      if (named && scopeText(named) !== owner) return null
      const classId = cleanText(data['classId'] ?? data['class_id'], 128)
      const className = cleanText(nameOf(onlyClass(config, classId)), 120)
      const given = data['className'] ?? data['class_text']
      if (!classId || !className || (given && given !== className)) return null
      const elsewhere = studentRows(data).some((row) => {
        const name = row['class_text'] ?? row['className']
        const id = row['classId'] ?? row['class_id']
        return (name && name !== className) || (id && id !== classId)
      })
      const details = detailsOf(item, destination, config)
      if (elsewhere || !details.contextAvailable) return null
      return cleanContext({
        version: 1,
        sourceOwner: owner,
        classId,
        className,
        peClassId: data['peClassId'],
        batchId: details.batchId,
        projects: details.projects,
        projectLabel: details.projectLabel,
        businessDate: data['date'],
        originalQid: changedRecord(data),
      })
    },
  }
}

/** Inside the app a record's details belong to the computer that it was made for. */
export function isOwnComputer(
  hub: Pick<Deps, 'surroundings' | 'pairs' | 'witnesses'>,
  { computerIdentity }: Pick<QueueItem, 'computerIdentity'>,
): boolean {
  if (!hub.surroundings.insideApp()) return true
  const computer = hub.pairs.computer()
  return (
    computer !== null && hub.witnesses.ready() && sameComputer(computer.computerIdentity, computerIdentity)
  )
}

/** The one class with this id; nothing when there are several. */
export function onlyClass(config: HubConfig | null, classId: string): ClassRow | undefined {
  const found = (config?.classes ?? []).filter((row) => (row.id || row.class_id) === classId)
  return classId && found.length === 1 ? found[0] : undefined
}

export function nameOf(row: ClassRow | undefined): string {
  return row?.name || row?.className || ''
}

function cleanContext(value: unknown): RecordContext | null {
  if (typeof value !== 'object' || value === null) return null
  const context = value as Partial<Record<keyof RecordContext, unknown>>
  const classId = cleanText(context.classId, 128)
  const className = cleanText(context.className, 120)
  if (context.version !== 1 || !isOwnerText(context.sourceOwner) || !classId || !className) return null
  const projects = Array.isArray(context.projects) ? context.projects : []
  return {
    version: 1,
    sourceOwner: context.sourceOwner,
    classId,
    className,
    peClassId: cleanText(context.peClassId, 128),
    batchId: cleanText(context.batchId, 128),
    projects: projects
      .map((name) => cleanText(name, 100))
      .filter((name) => name)
      .slice(0, MOST_PROJECTS),
    projectLabel: cleanText(context.projectLabel, 120),
    businessDate: matching(DATE, context.businessDate),
    originalQid: matching(RECORD_NUMBER, context.originalQid),
  }
}

function isOwnerText(value: unknown): value is string {
  try {
    const ids: unknown = typeof value === 'string' ? JSON.parse(value) : undefined
    return Array.isArray(ids) && ids.length === 2 && ids.every((id) => typeof id === 'string' && ID.test(id))
  } catch {
    return false
  }
}

function cleanText(value: unknown, longest: number): string {
  if (typeof value !== 'string' || value.length > longest || value !== value.trim()) return ''
  const hasControl = [...value].some((sign) => sign < ' ' || sign === '\u007f')
  return hasControl ? '' : value
}

function matching(form: RegExp, value: unknown): string {
  return typeof value === 'string' && form.test(value) ? value : ''
}

type Members = Readonly<Record<string, unknown>>

/** The first member that is there, when it is a text. */
function textMember(data: Members, ...members: string[]): string {
  const value = members.map((member) => data[member]).find((found) => found !== undefined && found !== null)
  return typeof value === 'string' ? value : ''
}

function studentRows(data: Members): Members[] {
  const rows = data['records'] ?? data['rows'] ?? data['scores']
  return Array.isArray(rows) ? rows.filter((row) => typeof row === 'object' && row !== null) : []
}

function fitnessProjects(rows: readonly Members[]): string[] {
  return [
    ...new Set(rows.flatMap(({ items }) => (typeof items === 'object' && items ? Object.keys(items) : []))),
  ]
}

function oneProject(data: Members): string[] {
  const project = textMember(data, 'itemName', 'project_id', 'projectName', 'project')
  return project ? [project] : []
}

function changedRecord(data: Members): unknown {
  const change = data['correction'] ?? data['cancel_correction'] ?? data['void_score']
  return (change as { target_qid?: unknown } | undefined)?.target_qid
}
