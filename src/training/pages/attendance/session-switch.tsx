import type { HalfDay } from '../../../kit/cloud-days.ts'
import { SESSION_LABELS } from '../../catalogue/attendance-schedule.ts'
import '../../../kit/ui/chip.css'

interface SessionSwitchProps {
  chosen: HalfDay
  disabled?: boolean
  onChoose: (session: HalfDay) => void
}

const SESSIONS = ['morning', 'afternoon'] as const

export const SessionSwitch = ({ chosen, disabled, onChoose }: SessionSwitchProps) => (
  <div class="m-switch">
    {SESSIONS.map((session) => (
      <button
        key={session}
        type="button"
        class={session === chosen ? 'on' : undefined}
        aria-pressed={session === chosen}
        disabled={disabled}
        onClick={() => onChoose(session)}
      >
        {SESSION_LABELS[session]}
      </button>
    ))}
  </div>
)
