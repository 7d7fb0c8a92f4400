/*
 * Shows what is left on the phone from before as one card with a fold for each kind that has any.
 * The counts come from `held` and from `oldVersion.count`, and reading these signals while
 * rendering makes the card follow them. Points, roll calls and scores go through `Recovery`, which
 * puts the look button, the list and the sending panel around one `Transfer`; the three differ in
 * wording and in how they prove the computer. Data of the old version is copied within the phone
 * and has its own list.
 */
import type { ComponentChildren } from 'preact'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { IdentityFingerprint, TransferSource } from '../../../hub/mhub-api.ts'
import type { Transfers } from './create-transfers.ts'
import { OldVersionItems } from './old-version-items.tsx'
import {
  originalAddress,
  pointsLabel,
  rollcallLabel,
  scoreLabel,
  withoutFingerprint,
} from './recovery-words.ts'
import type { Transfer } from './review-and-send.ts'
import { BY_HAND, EntryList, type EntryListProps, ReviewPanel } from './review-panel.tsx'

/** What the phone still holds from before: from an earlier version, or for a computer that lost its pairing. */
export function OldDataCard({ transfers }: { transfers: Transfers }) {
  const { points, rollcalls, scores } = transfers.held.value
  const { oldVersion, scoreIdentity } = transfers
  // Stays 0 until `countOnce` has succeeded, so until then this fold is missing, and the whole
  // card too if the other three counts are 0.
  const items = oldVersion.count.value
  // One count above 0 is enough for the card: 0 points, 2 roll calls, 0 scores and 0 items show it
  // with a single fold.
  if (points + rollcalls + scores + items === 0) return null
  return (
    <section class="m-block" id="old-data-card">
      <SectionHead title="发现旧资料" />
      <p class="m-muted">
        换网前或旧版留在手机里的记录{transfers.points.canSend() && '，核对后可补存到电脑'}。
      </p>
      {items > 0 && (
        <Fold title={`旧版资料 ${items} 项`}>
          <p>旧版没有关联账号的手机资料已保留。确认来源后可复制到当前账号；原记录保留，不会自动发往电脑。</p>
          <Button look="ghost" busy={oldVersion.busy.value} onPress={oldVersion.look}>
            查看旧版资料
          </Button>
          <OldVersionItems oldVersion={oldVersion} />
        </Fold>
      )}
      {points > 0 && (
        <Recovery
          title={`旧积分 ${points} 条`}
          text="换网前的积分仍留在手机。请先确认连接的是原来的电脑、账号和学校，再到电脑逐条确认保存。"
          look="查看旧积分"
          transfer={transfers.points}
          sending={transfers.sending.value}
          label={pointsLabel}
          proof={(entry) =>
            entry.originalComputerIdentity
              ? '本条保留原电脑设备证明，将先核验是否为同一台电脑。'
              : '本条无设备证明，需你和电脑端老师明确核对原电脑。'
          }
          details="核对连接与原记录详情"
          address={(entry) => `原电脑网络地址：${originalAddress(entry)}`}
          statement="我已逐项核对，当前连接的就是原配对电脑；无设备证明的记录由我人工确认"
          send="发送旧积分到原电脑"
        />
      )}
      {rollcalls > 0 && (
        <Recovery
          title={`旧点名 ${rollcalls} 次`}
          text="请在原来的电脑确认，手机记录会保留，避免重复点名。"
          look="查看旧点名"
          transfer={transfers.rollcalls}
          sending={transfers.sending.value}
          label={rollcallLabel}
          details="原记录详情"
          address={plainAddress}
          statement="我已逐项核对，当前连接的就是原电脑"
          send="发送旧点名到原电脑"
        />
      )}
      {scores > 0 && (
        <Recovery
          title={`旧成绩（体测/期末/中考）${scores} 条`}
          text="原来配对的电脑已连不上（换电脑、升级或重装）时，体测、期末、中考原件会一直留在手机。确认现在连的就是原来那台电脑后送去核对，在电脑逐条确认保存。"
          look="查看旧成绩"
          transfer={transfers.scores}
          onLook={scoreIdentity.look}
          sending={transfers.sending.value}
          label={scoreLabel}
          proof={(entry) =>
            entry.originalComputerIdentity
              ? '本条记有原电脑设备证明，只有同一台电脑能接收。'
              : '本条没有原电脑设备证明，需你和电脑端老师明确核对原电脑。'
          }
          details="原记录详情"
          address={plainAddress}
          statement="我已逐项核对，当前连接的就是原来配对的电脑"
          send="送到这台电脑核对"
        >
          <Fingerprints transfers={transfers} />
        </Recovery>
      )}
    </section>
  )
}

/**
 * For roll calls and scores; points word the address differently and so pass a function of their
 * own.
 */
const plainAddress = (entry: TransferSource) => `原电脑地址：${originalAddress(entry)}`

/**
 * `transfer` drives the fold, while the properties from `EntryListProps` are passed on untouched
 * to the list of records.
 */
interface RecoveryProps extends EntryListProps {
  title: string
  text: string
  look: string
  transfer: Transfer
  /**
   * Takes the place of `transfer.look`. Scores pass `scoreIdentity.look` here, and `Fingerprints`
   * shows what that object holds.
   */
  onLook?: () => void
  statement: string
  send: string
  /** Stands between the records and the teacher's word. */
  children?: ComponentChildren
}

/**
 * The rest, `list`, still contains `transfer` and `sending`: both are used here and then handed to
 * `EntryList` with the labels. Where `canSend()` is false, as in a plain browser, the text gives
 * way to `BY_HAND` and the children are left out, but the look button stays.
 */
const Recovery = ({ title, text, look, onLook, statement, send, children, ...list }: RecoveryProps) => (
  <Fold title={title}>
    <p>{list.transfer.canSend() ? text : BY_HAND}</p>
    <Button look="ghost" busy={list.transfer.looking.value} onPress={onLook ?? list.transfer.look}>
      {look}
    </Button>
    <ReviewPanel transfer={list.transfer} sending={list.sending} statement={statement} send={send}>
      <EntryList {...list} />
      {list.transfer.canSend() && children}
    </ReviewPanel>
  </Fold>
)

/**
 * A native `details` element, so the browser keeps it open or shut and no state is needed here.
 * Its content is rendered even while shut.
 */
const Fold = ({ title, children }: { title: string; children: ComponentChildren }) => (
  <details class="m-fold">
    <summary>
      {title}
      <Icon name="expand_more" />
    </summary>
    <div class="m-block">{children}</div>
  </details>
)

/**
 * Sets the identity that the phone is paired with beside the one kept in each record, for the
 * teacher to compare. It decides nothing itself and blocks no sending.
 */
function Fingerprints({ transfers }: { transfers: Transfers }) {
  const shown = transfers.scoreIdentity.shown.value
  // A string is a message to show in place of the fingerprints; past this point `shown` has
  // `paired` and `entries`.
  if (typeof shown === 'string') {
    return (
      <p class="m-muted" role="status">
        {shown}
      </p>
    )
  }
  return (
    <div class="m-muted" role="status">
      <p>
        手机当前采用的配对身份；这不是当前在线电脑证明：
        <Fingerprint of={shown.paired} />
      </p>
      {shown.entries.map((entry) => (
        <p key={entry.qid}>
          原记录 {entry.qid} 的原设备证明：
          <Fingerprint of={entry} />
        </p>
      ))}
      <p>短码仅辅助识别；身份对照以 64 位全长指纹为准。</p>
    </div>
  )
}

/**
 * Characters taken from the start of the fingerprint. Of 64 characters the short code repeats the
 * first 12, so two codes can agree where the full values differ.
 */
const SHORT_CODE = 12

function Fingerprint({ of }: { of: IdentityFingerprint }) {
  const { fingerprint } = of
  // Without a fingerprint, the state says why: `no-proof`, for instance, shows `无证明`.
  if (!fingerprint) return <>{withoutFingerprint(of)}</>
  return (
    <>
      SHA-256：<code>{fingerprint}</code>（短码 <code>{fingerprint.slice(0, SHORT_CODE)}</code>）
    </>
  )
}
