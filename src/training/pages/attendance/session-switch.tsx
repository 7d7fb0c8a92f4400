/*
 * Lets the user choose between morning and afternoon; the options are built once on loading, and
 * the caller's props go straight to Switch.
 */
import type { HalfDay } from '../../../kit/time/cloud-days.ts'
import { SESSION_LABELS } from '../../catalogue/attendance-schedule.ts'
import { Switch } from '../../widgets/switch.tsx'

interface SessionSwitchProps {
  chosen: HalfDay
  disabled?: boolean
  onChoose: (session: HalfDay) => void
}

const OPTIONS = (['morning', 'afternoon'] as const).map((key) => ({ key, label: SESSION_LABELS[key] }))

export const SessionSwitch = (props: SessionSwitchProps) => <Switch options={OPTIONS} {...props} />
