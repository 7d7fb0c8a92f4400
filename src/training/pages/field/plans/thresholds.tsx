/*
 * Shows the score thresholds as a reference list that starts closed and is grouped by event in the
 * order of `EventOrder`. The lines of a group are built from the sub-events listed for that event,
 * joined with the thresholds passed in, and only while the list is open.
 */
import { useState } from 'preact/hooks'
import { entryOf } from '../../../../kit/plain-data.ts'
import { formatScore, type ScoreThresholds } from '../../../catalogue/scores.ts'
import {
  EVENT_LABELS,
  type EventKey,
  EventOrder,
  THRESHOLD_REFERENCE_ITEMS,
} from '../../../catalogue/sports.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'

export function Thresholds({ thresholds }: { thresholds: ScoreThresholds }) {
  const [open, setOpen] = useState(false)
  return (
    <section class="m-lanes">
      <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
        <b class="m-grow">达标线参考</b>
        <span class="plans-toggle">{open ? '收起 ▴' : '展开 ▾'}</span>
      </button>
      {open &&
        EventOrder.map((event) => (
          <div key={event}>
            <p class="m-grow">
              <b>{`${EVENT_LABELS[event]}组`}</b>
              {linesOf(event, thresholds).map((line) => (
                <small key={line}>{line}</small>
              ))}
            </p>
          </div>
        ))}
    </section>
  )
}

function linesOf(event: EventKey, thresholds: ScoreThresholds): string[] {
  // An empty array adds nothing to the result of `flatMap`, so a key without a sub-event or
  // without thresholds drops out, and the others give one line each.
  const lines = THRESHOLD_REFERENCE_ITEMS[event].flatMap((key) => {
    const [item, set] = [findSubEvent(key), entryOf(thresholds, key)]
    if (!item || !set) return []
    return `${item.label} 优 ${formatScore(set.excellent, item.unit)} · 达 ${formatScore(set.pass, item.unit)}`
  })
  // An event that yields no line gets this hint, so its heading does not stand alone.
  return lines.length > 0 ? lines : ['未配置 · 去「我的 → 训练时间表/达标线」设置']
}
