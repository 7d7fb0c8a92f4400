/*
 * Shows the way into the recovery of old scores and its outcome. The link starts a scan, whose
 * report fills the panel; a button there hands one candidate back together with the scan it came
 * from, so that the restore can compare against that moment. Both parts vanish when recovery is
 * not allowed.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { inputOf } from '../../typed-scores.ts'
import type { EntryPlace } from '../place.ts'
import type { LegacyRecovery } from './recovery.ts'

export function RecoveryLink({ recovery }: { recovery: LegacyRecovery }) {
  const label = recovery.checking.value ? '正在核对旧成绩…' : '核对旧成绩'
  return recovery.legacyAllowed() ? (
    <TextButton onPress={recovery.scanLegacyScores}>{label}</TextButton>
  ) : null
}

/** What the scan has found: each old score beside what it would become. */
export function RecoveryPanel({ recovery, place }: { recovery: LegacyRecovery; place: EntryPlace }) {
  const report = recovery.report.value
  if (!report || !recovery.legacyAllowed()) return null
  // `scan` is missing while a scan runs or after it fails, and then the notice stands alone
  // without candidates.
  const { notice, scan } = report
  return (
    <section class="m-card entry-original">
      <p class="m-muted">选择原队伍、日期和项目后，可核对旧版未提交成绩。原件保留。</p>
      <b role="status">{notice}</b>
      {scan?.candidates.map((candidate, at) => (
        <div key={candidate.key} class="m-block">
          <h3>{`旧稿 ${at + 1} · ${place.date} · ${place.item.label}`}</h3>
          {Object.entries(candidate.originals).map(([id, { name, rawInput }]) => (
            <p key={id}>
              {`原姓名：${name} · 当前姓名：${scan.names.get(id)} · 原值：${rawInput} · 待录：${inputOf(candidate.inputs, id)} ${place.item.unit}`}
            </p>
          ))}
          <Button
            look="small"
            disabled={recovery.checking.value}
            onPress={() => recovery.restore(candidate, scan)}
          >
            恢复为待核对输入
          </Button>
        </div>
      ))}
    </section>
  )
}
