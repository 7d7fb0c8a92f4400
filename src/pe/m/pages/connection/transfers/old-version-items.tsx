/*
 * Lists the finds of the earlier version and lets the teacher copy them one at a time.
 * `oldVersion.shown` decides what appears: nothing before a look, a message, a note that the list
 * is empty, or the items. Each item keeps its own tick and hands it to `claim`, which does the
 * checking and asks once more.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import type { LegacyPreview } from '../../../hub/mhub-api.ts'
import type { OldVersion } from './old-version.ts'

type Item = LegacyPreview['items'][number]

/**
 * Typed over each `kind`, so a new kind does not compile until it has a word here.
 */
const SOURCES: Readonly<Record<Item['kind'], string>> = {
  roster: '旧手机名单',
  queue: '旧未配对登记',
  draft: '旧未配对草稿',
}

const OWNER = '我的教师账号 · 当前学校'

/** Each thing that an earlier version has left, to be taken over one by one. */
export function OldVersionItems({ oldVersion }: { oldVersion: OldVersion }) {
  const shown = oldVersion.shown.value
  if (shown === undefined) return null
  if (typeof shown === 'string') return <p role="status">{shown}</p>
  if (shown.items.length === 0) return <p>没有可查看的旧手机名单、未配对登记或草稿。</p>
  return (
    <>
      <p>
        当前归属：<b>{OWNER}</b>。请逐项核对来源、班级和人数；姓名仅显示遮蔽样例。
      </p>
      <ul class="entries">
        {shown.items.map((item) => (
          <OldItem key={`${shown.revision} ${item.id}`} item={item} oldVersion={oldVersion} />
        ))}
      </ul>
    </>
  )
}

function OldItem({ item, oldVersion }: { item: Item; oldVersion: OldVersion }) {
  // The key of the item includes the revision, so a preview with a new revision mounts it afresh
  // and the tick is gone: a confirmation holds for the revision that was seen.
  const [confirmed, setConfirmed] = useState(false)
  // With a `reason` the item cannot be claimed, and the warning replaces tick box and button. A
  // closing `，原件仍保留` is cut from it, because the sentence around it says so already.
  const { id, kind, title, count, className, reason, sample } = item
  return (
    <li>
      <b>{title}</b>
      <p>
        来源：{SOURCES[kind]} · {count} {kind === 'roster' ? '人' : '条'} · 班级：{className || '未标明'}
      </p>
      {sample.length > 0 && <p>学生样例：{sample.join('、')}</p>}
      {reason ? (
        <p class="m-strip warn">
          <span>暂不能认领：{reason.replace(/，原件仍保留$/, '')}。原件仍保留。</span>
        </p>
      ) : (
        <>
          <TickBox ticked={confirmed} onTick={setConfirmed}>
            我已确认此项属于{OWNER}
          </TickBox>
          <Button
            look="small"
            disabled={oldVersion.busy.value}
            onPress={() => oldVersion.claim(id, confirmed)}
          >
            复制到这台手机
          </Button>
        </>
      )}
    </li>
  )
}
