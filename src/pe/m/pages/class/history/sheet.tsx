/*
 * Shows the scores the phone remembers for a class, newest first, with a way to delete or strike
 * them. Each redraw combines the history signal with the hub's queue and receipts, and
 * historyStatus turns these into the phrase on each entry. That phrase also helps decide whether
 * striking is offered, and both actions go to the session's withdrawing.
 */
import { render } from 'preact'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import { scoreText } from '../entry/results.ts'
import type { ClassTestSession } from '../session.ts'
import type { HistoryEntry } from './phone-history.ts'
import { historyStatus } from './status.ts'

/** Shows what became of the scores that this phone recorded for the class. */
export function openHistorySheet(session: ClassTestSession, hub: MHub): void {
  const place = document.createElement('div')
  // Rendering null unmounts the sheet; the holding element was never put into the document here,
  // so there is none to remove.
  const close = () => render(null, place)
  render(<HistorySheet session={session} hub={hub} onClose={close} />, place)
}

interface Props {
  session: ClassTestSession
  hub: MHub
}

function HistorySheet({ session, hub, onClose }: Props & { onClose: () => void }) {
  // Follows what the computer answers while it is open.
  session.news.value
  const entries = session.history.entries.value
  const waiting = new Set(hub.queueSummary().map(({ qid }) => qid))
  return (
    <Sheet title="手机登记历史" cancel="关闭" onClose={onClose}>
      {entries.length === 0 && <p class="m-muted">这里保存手机后续登记，完整历史请在电脑查看</p>}
      <div class="m-lanes">
        {[...entries].reverse().map((entry) => (
          <Entry key={entry.qid} entry={entry} waits={waiting.has(entry.qid)} session={session} hub={hub} />
        ))}
      </div>
    </Sheet>
  )
}

function Entry({ entry, waits, session, hub }: Props & { entry: HistoryEntry; waits: boolean }) {
  const { date, project, unit, qid, scores, voidQid } = entry
  // The receipt separates the two buttons: without one an entry that has a qid can be deleted,
  // with one and a booked status it can be struck, so they never appear together.
  const receipt = hub.receipt(qid)
  // Only a correction can be given up, so a first score is not looked up.
  const cancelled = entry.correction && hub.cancelledClassscore(qid) !== null
  const { destination } = session
  const status = historyStatus(entry, { receipt, waits, cancelled, destination })
  // Compares the wording that historyStatus returns. Changing either phrase there without changing
  // it here would make the strike button vanish without an error.
  const isBooked = status === '电脑已保存' || status.startsWith('已核对写入电脑')
  return (
    <article class="class-entry">
      <p>
        {date} · {voidQid ? '已提交作废，待电脑确认' : status}
      </p>
      <p class="m-muted">
        {project} · {scores.length} 人
      </p>
      {scores.map(({ name, score }) => (
        <p key={name}>
          <b>{hub.displayName(name)}</b>　<span class="m-num">{scoreText(score, unit)}</span> {unit}
        </p>
      ))}
      {qid && !receipt && (
        <Button look="small ghost" bad onPress={() => void session.withdrawing.remove(entry)}>
          删除这条{session.withdrawing.isUnsent(qid) && '（电脑还没收到）'}
        </Button>
      )}
      {receipt && isBooked && !voidQid && (
        <Button look="small ghost" bad onPress={() => void session.withdrawing.strike(entry)}>
          作废这条（电脑同步消失）
        </Button>
      )}
    </article>
  )
}
