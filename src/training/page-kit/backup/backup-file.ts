/*
 * Decides whether a text is a backup for the given school, and words its summary and file name.
 * Two forms are accepted: the business form, with all its tables under `tables`, and an older
 * basic one, with its tables at the top level and possibly incomplete. Rows are not looked into;
 * only the tables' names and that they are lists matter.
 */
import { type Fields, fieldsOf, isMap, listOf, parseJson } from '../../../kit/plain-data.ts'
import { isBusinessBackup } from '../../store/backup.ts'

/** The cloud writes it and reads it back; the phone knows only its outer shape. */
export type TrainingBackup = Fields

/**
 * `hasAllTables` demands exactly these 17, so a change here also changes which existing files can
 * be restored.
 */
export const BUSINESS_BACKUP_TABLES = [
  'school_classes',
  'test_items',
  'teams',
  'athletes',
  'groups',
  'training_plans',
  'training_plan_sessions',
  'records',
  'attendance',
  'settings',
  'team_members',
  'matches',
  'match_members',
  'match_events',
  'match_play_time',
  'shot_records',
  'tactics',
] as const

const BASIC_BACKUP_TABLES = ['athletes', 'groups', 'records', 'attendance', 'settings'] as const

const NO_BACKUP = '文件不是有效的训练备份'

/** Fails, in words for the coach, unless the text is a backup that may go into this school. */
export function readBackup(text: string, schoolId: string | null): TrainingBackup {
  const backup = parseJson(text)
  if (!isMap(backup)) throw new Error(NO_BACKUP)
  const business = isBusinessBackup(backup)
  // Comes before the table check, so a file in an unknown format hears about its version and not
  // that it is no backup. A file without a format is tried as the basic form.
  if (backup['format'] && !business) throw new Error('备份版本暂不支持，请更新 APP 后恢复')
  if (!(business ? hasAllTables(backup['tables']) : hasBasicTables(backup))) throw new Error(NO_BACKUP)
  // A file that names no school is let through. One that does is refused also when `schoolId` is
  // null.
  if (backup['schoolId'] && backup['schoolId'] !== schoolId) {
    throw new Error('备份属于另一所学校，请切回原学校恢复')
  }
  return backup
}

export function backupSummary(backup: TrainingBackup): string {
  const business = isBusinessBackup(backup)
  const rows = (table: string) => listOf((business ? fieldsOf(backup['tables']) : backup)[table]).length
  return business
    ? `包含队员 ${rows('athletes')} 名、运动队 ${rows('teams')} 支、计划 ${rows('training_plans')} 份、比赛 ${rows('matches')} 场，以及班级、成绩、考勤、战术和配置。照片、账号与授权仍按原管理方式处理。`
    : `队员 ${rows('athletes')} 名、分组 ${rows('groups')} 组、成绩 ${rows('records')} 条、考勤 ${rows('attendance')} 条、学校配置 ${rows('settings')} 项。`
}

export const backupFileName = (backup: TrainingBackup, day: string): string =>
  `${isBusinessBackup(backup) ? '澜跃训练业务备份' : '澜跃训练基础备份'}_${day}.json`

function hasAllTables(tables: unknown): boolean {
  // The equal count together with every name being found rules out an extra table: 18 tables fail
  // even if the 17 are among them.
  return (
    isMap(tables) &&
    Object.keys(tables).length === BUSINESS_BACKUP_TABLES.length &&
    BUSINESS_BACKUP_TABLES.every((name) => Array.isArray(tables[name]))
  )
}

function hasBasicTables(backup: Fields): boolean {
  // A missing table is fine as long as one is there. A table set to null counts as present and
  // fails the list test.
  const present = BASIC_BACKUP_TABLES.filter((name) => backup[name] !== undefined)
  return present.length > 0 && present.every((name) => Array.isArray(backup[name]))
}
