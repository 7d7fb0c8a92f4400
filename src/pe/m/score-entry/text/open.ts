import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { ScoreVerdict } from './check.ts'
import { tidyHandoff } from './handoff.ts'
import type { SmartEntryOptions } from './options.ts'
import type { SmartEntryPerson } from './parse.ts'
import { PE_SCORE_TEXT_UI } from './ui.tsx'

// Text that waits for this page's dialog has its time, whether or not the dialog is ever opened.
if (typeof window !== 'undefined') tidyHandoff(browserEnv())

/** Opens smart entry and gives its element; nothing when it is open already or the page is not ready. */
export function openSmartEntry<Person extends SmartEntryPerson, Verdict extends ScoreVerdict>(
  options: SmartEntryOptions<Person, Verdict>,
): Element | undefined {
  return PE_SCORE_TEXT_UI.open(options)
}
