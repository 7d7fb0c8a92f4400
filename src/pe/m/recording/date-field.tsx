import '../../../kit/ui/controls/field.css'
import { Icon } from '../../../kit/ui/icon.tsx'
import { DOW_CN, weekdayOf } from '../shell/schedule/times.ts'

interface Props {
  label: string
  /** As YYYY-MM-DD, like `latest`. */
  date: string
  /** Asked again at each press: today must be there to choose on a page that was left open over night. */
  latest?: () => string
  locked: boolean
  /** A day that the page does not take leaves the field as it was. */
  onChoose(date: string): void
}

/** The day that a record is for; its words open the phone's own calendar. */
export function DateField({ label, date, latest, locked, onChoose }: Props) {
  const [, month, day] = date.split('-').map(Number)
  const words = `${month}月${day}日 ${DOW_CN[weekdayOf(date)]}`
  if (locked) return <span>{words}</span>
  return (
    <label class="m-date">
      {words}
      <Icon name="expand_more" />
      <input
        type="date"
        aria-label={label}
        value={date}
        max={latest?.()}
        onPointerDown={({ currentTarget }) => {
          if (latest) currentTarget.max = latest()
        }}
        onChange={({ currentTarget }) => {
          onChoose(currentTarget.value)
          currentTarget.value = date
        }}
      />
    </label>
  )
}
