/*
 * Works out what a queued record is about: its target, class, batch, projects and number of
 * students. detailsOf answers leniently from the record's own fields, while contextOf first
 * demands a live configuration and agreement on owner, scope, destination and class. What
 * contextOf builds passes through cleanContext, the same gate that stored contexts go through, so
 * both obey the same limits on length and form. The basis is handed in, so one reading can serve a
 * whole list.
 */
import { type Fields, fieldsOf, rowsOf } from '../../../../kit/plain-data.ts'
import { scopeText } from '../account/owner-scope.ts'
import type { HubServices } from '../hub-services.ts'
import type { ItemDetails, OwnerIds, QueueItem, RecordContext, RecordTarget } from '../records.ts'
import { RECORD_NUMBER } from './receipts/store.ts'
import { createRecordBasis, onlyOne } from './record-basis.ts'
import type { RecordBasis, RecordContexts } from './services.ts'

const CLASS_TYPES: readonly string[] = ['fitness', 'final', 'entrance', 'classscore', 'rollcall']
/**
 * The text of a JSON array of two ids without spaces, such as ["acc-1","ws_2"].
 */
const OWNER = /^\["[\w-]{1,128}","[\w-]{1,128}"\]$/
const DATE = /^\d{4}-\d{2}-\d{2}$/
const MOST_PROJECTS = 16

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'pairs' | 'connection' | 'config'>

/** Names a record's class, batch and projects, from the phone's own copy and never from the computer's answer. */
export function createRecordContexts(hub: Deps): RecordContexts {
  const basis = createRecordBasis(hub)
  return {
    basis,
    ofItem(item) {
      try {
        return contextOf(item, basis())
      } catch {
        // The receipt that it is made for counts without it.
        return null
      }
    },
    clean: cleanContext,
  }
}

export function targetOf(destination: string, basis: Pick<RecordBasis, 'destination'>): RecordTarget {
  // Tested before the comparison, so a local record stays local whatever destination the basis
  // holds.
  if (destination === 'local') return 'local'
  return destination === basis.destination ? 'current' : 'other'
}

/** Inside the app a record's details belong to the computer that it was made for. */
export function isForThisComputer(
  { computerIdentity: made }: Pick<QueueItem, 'computerIdentity'>,
  { insideApp, computer }: Pick<RecordBasis, 'insideApp' | 'computer'>,
): boolean {
  // Outside the app the basis carries no computer to compare with, so the question is answered
  // yes.
  if (!insideApp) return true
  // Asked of thousands of receipts at once: what equals a valid identity needs no check of its own.
  return (
    computer !== undefined &&
    made?.deviceId === computer.deviceId &&
    made.publicKeySpki === computer.publicKeySpki &&
    made.algorithm === computer.algorithm &&
    made.version === computer.version &&
    Object.keys(made).length === Object.keys(computer).length
  )
}

/**
 * Details are withheld for a record bound elsewhere: the blank answer has the same members, and
 * contextAvailable tells it apart from a record that merely lacks these fields. A local record
 * skips the computer check.
 */
export function detailsOf(item: QueueItem, basis: RecordBasis): ItemDetails {
  const target = targetOf(item.destination, basis)
  if (target === 'other' || (target === 'current' && !isForThisComputer(item, basis))) {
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
  const data = fieldsOf(item.data)
  const classId = textMember(data, 'classId', 'class_id')
  const rows = studentRows(data)
  // Rows without a student drop out here, and the Set below removes repeats: rows for a, a and b
  // count as 2, and a student_uid on the record itself adds 1.
  const uids = rows.map((row) => row['student_uid']).filter((uid) => uid)
  return {
    target,
    contextAvailable: true,
    classId,
    className:
      textMember(data, 'className', 'class_text') ||
      (onlyOne(basis.known?.classes ?? [], classId)?.name ?? ''),
    batchId: textMember(data, 'batchId', 'batch_id'),
    projects: item.type === 'fitness' ? fitnessProjects(rows) : oneProject(data),
    projectLabel: textMember(data, 'project_name', 'projectName', 'itemName'),
    studentCount: new Set(uids).size + (data['student_uid'] ? 1 : 0),
  }
}

/** The record's context, if its class is beyond doubt in a configuration read live from this computer. */
export function contextOf(item: QueueItem, basis: RecordBasis): RecordContext | null {
  const { known } = basis
  const { type, destination, ownerScope } = item
  // A configuration that isn't live may be out of date, so no class is vouched for from it.
  if (!known?.live || !CLASS_TYPES.includes(type)) return null
  if (destination !== basis.destination || ownerScope !== basis.scope) return null
  const data = fieldsOf(item.data)
  const { owner } = data
  // A record that names no owner passes; one that names an owner must give the same text as the
  // configuration's.
  if (owner && scopeText(owner as OwnerIds) !== known.owner) return null
  const classId = cleanText(data['classId'] ?? data['class_id'], 128)
  // An id that is missing, unknown or listed twice leaves onlyOne with nothing, so className
  // becomes empty and the record gets no context.
  const className = cleanText(onlyOne(known.classes, classId)?.name, 120)
  const given = data['className'] ?? data['class_text']
  // A name in the record is optional, but must equal the configured one exactly: with 3A
  // configured, a record without a name passes and one saying 3B doesn't.
  if (!className || (given && given !== className)) return null
  // One row that points to a different class spoils the whole record, since a context names a
  // single class. Rows that leave name and id out agree by default.
  const elsewhere = studentRows(data).some((row) => {
    const name = row['class_text'] ?? row['className']
    const id = row['classId'] ?? row['class_id']
    return (name && name !== className) || (id && id !== classId)
  })
  const details = detailsOf(item, basis)
  if (elsewhere || !details.contextAvailable) return null
  // Values go in unchecked, such as peClassId and date, because cleanContext turns what has the
  // wrong type or form into an empty text.
  return cleanContext({
    version: 1,
    sourceOwner: known.owner,
    classId,
    className,
    peClassId: data['peClassId'],
    batchId: details.batchId,
    projects: details.projects,
    projectLabel: details.projectLabel,
    businessDate: data['date'],
    originalQid: changedRecord(data),
  })
}

/** Reads a stored context, part by part; nothing without an owner and a class. */
export function cleanContext(value: unknown): RecordContext | null {
  const context: Partial<Record<keyof RecordContext, unknown>> = fieldsOf(value)
  const classId = cleanText(context.classId, 128)
  const className = cleanText(context.className, 120)
  const sourceOwner = matching(OWNER, context.sourceOwner)
  // These parts are required, so a fault in one discards the context; a fault in the parts below
  // only blanks that part.
  if (context.version !== 1 || !sourceOwner || !classId || !className) return null
  const projects = Array.isArray(context.projects) ? context.projects : []
  // Empty names are filtered out before the cut, so they don't use up the 16 places.
  return {
    version: 1,
    sourceOwner,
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

/**
 * Refuses and doesn't repair: a text that is too long, has spaces at its ends or holds a control
 * character becomes empty, so a cut or trimmed value can't pass for the real one. A text of
 * exactly the longest length is kept.
 */
function cleanText(value: unknown, longest: number): string {
  if (typeof value !== 'string' || value.length > longest || value !== value.trim()) return ''
  for (let at = 0; at < value.length; at++) {
    const code = value.charCodeAt(at)
    if (code < 0x20 || code === 0x7f) return ''
  }
  return value
}

function matching(form: RegExp, value: unknown): string {
  return typeof value === 'string' && form.test(value) ? value : ''
}

/** The first member that is there, when it is a text. */
function textMember(data: Fields, ...members: string[]): string {
  // The first member present decides, even with a wrong type: classId 5 beside class_id "x" gives
  // an empty text, not "x".
  const value = members.map((member) => data[member]).find((found) => found !== undefined && found !== null)
  return typeof value === 'string' ? value : ''
}

function studentRows(data: Fields): Fields[] {
  // An empty list in records still counts as present and hides rows and scores.
  const rows = data['records'] ?? data['rows'] ?? data['scores']
  return rowsOf(rows)
}

function fitnessProjects(rows: readonly Fields[]): string[] {
  // Projects keep the order in which they first appear: items with run and jump, then jump and
  // rope, give run, jump, rope.
  return [...new Set(rows.flatMap(({ items }) => Object.keys(fieldsOf(items))))]
}

function oneProject(data: Fields): string[] {
  const project = textMember(data, 'itemName', 'project_id', 'projectName', 'project')
  return project ? [project] : []
}

/** The record that this one corrects, cancels or voids. */
function changedRecord(data: Fields): unknown {
  const change = data['correction'] ?? data['cancel_correction'] ?? data['void_score']
  return fieldsOf(change)['target_qid']
}
