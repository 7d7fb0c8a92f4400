/*
 * Draws the line at the head of the entry page, with the mode switch, the link to pending
 * submissions and whatever the caller adds. Outside a host it draws nothing, so nothing passed to
 * it shows there either.
 */
import type { ComponentChildren } from 'preact'
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { useTraining } from '../../../use-training.ts'
import { ModeSwitch } from './modes/mode-switch.tsx'

export type RecordMode = 'metric' | 'match'

/**
 * `as const` keeps the keys as literals, which fit `RecordMode`; otherwise they would widen to
 * `string`.
 */
const RECORD_MODES = [
  { key: 'metric', label: '训练指标' },
  { key: 'match', label: '比赛统计' },
] as const

export const RecordModeSwitch = (props: { mode: RecordMode; onChange: (mode: RecordMode) => void }) => (
  <ModeSwitch label="记录类型" modes={RECORD_MODES} {...props} />
)

/** Inside a host: what is recorded, and the ways to what is not booked yet. */
export function TopRow({
  modeSwitch,
  children,
}: {
  modeSwitch: ComponentChildren
  children?: ComponentChildren
}) {
  const { navigation } = useTraining()
  if (!navigation.isIntegratedTraining()) return null
  return (
    <div class="entry-line entry-wrapping entry-top">
      {modeSwitch}
      <TextButton onPress={() => navigation.navigateTraining('/packages/pendingRecords/index')}>
        待确认提交
      </TextButton>
      {children}
    </div>
  )
}
