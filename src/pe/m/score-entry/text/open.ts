import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { ScoreVerdict } from './check.ts'
import { tidyHandoff } from './handoff.ts'
import type { SmartEntryOptions } from './options.ts'
import type { SmartEntryPerson } from './parse.ts'

// Text that waits for this page's dialog has its time, whether or not the dialog is ever opened.
if (typeof window !== 'undefined') tidyHandoff(browserEnv())

/** Opens smart entry for a page that loads it only when it is asked for. */
export async function openSmartEntry<Person extends SmartEntryPerson, Verdict extends ScoreVerdict>(
  options: SmartEntryOptions<Person, Verdict>,
): Promise<Element | undefined> {
  const loaded = await import('./ui.tsx').catch(() => undefined)
  if (!loaded) options.warn('智能录入组件暂不可用，请继续逐人登记。')
  return loaded?.PE_SCORE_TEXT_UI.open(options)
}
