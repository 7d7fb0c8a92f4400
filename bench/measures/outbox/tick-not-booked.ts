import { browserEnv } from '../../../src/kit/env/browser-env.ts'
import type { CodeMeasure } from '../../measure.ts'
import { openPairedHub } from '../../paired-phone.ts'
import { tickOf } from './tick.ts'

/** The computer has received the waiting records and has not booked them yet. */
const notBooked: CodeMeasure = {
  of: 'tick, records not booked yet',
  phone: 'paired school year',
  // Nobody waits for it, and no step of it blocks a frame.
  limit: { times: 4 },
  longestBlock: 16,
  async prepare() {
    const hub = await openPairedHub(browserEnv(), 'slow to book')
    while (hub.outbox.waitingCount() > 0) await hub.flush.flushQueue()
    return { run: tickOf(hub) }
  },
}

export default notBooked
