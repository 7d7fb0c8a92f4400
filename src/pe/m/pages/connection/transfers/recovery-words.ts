/*
 * Words old records for the teacher's check, from data that may lack any field. Each label joins
 * its parts with a dot and puts a "to be checked" text where a class, date or head count is
 * missing. `rowsOf` and `asText` stand between the untyped payload and the text.
 */
import { asText, rowsOf } from '../../../../../kit/plain-data.ts'
import type { IdentityFingerprint, TransferSource } from '../../../hub/mhub-api.ts'
import type { Payload } from '../../../hub/records.ts'

const SCORE_TYPES: Readonly<Record<string, string>> = {
  fitness: '体质健康',
  final: '期末成绩',
  entrance: '中考登记',
}

/**
 * `fingerprint` is empty because there is nothing to explain in that state.
 */
const STATES: Readonly<Record<IdentityFingerprint['state'], string>> = {
  fingerprint: '',
  'no-proof': '无证明',
  'no-pair': '未保存配对身份',
  invalid: '设备证明无效',
  unverifiable: '无法核验',
}

export function pointsLabel({ at, data }: TransferSource): string {
  const counts = `个人 ${rowsOf(data['rows']).length} 条、小组 ${rowsOf(data['groupRows']).length} 条`
  return [timeText(at), asText(data['className']) || '班级待核对', counts].join(' · ')
}

export function rollcallLabel({ at, data }: TransferSource): string {
  const date = asText(data['date']) || at.slice(0, 10) || '日期待核对'
  const { count, total, rosterUids } = data
  // The first whole number wins: `count`, then `total`, then the length of the list. If
  // `rosterUids` is no array the third is `false`, which `isInteger` rejects.
  const heads = [count, total, Array.isArray(rosterUids) && rosterUids.length].find(Number.isInteger)
  // Compared with `undefined`, since 0 people is a valid result.
  const people = heads === undefined ? '人数待核对' : `${heads} 人`
  return [asText(data['className']) || '班级待核对', date, people].join(' · ')
}

export function scoreLabel({ type, at, data }: TransferSource): string {
  // `filter` drops the empty size of an unknown type, which would otherwise leave a dot at the
  // end.
  return [SCORE_TYPES[type] ?? '成绩', timeText(at), scoreSize(type, data)].filter(Boolean).join(' · ')
}

/** The computer that the record was made for, without the key that the hub adds. */
export function originalAddress({ originalDestination = '' }: TransferSource): string {
  // Cuts the last colon and up to 8 hex digits: `:8765:1a2b` becomes `:8765`. A port would fit the
  // pattern too, so the key has to be there.
  return originalDestination.replace(/:[0-9a-f]{1,8}$/, '')
}

/** The days between the first and the last record. */
export function daysText(entries: readonly Pick<TransferSource, 'at'>[]): string {
  // Unreadable times go first, as a single NaN would make both `min` and `max` NaN.
  const times = entries.map(({ at }) => new Date(at).getTime()).filter((time) => !Number.isNaN(time))
  if (times.length === 0) return ''
  const [first, last] = [Math.min(...times), Math.max(...times)].map(dayText)
  return first === last ? `（${first}）` : `（${first} 至 ${last}）`
}

/** Why a computer has no fingerprint. */
export function withoutFingerprint({ state }: IdentityFingerprint): string {
  return STATES[state]
}

function scoreSize(type: string, data: Payload): string {
  if (type === 'fitness') return `${rowsOf(data['records']).length} 人`
  if (type === 'entrance') return asText(data['project_name']) || '中考项目'
  if (type !== 'final') return ''
  // Tests for the three empty values by name, because a plain truth test would lose a result of 0.
  const filled = rowsOf(data['rows']).filter(({ raw }) => raw !== undefined && raw !== null && raw !== '')
  return `${filled.length} 人 · ${asText(data['itemName']) || '期末项目'}`
}

function timeText(at: string): string {
  const time = new Date(at)
  return Number.isNaN(time.getTime()) ? '时间未记录' : time.toLocaleString('zh-CN')
}

function dayText(time: number): string {
  const day = new Date(time)
  // `getMonth` counts from 0, so September is 8 and becomes `9月`.
  return `${day.getMonth() + 1}月${day.getDate()}日`
}
