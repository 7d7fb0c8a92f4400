/*
 * Draws the page on which a teacher enters the raw results of meets. It keeps no state of its own:
 * what changes is read from the signals of a MeetSession, and presses and choices call back into
 * that session. Reading `.value` while drawing is what makes a component draw again when the
 * signal changes. With an object and its standing at hand, MeetPage shows the card with the input
 * fields and a foot with one action; otherwise it shows why there is nothing to enter. The way
 * back is guarded, so that typed input is not dropped without a question.
 */
import '../../../../kit/ui/controls/chip.css'
import './meet.css'
import type { ComponentChildren } from 'preact'
import { useLayoutEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ChoiceList } from '../../../../kit/ui/controls/choice-list.tsx'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { PageHeader } from '../../../../kit/ui/layout/page-header.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { Fields } from './fields.tsx'
import { reviewText, valuesOf } from './form.ts'
import type { MeetSession } from './session.ts'
import type { Standing } from './standing.ts'
import { KINDS, type MeetObject, optionOf } from './tasks.ts'

/**
 * MeetPage looks up a label for each of KINDS, so a new kind needs an entry here as well.
 */
const KIND_LABELS = { team: '队制比分', perf: '成绩制', santiao: '三跳' }

const homeLink = (token: string) => pageLink('index', { tab: 'register', t: token })

interface PageProps {
  session: MeetSession
  token: string
  /**
   * Gets the address of the back link, once the session has agreed to the teacher's leaving.
   */
  leave(address: string): void
}

export function MeetPage({ session, token, leave }: PageProps) {
  const object = session.shown.value
  // Undefined exactly when no object is shown, so the foot drops out together with the card.
  const standing = session.standing.value
  useLayoutEffect(() => guardWayBack(session, leave), [session, leave])
  return (
    <Frame token={token} foot={standing && <Foot session={session} standing={standing} />}>
      <fieldset class="m-switch meet-group" aria-label="赛事类型">
        {KINDS.map((kind) => (
          <button
            key={kind}
            type="button"
            class={kind === session.kind.value ? 'on' : ''}
            aria-pressed={kind === session.kind.value}
            onClick={() => void session.chooseKind(kind)}
          >
            {KIND_LABELS[kind]}
          </button>
        ))}
      </fieldset>
      {object && standing ? (
        <ObjectCard session={session} object={object} standing={standing} token={token} />
      ) : (
        <BlockedState icon="emoji_events" title="暂不能登记" message={session.list.value.error} calm>
          <Button href={homeLink(token)}>返回课堂</Button>
        </BlockedState>
      )}
      <Question />
    </Frame>
  )
}

/**
 * Takes a reason instead of a session, so it can be drawn when no session could be made. It passes
 * no foot, as there is nothing to submit.
 */
export const ReadFailure = ({ token, reason }: { token: string; reason: string }) => (
  <Frame token={token}>
    <BlockedState icon="wifi_off" title="赛事任务读取失败" message={reason}>
      <p>未取得赛事对象和原始值，请返回课堂核对电脑连接。</p>
      <Button href={homeLink(token)}>返回课堂</Button>
    </BlockedState>
  </Frame>
)

const Frame = ({
  token,
  foot,
  children,
}: {
  token: string
  foot?: ComponentChildren
  children: ComponentChildren
}) => (
  <>
    <PageHeader
      title="赛事现场"
      subtitle="按电脑下发的赛事对象登记原始结果"
      back={{ href: homeLink(token), label: '返回' }}
    />
    <main class="m-main">
      {children}
      <p class="m-muted">手机只记原始比分和成绩，不公布排名；“已送达”表示电脑收件，入账仍待核对。</p>
    </main>
    {foot && <footer class="m-foot">{foot}</footer>}
  </>
)

/** The link's own handler, not one more listener: Android's back key asks that one too. */
function guardWayBack(session: MeetSession, leave: PageProps['leave']): void {
  const link = document.querySelector<HTMLAnchorElement>('.m-back')
  if (!link) return
  link.onclick = (event) => {
    // With nothing running and nothing typed, the click goes through as a plain link. While an
    // operation runs it is held back too, and mayLeave then answers no without asking.
    if (!session.running.peek() && !session.hasInput()) return
    // This has to come before the answer is awaited: by then the browser would have followed the
    // link.
    event.preventDefault()
    void session.mayLeave().then((may) => may && leave(link.href))
  }
}

interface CardProps extends Omit<PageProps, 'leave'> {
  object: MeetObject
  standing: Standing
}

function ObjectCard({ session, object, standing, token }: CardProps) {
  // The position in this list serves as the option's value, because objects with an error are
  // listed too and may share one key. `object` comes out of the same list, so indexOf finds it by
  // identity.
  const { objects } = session.list.value
  // Undefined means idle. Either operation disables the choice and the fields, so the input stays
  // put under a submission or a re-read.
  const running = session.running.value
  return (
    <>
      <ChoiceList
        label="切换登记对象"
        value={String(objects.indexOf(object))}
        disabled={running !== undefined}
        onChoose={(position) => void session.chooseObject(Number(position))}
      >
        {objects.map((one, position) => (
          <option key={position} value={position}>
            {optionOf(one)}
          </option>
        ))}
      </ChoiceList>
      <section class="meet-context" aria-label="当前赛事对象">
        <b>{object.title}</b>
        {!object.error && <small>修订 {String(object.revision)}</small>}
        <p>{object.detail}</p>
      </section>
      {!object.error && (
        <fieldset
          key={session.drawn.value}
          class="m-block meet-group"
          disabled={standing.locked || running !== undefined}
        >
          <Fields session={session} object={object} />
          <p class="m-card meet-review">
            <span>旧值：{reviewText(object, object.expected)}</span>
            <b>待提交：{reviewText(object, valuesOf(object, session.texts.value))}</b>
          </p>
        </fieldset>
      )}
      {(standing.inDoubt || session.heldBack.value) && (
        <Button look="small ghost" href={pageLink('connection', { t: token })}>
          查看待传记录
        </Button>
      )}
      <Button
        look="small ghost"
        busy={running === 'reread'}
        disabled={running === 'submit'}
        onPress={() => void session.refreshTasks()}
      >
        核对后重新读取电脑任务
      </Button>
    </>
  )
}

function Foot({ session, standing }: { session: MeetSession; standing: Standing }) {
  // The marker, and with it `standing.qid`, appears in the middle of a submission. Without the
  // test for 'submit' below, the busy button would give way to the receipt button before the
  // hand-over has ended.
  const running = session.running.value
  // The last action's words win over the standing. Typing or choosing another object clears them,
  // and the object's guidance returns.
  const { tone, text } = session.status.value ?? standing.guidance
  return (
    <>
      <div class="meet-status">
        <Notice tone={tone}>{text}</Notice>
      </div>
      {standing.qid && running !== 'submit' ? (
        <Button disabled={running !== undefined} onPress={() => void session.refreshReceipt()}>
          刷新业务入账状态
        </Button>
      ) : (
        <Button
          id="sub"
          busy={running === 'submit'}
          disabled={running !== 'submit' && (standing.locked || running === 'reread')}
          onPress={() => void session.submit()}
        >
          提交登记
        </Button>
      )}
    </>
  )
}
