/*
 * Binds the date field to the signing, with today as the latest day, locked alongside the marks.
 */
import { DateField } from '../../../recording/date-field.tsx'
import type { Signing } from './signing.ts'

export const SignDate = ({ signing }: { signing: Signing }) => (
  <DateField
    label="签到日期"
    date={signing.date.value}
    latest={signing.today}
    locked={signing.locked.value}
    onChoose={signing.chooseDate}
  />
)
