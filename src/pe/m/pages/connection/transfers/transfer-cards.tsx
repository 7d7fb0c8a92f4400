/*
 * Draws the cards for records made without a computer and for those made for another one. Whether
 * a card stands at all comes from transfers.held; which step it shows comes from the review of its
 * transfer. Pressing the first button calls look, and once an offer is there that button gives way
 * to the ReviewPanel with tick box and send button. Both panels get the same transfers.sending, so
 * while one list is on its way the other cannot be sent. The cards keep no state of their own.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Strip } from '../strip.tsx'
import type { Transfers } from './create-transfers.ts'
import { daysText } from './recovery-words.ts'
import { BY_HAND, ReviewPanel } from './review-panel.tsx'
import { CROSS_TYPES } from './roads.ts'

/** What was made without a computer, or for another one, and how it gets to this one. */
export const TransferCards = ({ transfers }: { transfers: Transfers }) => (
  <>
    <LocalCard transfers={transfers} />
    <CrossCard transfers={transfers} />
  </>
)

function LocalCard({ transfers }: { transfers: Transfers }) {
  const work = transfers.held.value.local
  if (!work) return null
  const { local } = transfers
  // Where the phone cannot send, the card shrinks to a title and the advice to enter by hand, or
  // goes if there is no title. This return comes before the receipt box, which is then not shown
  // either.
  if (!local.canSend()) return work.title ? <ByHandCard title={work.title} /> : null
  // Before the first look there is no review; the empty object leaves both names undefined, so the
  // button shows.
  const { offer, sent } = local.review.value ?? {}
  // Built once and placed at one of two spots: below the material when the card has a title, at
  // the top when it has none.
  const receipts = work.awaits && <ReceiptBox transfers={transfers} />
  return (
    <section class="m-card" id="local-transfer-card">
      {!work.title && receipts}
      {(work.canSend || local.review.value) && (
        <>
          {!sent && (
            <>
              {work.title && (
                <>
                  <h2 id="local-transfer-title">{work.title}</h2>
                  <p>送过去后在电脑上确认保存；手机里的记录会保留。</p>
                </>
              )}
              {work.note && (
                <p class={work.isWarning ? 'm-strip warn' : 'm-muted'}>
                  <span>{work.note}</span>
                </p>
              )}
              {!offer && (
                <Button
                  id="local-transfer-preview"
                  look="ghost"
                  busy={local.looking.value}
                  onPress={local.look}
                >
                  {work.button}
                </Button>
              )}
            </>
          )}
          <ReviewPanel
            transfer={local}
            sending={transfers.sending.value}
            statement="我已确认这些资料属于当前账号和学校，送到电脑后还会逐项确认保存"
            send="送到电脑，等待确认"
          >
            <p>
              归属：我的教师账号 · 当前学校
              <br />
              手机名单 {offer?.roster.length} 人；离线登记 {offer?.entries.length}{' '}
              条。手机里的学生编号不会自动变成电脑上的学号。
            </p>
          </ReviewPanel>
        </>
      )}
      {work.title && receipts}
    </section>
  )
}

/**
 * Uses the same id as the full card. LocalCard returns one or the other, so the id stays unique.
 */
const ByHandCard = ({ title }: { title: string }) => (
  <section class="m-card" id="local-transfer-card">
    <h2>{title}</h2>
    <p>{BY_HAND}</p>
  </section>
)

/**
 * Until there is a message, receipts is undefined; the comparison with true then gives the button
 * a plain false.
 */
function ReceiptBox({ transfers }: { transfers: Transfers }) {
  const receipts = transfers.receipts.value
  return (
    <div class="m-block" id="receipt-box">
      <h2>已送到电脑，等电脑保存</h2>
      <p>在电脑上确认保存后，这里会自动消失。</p>
      <Button
        id="receipt-refresh"
        look="ghost"
        busy={receipts?.busy === true}
        onPress={transfers.refreshReceipts}
      >
        查看电脑保存结果
      </Button>
      <Strip id="receipt-status" message={receipts} />
    </div>
  )
}

/**
 * Unlike the local card, this one stays whole where the phone cannot send: the old records can
 * still be looked at, under the advice to enter them by hand, and ReviewPanel leaves out the tick
 * box and the send button.
 */
function CrossCard({ transfers }: { transfers: Transfers }) {
  const title = transfers.held.value.crossTitle
  if (!title) return null
  const { cross } = transfers
  const { offer } = cross.review.value ?? {}
  return (
    <section class="m-card" id="cross-transfer-card">
      <h2 id="cross-transfer-title">{title}</h2>
      <p>
        {cross.canSend()
          ? '同一账号、同一学校，在旧电脑（换机或重装前）时录的成绩和点名。转送到这台电脑后，到电脑「手机资料核对」逐条确认学生再保存；手机原件一直保留。'
          : BY_HAND}
      </p>
      {!offer && (
        <Button id="cross-transfer-preview" look="ghost" busy={cross.looking.value} onPress={cross.look}>
          {cross.canSend() ? '查看并转送到这台电脑' : '查看旧电脑的记录'}
        </Button>
      )}
      <ReviewPanel
        transfer={cross}
        sending={transfers.sending.value}
        statement="这些记录是我在本账号、本学校录的，转送到这台电脑核对"
        send="转送到这台电脑"
        done="已全部转送"
      >
        <p>{offer && typesText(offer.entries)}</p>
        {offer?.receivedThere && cross.canSend() ? (
          <p class="m-strip warn">
            <span>
              其中 {offer.receivedThere}{' '}
              条原来的电脑已经收到。转送后两台电脑可能各记一次，请先到原来的电脑核对。
            </span>
          </p>
        ) : null}
      </ReviewPanel>
    </section>
  )
}

/** How many records of which types, and from when. */
function typesText(entries: readonly { type: string; at: string }[]): string {
  const counts = new Map<string, number>()
  // A Map keeps the order in which types first appear. From fitness, rollcall, fitness comes 体质健康
  // 2 条、点名 1 条, followed by the days.
  for (const { type } of entries) counts.set(type, (counts.get(type) ?? 0) + 1)
  // Widened to plain strings so that any type can be looked up; one without a name is shown as it
  // is.
  const names: Readonly<Record<string, string>> = CROSS_TYPES
  const types = [...counts].map(([type, count]) => `${names[type] ?? type} ${count} 条`)
  return types.join('、') + daysText(entries)
}
