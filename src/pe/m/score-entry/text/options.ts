import type { ScoreTextCheck, ScoreVerdict, Validate } from './check.ts'
import type { HandoffClass } from './handoff.ts'
import type { SmartEntryPerson } from './parse.ts'

/** What a page gives the smart entry dialog. The dialog only reviews; the page checks values and saves them. */
export interface SmartEntryOptions<
  Person extends SmartEntryPerson = SmartEntryPerson,
  Verdict extends ScoreVerdict = ScoreVerdict,
> {
  /** Names the page's selection: class, date, project, draft. Nothing while the page is not ready. */
  scope(): string | false | null | undefined
  /** Who may be entered; asked again before the lines are handed over. */
  roster(): readonly Person[]
  /** Shows a refusal in the page. */
  warn(message: string): void
  title: string
  unit?: string | undefined
  /** The word on the confirm button. */
  action?: string | undefined
  /** Added to the status when every line is fine. */
  note?: string | undefined
  /** What the empty text box shows. */
  example?: string | undefined
  initialText?: string | undefined
  /** Given by a page that keeps the text itself: it hears every change. */
  onDraft?: ((text: string) => void) | undefined
  /** Closes after a success even when lines are left. */
  closeOnSuccess?: boolean | undefined
  /** Aborting removes the dialog at once. */
  signal?: AbortSignal | undefined
  /** Given by pages that take over text from the quick commands. */
  mobileClass?: HandoffClass | undefined
  validate?: Validate<Person, Verdict> | undefined
  /**
   * Saves the lines. Failing with a message shows it; lines already marked with `accepted` count as taken.
   * `remaining` holds the lines that the teacher left out.
   */
  apply(
    selected: readonly AcceptedScore<Person, Verdict>[],
    accepted: (item: AcceptedScore<Person, Verdict>) => void,
    stillHere: () => boolean,
    remaining: string,
  ): unknown
}

/** A line that is ready to be saved; `index` is its place in the list. */
export type AcceptedScore<
  Person extends SmartEntryPerson = SmartEntryPerson,
  Verdict extends ScoreVerdict = ScoreVerdict,
> = ScoreTextCheck<Person, Verdict> & { person: Person; value: string; index: number }
