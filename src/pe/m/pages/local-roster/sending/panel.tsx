/*
 * Draws the part of the page that sends a saved class to the computer, from the signals of the
 * sending object it is given. A press only calls prepare, confirm, cancel or decide; the outcome
 * comes back through busy, standing, review and status. Answers to the computer's questions are
 * held in the card's own state until they are handed over together.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import { bringIntoView, Status } from '../status.tsx'
import type { Decision, RosterConflict } from './conflicts.ts'
import type { Sending } from './sending.ts'

export function SendingPanel({ sending, token }: { sending: Sending; token: string }) {
  // A review has one kind at a time, so the card for confirming and the card with questions cannot
  // stand together.
  const review = sending.review.value
  const standing = sending.standing.value
  return (
    <section class="m-block">
      <SectionHead title="发送到电脑" />
      <p class="m-muted">
        仅发送上面已保存的班级名单。电脑收到后仍需核对入账；同名、转班和旧学年记录请在电脑名册处理。
      </p>
      <Button look="ghost" busy={sending.busy.value} onPress={sending.prepare}>
        核对并发送已保存名单
      </Button>
      {standing && (
        <Status message={standing}>
          <a class="m-link" href={`${pageLink('connection', { qid: standing.qid, t: token })}#records`}>
            查看这笔名单的真实状态
          </a>
        </Status>
      )}
      {review?.kind === 'send' && (
        <div class="m-card" ref={bringIntoView}>
          <p>{review.text}</p>
          <Button onPress={sending.confirm}>确认发送这份已保存名单</Button>
          <Button look="ghost" onPress={sending.cancel}>
            暂不发送
          </Button>
        </div>
      )}
      {review?.kind === 'conflicts' && (
        <ConflictReview conflicts={review.conflicts} onDecide={sending.decide} />
      )}
      <Status message={sending.status.value} />
    </section>
  )
}

interface ReviewProps {
  conflicts: readonly RosterConflict[]
  onDecide: Sending['decide']
}

function ConflictReview({ conflicts, onDecide }: ReviewProps) {
  // A key that is missing here shows as the empty option. The choices live only as long as this
  // card, and begin empty when it is drawn anew.
  const [chosen, setChosen] = useState<ReadonlyMap<string, Decision | undefined>>(new Map())
  // The map is copied because Preact draws again only for a new object. The empty option is stored
  // as undefined, which decisionsOf treats like a key never chosen.
  const choose = (key: string, value: string) =>
    setChosen(new Map(chosen).set(key, value === 'merge' || value === 'keep' ? value : undefined))
  // With one student still on the empty option, decide sends nothing: it sets a warning, and the
  // card stays with its choices.
  return (
    <div class="m-card" ref={bringIntoView}>
      <p>
        电脑回执提示 {conflicts.length}{' '}
        人身份待核对。只有能确认电脑原人时才选“同一人”；拿不准请暂不处理，到电脑名册人工核对。
      </p>
      {conflicts.map(({ key, name, number, namesakes, mayMerge }) => (
        <label key={key} class="editor-field">
          {name}（手机学号 {number || '空'}；电脑同名 {namesakes} 人）
          <select
            class="m-input"
            value={chosen.get(key) ?? ''}
            onChange={({ currentTarget }) => choose(key, currentTarget.value)}
          >
            <option value="">暂不处理</option>
            <option value="keep">不同人，保留两人</option>
            <option value="merge" disabled={!mayMerge}>
              同一人，补到电脑原档
            </option>
          </select>
        </label>
      ))}
      <Button onPress={() => onDecide(chosen)}>确认选择并再次送电脑核对</Button>
    </div>
  )
}
