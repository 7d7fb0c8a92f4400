import { type Fields, isDataMember, isPlainObject, isSet } from '../../../kit/plain-data.ts'
import type { RecordKey } from '../record.ts'
import { PACKAGE_KEY } from '../rules/rules.ts'
import { demand, type SyncCode } from '../store/errors.ts'

export const ITEM_FIELDS = ['raw', 'value', 'score', 'grade']

/** A shallow copy of a plain record that has exactly these members, none of them hidden or computed. */
export function exactly<Name extends string>(
  value: unknown,
  names: readonly Name[],
  code: SyncCode,
): Record<Name, unknown> {
  demand(hasOnly(value, names) && Object.keys(value).length === names.length, code)
  return { ...value } as Record<Name, unknown>
}

/** Whether a value is a plain record of stored members, none beyond these. */
export function hasOnly(value: unknown, names: readonly string[]): value is Fields {
  return (
    isPlainObject(value) &&
    Reflect.ownKeys(value).every(
      (name) => typeof name === 'string' && names.includes(name) && isDataMember(value, name),
    )
  )
}

/** Whether an item holds nothing that a result from outside could overwrite. */
export function isBlankItem(item: unknown): boolean {
  return item == null || (hasOnly(item, ITEM_FIELDS) && !Object.values(item).some(isSet))
}

export function isRevision(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0
}

export function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

export function isRecordKey(value: unknown): value is RecordKey {
  return isFilledText(value) || isRevision(value)
}

export const isWorkspaceId = matching(/^[\w-]{1,64}$/)

export const isPackageKey = matching(PACKAGE_KEY)

export const isScoreRuleVersion = matching(/^fitness-score-v1:[\w@.-]+:[\w@.-]+$/)

/** Whether a value is a day that the calendar has, from the year 100 on. */
export function isTestDate(value: unknown): boolean {
  if (!matching(/^(?!00)\d{4}-\d\d-\d\d$/)(value)) return false
  const time = Date.parse(value)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(value)
}

export function isTimeStamp(value: unknown): boolean {
  return matching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/)(value) && !Number.isNaN(Date.parse(value))
}

function matching(form: RegExp): (value: unknown) => value is string {
  return (value): value is string => typeof value === 'string' && form.test(value)
}
