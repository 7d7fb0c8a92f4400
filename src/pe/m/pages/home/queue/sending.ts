import type { MHub } from '../../../hub/mhub-api.ts'

type Hub = Pick<MHub, 'connection' | 'flushQueue' | 'getConfig' | 'queueCount' | 'queueSummary'>

/** Sends all that waits, and says what came of it; nothing where there is nothing for the present computer. */
export async function sendQueue(hub: Hub): Promise<string> {
  try {
    // A computer that was out of reach may be back: the hub does not send before it has seen it.
    if (hub.connection().mode !== 'connected') await hub.getConfig(true).catch(() => undefined)
    let sent = 0
    // Each round takes a limited number of records.
    for (let more = await hub.flushQueue(); more > 0; more = await hub.flushQueue()) sent += more
    if (hub.queueSummary().some(({ pendingSend }) => pendingSend)) {
      return '本次未能连上电脑，请确认仍在同一局域网。'
    }
    return sent > 0 || hub.queueCount() === 0 ? '已送到电脑收件箱，等待电脑入库' : ''
  } catch {
    return '补传失败，请确认仍在同一局域网。'
  }
}
