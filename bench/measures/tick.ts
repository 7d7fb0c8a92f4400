/*
 * Prepares one hub and one queue bar, then times a tick that flushes the queue, refreshes what is
 * known and repaints the bar.
 */
import { browserEnv } from '../../src/kit/env/browser-env.ts'
import { createQueueBar } from '../../src/pe/m/hub/chrome/queue-bar.tsx'
import { createServices } from '../../src/pe/m/hub/create-services.ts'
import type { CodeMeasure } from '../measure.ts'

const tick: CodeMeasure = {
  of: 'tick after a school year',
  phone: 'school year',
  limit: { times: 2 },
  longestBlock: 16,
  prepare() {
    const env = browserEnv()
    const hub = createServices(env, () => ({ show() {} }))
    // The bar's element has to be there before the bar is created.
    document.body.innerHTML = '<div id="m-queuebar" hidden></div>'
    const bar = createQueueBar(env, document, hub)
    return {
      async run() {
        // The paint waits for both, so it shows the state they leave behind.
        await Promise.all([hub.flush.flushQueue(), hub.refresh.refreshKnown()])
        bar.paint()
      },
    }
  },
}

export default tick
