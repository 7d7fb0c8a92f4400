import { entryOf } from '../../../kit/plain-data.ts'
import type { VerificationStatus } from '../standard.ts'

const STATUS_WORDS: Record<VerificationStatus, string> = {
  verified: '双源已核验',
  teacher_verified: '教师贡献·已审核',
  single_source: '单源待核验',
  pending_verification: '核验中',
  pending_release: '待官方发布',
  not_obtained: '未取得当届官方规则',
  conflict: '来源冲突',
}

/** What a teacher reads for a status; anything that is no status comes back as it is. */
export function statusLabel(status: string): string {
  return entryOf(STATUS_WORDS, status) ?? status
}
