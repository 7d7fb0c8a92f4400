import { type Fields, fieldsOf } from '../../../kit/plain-data.ts'
import { isUuid, type ScoreMeta } from '../batch/score-provenance.ts'
import type { RecordKey } from '../record.ts'
import { demand, failingAs } from '../store/errors.ts'
import { GENERATIONS, type Generation } from './generations.ts'
import { arePartiesValid, bindingKey, PARTIES, type Parties, type SyncOperation } from './operation.ts'
import {
  exactly,
  isFilledText,
  isPackageKey,
  isRecordKey,
  isRevision,
  isScoreRuleVersion,
  isTestDate,
  isTimeStamp,
} from './values.ts'

/** Ties one student of another device to one stored record, one lesson and one version of the rules. */
export interface SyncBinding extends Parties {
  key: string
  recordPk: RecordKey
  batchId: string
  classScope: string
  ruleVersion: string
  lessonId: string
  testDate: string
  /** Counts the committed operations. */
  revision: number
}

/** A binding under a frozen rule package, which remembers the record as it was. */
export interface CorrectionBinding extends SyncBinding {
  bindingMode: Generation['mode']
  baselineStatus: ScoreMeta['baselineStatus']
  /** When the caller accepted a record of unknown origin. */
  baselineConfirmedAt: string | null
  /** In the stored form of its generation. */
  baselineState: object
}

const IDENTITY = [
  ...PARTIES,
  'recordPk',
  'batchId',
  'classScope',
  'ruleVersion',
  'lessonId',
  'testDate',
] as const
const BINDING_FIELDS = [...IDENTITY, 'revision'] as const
const CORRECTION_FIELDS = ['bindingMode', 'baselineStatus', 'baselineConfirmedAt', 'baselineState'] as const

const CONFLICT = 'SYNC_BINDING_CONFLICT'

/** The binding that a caller asks for, with its key. */
export function readBinding(
  value: unknown,
  isRule: (version: unknown) => boolean = isPackageKey,
): SyncBinding {
  const fields = exactly(value, BINDING_FIELDS, 'INVALID_SYNC_BINDING')
  const isSound =
    arePartiesValid(fields) &&
    isRecordKey(fields.recordPk) &&
    isFilledText(fields.batchId) &&
    isUuid(fields.classScope) &&
    isRule(fields.ruleVersion) &&
    isUuid(fields.lessonId) &&
    isTestDate(fields.testDate) &&
    isRevision(fields.revision)
  demand(isSound, 'INVALID_SYNC_BINDING')
  const binding = fields as Omit<SyncBinding, 'key'>
  return { key: bindingKey(binding), ...binding }
}

export function storedScoreBinding(row: unknown): SyncBinding {
  return storedBinding(exactly(row, ['key', ...BINDING_FIELDS], CONFLICT), isScoreRuleVersion)
}

export function storedCorrectionBinding(row: unknown): CorrectionBinding {
  const stored = exactly(row, ['key', ...BINDING_FIELDS, ...CORRECTION_FIELDS], CONFLICT)
  const { bindingMode, baselineStatus, baselineConfirmedAt, baselineState, ...fields } = stored
  const generation = generationOf(stored)
  const isExact = baselineStatus === 'exact-file' && baselineConfirmedAt === null
  demand(isExact || (baselineStatus === 'legacy-unknown' && isTimeStamp(baselineConfirmedAt)), CONFLICT)
  storedBinding(fields, isPackageKey)
  const baseline = failingAs(CONFLICT, () => generation.read(baselineState))
  demand(baseline.revision === 0, CONFLICT)
  return { ...stored, baselineState: generation.write(baseline) } as CorrectionBinding
}

/** A stored row as the binding of this operation. No operation can move to another record, batch or class. */
export function bindingFor(row: unknown, operation: SyncOperation): CorrectionBinding {
  const binding = storedCorrectionBinding(row)
  demand(isAddressed(binding, operation), 'SYNC_BINDING_MISMATCH')
  return binding
}

/** Whether an operation names the binding's devices, student, lesson and rules. */
export function isAddressed(binding: SyncBinding, operation: SyncOperation): boolean {
  return sameLesson(binding, operation) && binding.ruleVersion === operation.ruleVersion
}

/** The same, whatever the rules. */
export function sameLesson(binding: SyncBinding, operation: SyncOperation): boolean {
  const { lessonId, testDate } = fieldsOf(operation.payload)
  const sameParties = PARTIES.every((name) => binding[name] === operation[name])
  return sameParties && binding.lessonId === lessonId && binding.testDate === testDate
}

/** Whether two are the same binding, at whatever revision. */
export function sameBinding(a: SyncBinding, b: SyncBinding): boolean {
  return IDENTITY.every((name) => a[name] === b[name])
}

export function generationOf({ bindingMode }: { bindingMode: unknown }): Generation {
  const generation = GENERATIONS.find(({ mode }) => mode === bindingMode)
  demand(generation, CONFLICT)
  return generation
}

function storedBinding({ key, ...fields }: Fields, isRule: (version: unknown) => boolean): SyncBinding {
  const binding = failingAs(CONFLICT, () => readBinding(fields, isRule))
  demand(binding.key === key, CONFLICT)
  return binding
}
