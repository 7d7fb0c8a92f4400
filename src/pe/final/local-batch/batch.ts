import type { LevelLines } from '../scoring/level-lines.ts'
import type { SchemeMode } from '../scoring/scheme.ts'

/** A term-end exam that exists only on the phone. What the computer got of it is noted beside it, never in it. */
export interface LocalFinalBatch {
  id: string
  name: string
  date: string
  /** The name of the file that it was read from, or words for having none. */
  source: string
  createdAt: string
  projects: LocalProject[]
  students: LocalStudent[]
  /** Without one, the weights add up to a total of 100. */
  scheme?: LocalScheme | null
  computerStatus: 'local-only'
}

export interface LocalProject {
  /** The same as `name`. */
  key: string
  name: string
  sourceKind: 'raw' | 'score'
  /** The values wait for the computer's standards, or are scores as they stand. */
  mode: 'pending' | 'direct'
  maxScore: number | null
  weight: number | null
}

export interface LocalStudent {
  localRowId: string
  name: string
  className: string
  /** As the file gave them: never a uid of the computer's. */
  fileNumber: string
  fileUid: string
  gender: string
  /** By project name, the values exactly as read or typed. A missing one is left out. */
  raws: Record<string, string>
  source: { table?: string; row?: number }
}

export interface LocalScheme {
  mode: SchemeMode
  /** Null for "sum", whose total is out of all full marks together. */
  maxTotal: number | null
  bands: LevelLines | null
}

export const BATCH_ID = /^local-final-[A-Za-z0-9-]{8,80}$/
export const BATCH_DATE = /^\d{4}-\d{2}-\d{2}$/

/** Project names become keys of plain records, here and on the computer. */
const RESERVED_NAMES = [
  '__proto__',
  'constructor',
  '__defineGetter__',
  '__defineSetter__',
  'hasOwnProperty',
  '__lookupGetter__',
  '__lookupSetter__',
  'isPrototypeOf',
  'propertyIsEnumerable',
  'toString',
  'valueOf',
  'toLocaleString',
]

export const isReservedName = (name: string): boolean => RESERVED_NAMES.includes(name)

export function refuseReservedName(name: string): void {
  if (isReservedName(name)) throw new Error(`项目名称“${name}”与系统字段冲突，请在原文件改名后重新导入`)
}

/** Whether the total is made by weights, which then have to add up to 100. */
export function isWeighted(scheme: Pick<LocalScheme, 'mode'> | null | undefined): boolean {
  return !scheme || scheme.mode === 'percent'
}
