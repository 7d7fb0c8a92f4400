/*
 * Checks which backup files are refused, and with which words, and that an incomplete file of the
 * older form is still read.
 */
import { expect, test } from 'vitest'
import { BUSINESS_BACKUP_TABLES, backupSummary, readBackup } from './backup-file.ts'

/**
 * Every required table as an empty list: the smallest complete backup. Most rows below spoil one
 * thing in it.
 */
const tables = Object.fromEntries(BUSINESS_BACKUP_TABLES.map((name) => [name, []]))
const business = { format: 'lanyue-training-business-v2', schoolId: 's1', tables }
const read = (file: unknown) => readBackup(JSON.stringify(file), 's1')

test.each([
  ['an 18th table', { ...business, tables: { ...tables, more: [] } }, '不是有效的'],
  ['a table that is no list', { ...business, tables: { ...tables, tactics: {} } }, '不是有效的'],
  ['no table at all', {}, '不是有效的'],
  ['null', null, '不是有效的'],
  ['a later version', { ...business, format: 'lanyue-training-business-v4' }, '版本暂不支持'],
  ['another school', { ...business, schoolId: 's2' }, '另一所学校'],
])('%s is refused', (_, file, words) => {
  expect(() => read(file)).toThrow(words)
})

// The groups are missing from this file, and the summary counts them as 0.
test('the older form may lack its school and all tables but one', () => {
  expect(backupSummary(read({ athletes: [{}, {}] }))).toMatch(/^队员 2 名、分组 0 组/)
})
