import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish, published } from '../../../../kit/publish.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { guardReturn } from './guard.ts'
import { mountInput, type ScoreInputOptions } from './mount.ts'
import { durationSeconds, gradeOptions } from './text.ts'

const env = browserEnv()

/** What a page's own score field and keypad need beside the page's rules. What is typed passes untouched. */
export const PE_SCORE_INPUT = publish('PE_SCORE_INPUT', {
  mount: (field: HTMLInputElement, keypad?: HTMLElement | null, options?: ScoreInputOptions) =>
    mountInput(env.clock, field, keypad, options),
  durationSeconds,
  durationMs: (ms: unknown) => durationSeconds(Number(ms) / 1000),
  gradeOptions,
  /** Once for each header that is drawn. */
  guardReturn(hasInput: () => boolean, draftMatches: () => boolean): void {
    const sheet: MHub['sheet'] = async (title, actions) => {
      const hub = published<Pick<MHub, 'sheet'>>('MHUB')
      if (!hub) throw new Error('Nobody can ask on this page')
      return hub.sheet(title, actions)
    }
    guardReturn({ page: env.page, sheet, say: (text) => window.alert(text) }, hasInput, draftMatches)
  },
})
