import type { RunRosterAdapter } from '../../timing/run-roster/adapter.ts'
import {
  type Round,
  withMissedLap,
  withoutLap,
  withoutRunner,
  withRunner,
  withRunnersSwapped,
} from '../../timing/run-roster/round.ts'

/** How a page keeps and writes the times of its round. */
export interface RoundKeeper {
  /** The round on the screen, read from its signal with `.value`. */
  round(): Round
  /** Puts the round into the draft. False: nothing has changed; `notKept` is what to say if the storage was why. */
  keep(next: Round, notKept: string): boolean
  /** A time as the page writes it. */
  text(seconds: number): string
  /** The seconds of a typed time; nothing for text that is none. */
  read(typed: string): number | undefined
  /** False while the round must not be cleared, as while its stopwatch is open. */
  mayClear(): boolean
  /** Where a typed time goes; unless given, in its place by time. */
  place?(round: Round, seconds: number): Round
}

export type RoundRoster = Required<
  Pick<RunRosterAdapter, 'rows' | 'assign' | 'unassign' | 'rowsList' | 'clearRound'>
>

/** All that the run roster does to a round. The page adds its students, and its own words and scores. */
export function roundRoster({
  round,
  keep,
  text,
  read,
  mayClear,
  place = withMissedLap,
}: RoundKeeper): RoundRoster {
  const edit = (next: Round | undefined, notKept: string) => next !== undefined && keep(next, notKept)
  return {
    rows: () => round().map(({ seconds, key }) => ({ text: text(seconds), key })),
    assign: (at, key) => edit(withRunner(round(), at, key), '没存到手机，这次没有记上，请重试'),
    unassign: (at) => edit(withoutRunner(round(), at), '没存到手机，取消没有生效，请重试'),
    rowsList: {
      remove: (at) => edit(withoutLap(round(), at), '删除没存到手机，请重试'),
      swap: (at) => edit(withRunnersSwapped(round(), at), '互换没存到手机，请重试'),
      clear: (at) => edit(withoutRunner(round(), at), '没存到手机，请重试'),
      insert(typed) {
        const seconds = read(typed) ?? 0
        return seconds > 0 && edit(place(round(), seconds), '补的这条没存到手机，请重试')
      },
    },
    clearRound: {
      count: () => (mayClear() ? round().length : 0),
      run: () => mayClear() && edit([], '清除未能保存，原成绩仍保留；请刷新核对'),
    },
  }
}
