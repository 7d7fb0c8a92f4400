/*
 * Lays out a conflict between a local and a cloud preset, and hands the decision to its caller.
 */
import type { ComponentChildren } from 'preact'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import type { PresetConflict } from '../../../presets/sync-state.ts'

interface ConflictPanelProps {
  /**
   * Without a remote value the cloud side cannot be taken, and without a remote revision the local
   * side cannot be kept. Reading again stays possible in both cases, unless the panel is disabled.
   */
  conflict: PresetConflict<unknown>
  /** The two sides, in words. */
  children: ComponentChildren
  keepLabel: string
  disabled: boolean
  onRefresh(): void
  onResolve(takeRemote: boolean): void
}

export const ConflictPanel = ({
  conflict,
  children,
  keepLabel,
  disabled,
  onRefresh,
  onResolve,
}: ConflictPanelProps) => (
  <div class="m-card interval-conflict" role="alert">
    {children}
    <div class="interval-actions">
      <Button look="small" disabled={disabled || !conflict.remote} onPress={() => onResolve(true)}>
        使用云端
      </Button>
      <Button
        look="small"
        disabled={disabled || conflict.remoteRevision === null}
        onPress={() => onResolve(false)}
      >
        {keepLabel}
      </Button>
    </div>
    <Button look="small ghost" disabled={disabled} onPress={onRefresh}>
      重试读取云端
    </Button>
  </div>
)
