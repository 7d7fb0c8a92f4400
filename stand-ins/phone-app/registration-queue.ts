/*
 * Builds a sample queue for the given owner, each part resting on the one before: students give
 * the roster, its hash goes into the task, the task into the analysis context, and the context
 * with its digest into the manifest. One batch of six records then refers to that task and digest.
 * Ids are random on each call, while the times are fixed.
 */
import { randomUUID } from 'node:crypto'
import {
  byteLengthOf,
  CONTEXT_PAGE_BYTES,
  digestOf,
  type QueueOwner,
  REGISTRATION_ITEMS,
} from '../../src/pe/analysis/native-queue/forms.ts'
import { createBuiltinRulePackage } from '../../src/pe/fitness/rules/package.ts'

const dataGeneration = 'generation-1'
const TAKEN_AT = Date.parse('2026-09-15T09:00:00+08:00')

/** What was registered in the app itself: one task of four students, with a registration in most states. */
export async function registrationQueue(owner: QueueOwner) {
  const students = ['林一诺', '赵子墨', '许安然', '高梓轩'].map((name, place) => ({
    localStudentId: randomUUID(),
    student_uid: `app-student-${place + 1}`,
    recordPk: place + 1,
    name,
    class_text: '二年级1班',
    grade: 2,
    gender: place % 2 ? 1 : 2,
  }))
  const roster = students.map(({ localStudentId, name }) => ({ localStudentId, name }))
  const rulePackage = await createBuiltinRulePackage()
  const task = { classSessionId: randomUUID(), ruleRef: rulePackage.key, rosterHash: digestOf(roster) }
  // The context names the owner without `targetDeviceId`; the queue itself keeps the owner whole.
  const { targetDeviceId: _phone, ...computer } = owner
  const content = {
    format: 'lanyue-analysis-context',
    version: 1,
    kind: 'fitness',
    contextId: randomUUID(),
    task,
    owner: { ...computer, sourcePublicKeyHash: digestOf(owner.sourceDeviceId) },
    dataGeneration,
    target: { batchId: 'fit-school', schoolYear: '2026', term: 1, round: '全校体测', testDate: '2026-09-15' },
    students,
    items: REGISTRATION_ITEMS,
  }
  // Taken before the digest joins the object, since it cannot cover itself. The byte length below
  // does include it, and a page begun counts as a whole page.
  const digest = digestOf(content)
  const analysisContext = { ...content, digest }
  const byteLength = byteLengthOf(analysisContext)
  const pageCount = Math.ceil(byteLength / CONTEXT_PAGE_BYTES)
  const analysisContextRef = { version: 1, contextId: content.contextId, digest, byteLength, pageCount }
  const manifest = { ...task, roster, dataGeneration, rulePackage, analysisContext, analysisContextRef }

  // Records lie one minute apart by place, so the one for place 2 is taken at 09:02.
  const run = (place: number, value: number) => ({
    recordId: randomUUID(),
    localStudentId: students[place]?.localStudentId,
    item: 'run_50m_s',
    value,
    unit: 's',
    takenAt: TAKEN_AT + place * 60_000,
  })
  // `booked` ends up accepted with a receipt and `refused` is rejected with a reason, while
  // `mistyped` and `impossible` appear in neither list.
  const [booked, mistyped, refused, impossible] = [run(0, 9.8), run(1, 19.4), run(2, 10.6), run(3, 2)]
  // A record with an id of its own that points back to the mistyped one: 19.4 becomes 9.4, an hour
  // after `TAKEN_AT`.
  const correction = { ...run(1, 9.4), revisionOf: mistyped.recordId, takenAt: TAKEN_AT + 3_600_000 }
  const received = { ...run(0, 112), item: 'rope_skip_1min', unit: '个' }
  const receipt = {
    operationId: booked.recordId,
    targetDeviceId: owner.sourceDeviceId,
    status: 'committed',
    revision: 1,
  }
  const batch = {
    batchId: randomUUID(),
    task,
    dataGeneration,
    analysisContextDigest: digest,
    records: [booked, mistyped, refused, impossible, correction, received],
    accepted: [booked.recordId, received.recordId],
    rejected: { [refused.recordId]: '老师在电脑上没有通过这条登记' },
    stopped: {},
    business: { [booked.recordId]: receipt },
    needsRecheck: false,
    reviewRequired: false,
  }
  return {
    format: 'lanyue-native-queue',
    version: 1,
    owner,
    dataGeneration,
    tasks: [{ task, manifest }],
    batches: [batch],
    archivedTaskCount: 0,
  }
}
