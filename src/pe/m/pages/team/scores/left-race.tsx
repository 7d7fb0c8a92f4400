import { TimingLeftHere } from '../../../score-page/run/left-here.tsx'
import { ownTiming } from '../../../timing/stopwatch/record.ts'
import { openTiming } from '../../../timing/stopwatch/stopwatch.ts'
import type { TeamSession } from '../session.ts'
import { dayOfRace, raceKey } from './race.ts'
import { eventLabel } from './values.ts'

/** A race that was left open, where the page shows no stopwatch. */
export function RaceLeftHere({ session }: { session: TeamSession }) {
  const words = leftRaceNote(session)
  return <TimingLeftHere note={words && <p class="m-muted">{words}</p>} />
}

/** How the time of this team's open race can still be used: its card only says that it can't be used here. */
export function leftRaceNote({ channel, sheet, work }: TeamSession): string {
  const race = ownTiming(openTiming.value)
  const key = raceKey(sheet.value, '')
  if (!race?.key.startsWith(key)) return ''
  const day = dayOfRace(race)
  if (channel.byHalfDay || sheet.value.task) return `这轮计时是 ${day} 开始的。`
  const { date, tab, event } = work.value
  const timed = race.key.slice(key.length)
  const steps = [
    date !== day && `把训练日期改到 ${day}`,
    (tab !== 'record' || event !== timed) && `在成绩速记里选${eventLabel(timed)}`,
  ]
  return `要用这轮计时的成绩，请先${steps.filter(Boolean).join('，再')}。`
}
