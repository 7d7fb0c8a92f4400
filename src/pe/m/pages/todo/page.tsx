/*
 * Draws the to-do page in one of two views, the form for a new item or the list waiting to be
 * submitted, as the session's `view` signal says. The components read the session's signals and
 * hand typing, ticks and presses back to its methods, so the rules for the list stay there. The
 * alarm choice stands in both views, while the foot changes its buttons with the view. What was
 * sent before and the computer's own to-dos follow below the list, drawn later than the rest.
 */
import type { ComponentChildren } from 'preact'
import { TickBox } from '../../../../kit/ui/controls/tick-box.tsx'
import './todo.css'
import { useEffect, useLayoutEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { useFrameLater } from '../../../../kit/ui/use-frame-later.ts'
import { backLink } from '../../hub/chrome/page-frame.tsx'
import { Said } from '../../recording/forms/foot.tsx'
import type { PageLife } from '../../recording/page-life.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { PEPageFeedback } from '../../shell/feedback/page-feedback.ts'
import { ComputerList } from './computer-list.tsx'
import { DraftList } from './draft-list.tsx'
import { FollowUp } from './follow-up.tsx'
import { ItemFields } from './item-fields.tsx'
import type { TodoSession } from './session.ts'

interface Props {
  session: TodoSession
}

interface PageProps extends Props {
  life: PageLife
  address: URL
  token: string
}

export function TodoPage({ session, life, address, token }: PageProps) {
  const inList = session.view.value === 'list'
  // Runs before the browser paints, so the new view is not seen at the old scroll position, and
  // the back link has its right handler by the time it can be tapped.
  useLayoutEffect(() => {
    if (window.scrollY) window.scrollTo(0, 0)
    // The link's own handler is what the phone's back key asks too.
    const link = document.querySelector<HTMLAnchorElement>('a.m-back')
    // Returning false from an `onclick` property cancels the link's navigation, so going back from
    // the list only changes the view. In the form the handler is null, and the link follows its
    // address to the home page.
    const toForm = () => {
      session.show('new')
      return false
    }
    if (link) link.onclick = inList ? toForm : null
  }, [inList, session])

  return (
    <PageFrame
      page="todo"
      title={inList ? '全部待办' : '随手待办'}
      address={address}
      token={token}
      back={{ href: backLink('todo', address, token).href, label: inList ? '返回新增待办' : '返回首页' }}
      foot={<Foot session={session} life={life} />}
    >
      {inList ? (
        <>
          <DraftList session={session} />
          <AlarmChoice session={session} />
          <Afterwards>
            <FollowUp session={session} />
            <ComputerList session={session} />
          </Afterwards>
        </>
      ) : (
        <>
          <NewItem session={session} />
          <AlarmChoice session={session} />
        </>
      )}
    </PageFrame>
  )
}

/** Comes right after what stands above it, for it takes longer: the phone may hold hundreds of records. */
function Afterwards({ children }: { children: ComponentChildren }) {
  return useFrameLater(true, false) ? children : null
}

/**
 * The fields are bound to the draft itself: what is typed here is what `add` reads, and `add`
 * empties the inputs by clearing the draft. Enter calls `add` without passing the button in the
 * foot, so a blank title must be refused there too.
 */
const NewItem = ({ session }: Props) => (
  <section class="m-block">
    <p class="m-muted">操场上想到，回办公室接着做</p>
    <ItemFields
      id="new"
      limited
      item={session.form.fields.value}
      disabled={session.busy.value}
      onChange={session.form.type}
      onEnter={session.add}
    />
    <p class="m-muted">提交后按电脑上的提醒设置执行。有日期和时间的待办，可在原生 App 选择手机提醒。</p>
  </section>
)

/**
 * One choice for the whole batch, not for single items. `timed` counts what is already in the
 * list, so a date and time still standing in the form do not bring this card up.
 */
function AlarmChoice({ session }: Props) {
  const { onPhone, timed, alarmOffered, busy } = session
  if (!alarmOffered.value) return null
  const choose = (ticked: boolean) => {
    onPhone.value = ticked
  }
  return (
    <section class="m-card todo-alarm">
      <TickBox ticked={onPhone.value} disabled={busy.value} onTick={choose}>
        这批定时待办只在手机提醒
      </TickBox>
      <p class="m-muted">
        {onPhone.value
          ? `共 ${timed.value} 项。手机通知不显示标题。请配合新版电脑使用，旧版可能重复提醒。电脑改期或完成后，手机仍会按原时间提示。`
          : `共 ${timed.value} 项有日期和时间，按电脑设置提醒。电脑关闭或尚未收到时，可能无法准时提醒。`}
      </p>
    </section>
  )
}

function Foot({ session, life }: Props & { life: PageLife }) {
  const { form, busy, submitted } = session
  const count = session.items.value.length
  // A counter drives this rather than a flag, so a second submission runs the effect again. It
  // starts at 0, which keeps the feedback from playing when the page is first drawn.
  useEffect(() => {
    if (submitted.value > 0) PEPageFeedback.archive(document.getElementById('sub'))
  }, [submitted.value])
  return (
    <>
      <Said
        life={life}
        message={session.message.value}
        trouble={form.trouble.value}
        unsaved="本机草稿保存失败，请保留当前页面并及时提交。"
      />
      {session.view.value === 'list' ? (
        <Button key="submit" id="sub" busy={busy.value} disabled={count === 0} onPress={session.submit}>
          {`提交 ${count} 条`}
        </Button>
      ) : (
        <>
          <Button look="ghost" onPress={() => session.show('list')}>{`已有 ${count} 条待提交`}</Button>
          <Button disabled={busy.value || !form.fields.value.title.trim()} onPress={session.add}>
            加入待提交清单
          </Button>
        </>
      )}
    </>
  )
}
