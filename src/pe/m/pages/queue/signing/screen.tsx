/*
 * Lays out the signing page: class and date at the top, photo with markers, the card, the names,
 * and a foot with messages and buttons. The components keep no state of their own; they read the
 * signals of the session and call its methods. The menu is open exactly while `signing.menu` holds
 * an object, so a refused submit opens it simply by putting its objection there. The same actions
 * stand in the foot and in the menu, and both follow the same lock.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { Message } from '../../../recording/messages.ts'
import type { LineUpSession } from '../session.ts'
import type { LineUpView } from '../view.ts'
import { RecognitionCard } from './card.tsx'
import { Markers, Names } from './markers.tsx'
import { confirmedCount } from './marks.ts'
import { SignDate } from './sign-date.tsx'

interface Props {
  session: LineUpSession
  view: LineUpView
}

/**
 * A direct view is made from the roster without a photo, so markers, name list and edit button are
 * left out and the card does the work.
 */
export function SignScreen({ session, view, listLink }: Props & { listLink: string }) {
  const { group, signing } = session
  return (
    <>
      <section class="m-block">
        <SectionHead title={group.value.className}>
          <SignDate signing={signing} />
          <button
            type="button"
            class="m-link"
            aria-label="更多签到操作"
            onClick={() => {
              // An empty object opens the menu without an objection.
              signing.menu.value = {}
            }}
          >
            <Icon name="more_horiz" />
          </button>
        </SectionHead>
        <div class="m-row queue-tools">
          <nav class="m-switch">
            <a href={listLink}>列表</a>
            <span class="on" aria-current="page">
              队列
            </span>
          </nav>
          {!view.direct && <EditButton session={session} />}
        </div>
      </section>
      {!view.direct && (
        <section class="m-block">
          <Markers session={session} view={view} />
          <p class="m-muted">点照片上的学生：到 ✓ → 缺 ✗ 循环切换；完成后提交</p>
        </section>
      )}
      <RecognitionCard session={session} points={view.points} />
      {!view.direct && <Names session={session} view={view} />}
      <Menu session={session} listLink={listLink} />
    </>
  )
}

function EditButton({ session: { labelling } }: Pick<Props, 'session'>) {
  // While `awaiting` is set, a disabled button explains the wait in place of the edit action.
  if (!labelling.awaiting.value) return <TextButton onPress={labelling.edit}>调整队列照片和标注</TextButton>
  return (
    <button type="button" class="m-muted" disabled>
      视图待电脑入库，请刷新后再调整
    </button>
  )
}

function Menu({ session, listLink }: Pick<Props, 'session'> & { listLink: string }) {
  const { signing } = session
  const menu = signing.menu.value
  if (!menu) return null
  // Only an objection about marks in the list gets the link there; it is also the only one that a
  // second press can override, hence the milder tone below.
  const toList = menu.isForList && (
    <a class="m-link" href={listLink}>
      列表
    </a>
  )
  const close = () => {
    // Closing also withdraws the question: a press counts as an answer only while the objection is
    // still in the menu, so the next one asks afresh.
    signing.menu.value = undefined
  }
  return (
    <Sheet title="更多签到操作" cancel="返回签到" onClose={close}>
      <div class="m-block">
        {menu.objection && (
          <Notice tone={menu.isForList ? 'warn' : 'bad'} action={toList}>
            {menu.objection}
          </Notice>
        )}
        {signing.sent.value && <Button onPress={signing.newRound}>开始新一轮签到</Button>}
        <Actions session={session} />
      </div>
    </Sheet>
  )
}

function Actions({ session: { group, work, signing } }: Pick<Props, 'session'>) {
  // After sending, the submit button stays disabled until a new round begins. A local class has no
  // computer to receive it, so its label speaks of saving on the phone.
  const sent = signing.sent.value
  const done = group.value.local ? '本机已保存' : '已提交'
  return (
    <>
      <Button look="ghost" disabled={signing.locked.value} onPress={signing.allPresent}>
        全部到齐
      </Button>
      <Button disabled={sent} busy={work.submitting.value} onPress={signing.submit}>
        {sent ? done : '提交签到'}
      </Button>
    </>
  )
}

/**
 * Messages stand on the buttons: whatever they say, no head moves on the photo. One at a time, for two would lie over
 * the card's buttons on a small phone.
 */
export function SignFoot({ session, view }: Props) {
  const { failure, dayNotice } = session.signing
  // The order is the priority. A failed send hides the word on the day, and that hides the passing
  // notices. Marking again clears the failure and lets the next one through.
  const message: Message | undefined =
    (failure.value && { tone: 'bad', text: failure.value }) ||
    (dayNotice.value && { tone: 'warn', text: dayNotice.value }) ||
    session.work.notice.value
  return (
    <>
      {message && <Notice tone={message.tone}>{message.text}</Notice>}
      <Count session={session} view={view} />
      <Actions session={session} />
    </>
  )
}

/**
 * Only 到 counts as confirmed: of 30 students with 2 absent and 1 late, it reads 27 / 30 although
 * everyone is marked.
 */
const Count = ({ session, view: { points } }: Props) => (
  <p class="queue-count">
    已确认 <span class="m-num">{confirmedCount(session.signing.marks.value, points)}</span> / {points.length}{' '}
    人
  </p>
)
