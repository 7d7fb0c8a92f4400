/*
 * Lists user feedback, narrows it by a chip and lets the operator mark items as read. The list is
 * loaded once through useLoad, and filtering works on what was loaded, without asking again. A
 * successful mark is not written into that list: its id goes into marked, which isUnread()
 * consults beside the loaded flag, so badge, button and filter change together.
 */
import { useState } from 'preact/hooks'
import { entryOf, type Fields, fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { Badge, type BadgeProps } from '../../../../kit/ui/status/badge.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import type { Console } from './console.ts'
import { NotLoaded, useLoad } from './loading.tsx'

/**
 * The keys after "unread" are compared directly with an item's type, so they must match the values
 * the server sends.
 */
const FILTERS = {
  all: '全部',
  unread: '未读',
  bug: '故障',
  suggestion: '建议',
  complaint: '投诉',
  question: '咨询',
}

/**
 * An empty look is still a match: a question gets the Badge's own default tone, while a type
 * absent from this table falls back to neutral in Item.
 */
const TYPE_LOOKS: Readonly<Record<string, Pick<BadgeProps, 'tone'>>> = {
  bug: { tone: 'bad' },
  suggestion: { tone: 'good' },
  complaint: { tone: 'warn' },
  question: {},
}

/**
 * The filter chooses among the hundred items asked for at most, so an empty result does not prove
 * that older feedback has none. A failure with the code not_configured is worded as a warning
 * instead of an error.
 */
export function Feedback({ admin }: { admin: Console }) {
  const result = useLoad(admin, () => admin.dash.fetchFeedback({ limit: 100 }))
  const [filter, setFilter] = useState('all')
  const [marked, setMarked] = useState<string[]>([])
  if (!result?.ok)
    return <NotLoaded failure={result} warning={result?.code === 'not_configured' && result.message} />

  // A missing or null is_read counts as 0 and hence as unread; 1 counts as read. Ids are compared
  // as text, in the same form in which onRead stores them.
  const isUnread = ({ id, is_read: isRead }: Fields) =>
    Number(isRead ?? 0) === 0 && !marked.includes(textOf(id))
  // Under "unread" an item leaves the list as soon as it is marked, because the next render finds
  // its id in marked.
  const items = result.data.items
    .map(fieldsOf)
    .filter((item) => filter === 'all' || (filter === 'unread' ? isUnread(item) : item['type'] === filter))
  return (
    <>
      <ChipRail label="反馈筛选">
        {Object.entries(FILTERS).map(([key, label]) => (
          <Chip key={key} chosen={key === filter} onPress={() => setFilter(key)}>
            {label}
          </Chip>
        ))}
      </ChipRail>
      {items.length === 0 && <EmptyState icon="forum" title="没有符合条件的反馈。" />}
      <div class="m-lanes">
        {items.map((item) => (
          <Item
            key={textOf(item['id'])}
            admin={admin}
            item={item}
            unread={isUnread(item)}
            onRead={() => setMarked((ids) => [...ids, textOf(item['id'])])}
          />
        ))}
      </div>
    </>
  )
}

interface ItemProps {
  admin: Console
  item: Fields
  unread: boolean
  /**
   * Called only after the server has confirmed the mark.
   */
  onRead: () => void
}

function Item({ admin: { dash, authFail, notify }, item, unread, onRead }: ItemProps) {
  const { id, type, plate, content, created_at: time } = item
  const [marking, setMarking] = useState(false)

  // The button is freed before the result is looked at, so a failed mark can be tried again. When
  // authFail() returns true the answer concerned the key, and a second message here would only
  // repeat or contradict what was done about it.
  async function markRead(): Promise<void> {
    setMarking(true)
    const result = await dash.markFeedbackRead(id)
    setMarking(false)
    if (authFail(result)) return
    if (result.ok) onRead()
    notify(result.ok ? '已标记为已读' : result.message || '标记失败')
  }

  return (
    <article class={unread ? 'admin-item' : 'admin-item read'}>
      <div class="admin-tags">
        <Badge {...(entryOf(TYPE_LOOKS, textOf(type)) ?? { tone: 'neutral' })}>
          {dash.feedbackTypeLabel(type)}
        </Badge>
        <Badge tone={unread ? 'warn' : 'neutral'}>{unread ? '未读' : '已读'}</Badge>
        {textOf(plate) && <Badge tone="neutral">{textOf(plate)}</Badge>}
      </div>
      <p class="admin-text">{textOf(content)}</p>
      <div class="admin-spread">
        <time class="m-muted">{dash.fmtTime(time)}</time>
        {unread && (
          <Button look="small ghost" disabled={marking} onPress={markRead}>
            {marking ? '标记中…' : '标记已读'}
          </Button>
        )}
      </div>
    </article>
  )
}
