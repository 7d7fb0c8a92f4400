/*
 * Builds the work of one background tick and measures it on a phone holding a school year. The
 * other tick measures pass their own hub to the same builder, so a change to it moves their
 * figures too.
 */
import { browserEnv } from '../../../src/kit/env/browser-env.ts'
import { createAutoLoop } from '../../../src/pe/m/hub/chrome/auto-loop.ts'
import { createQueueBar } from '../../../src/pe/m/hub/chrome/queue-bar.tsx'
import { createServices, type Services } from '../../../src/pe/m/hub/create-services.ts'
import type { CodeMeasure, Work } from '../../measure.ts'

const tick: CodeMeasure = {
  of: 'tick after a school year',
  phone: 'school year',
  limit: { times: 2 },
  longestBlock: 16,
  prepare: () => ({ run: tickOf(createServices(browserEnv(), () => ({ show() {} }))) }),
}

export default tick

/** What the page's loop does every eight seconds; it always looks for a lost computer, too. */
export function tickOf(hub: Services): Work['run'] {
  const env = browserEnv()
  // The bar's element must exist before the bar is created on this document.
  document.body.innerHTML = '<div id="m-queuebar" hidden></div>'
  const bar = createQueueBar(env, document, hub)
  const loop = createAutoLoop(env, hub)
  let now = 0
  return async () => {
    // The loop's clock leaps a minute per run without any waiting.
    now += 60_000
    await Promise.all([hub.flush.flushQueue(), hub.refresh.refreshKnown(), loop.probe(now)])
    bar.paint()
  }
}
