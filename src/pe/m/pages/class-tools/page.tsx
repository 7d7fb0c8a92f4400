/*
 * Lays out the class tools page around one chosen tool. The tool kept in the session's state picks
 * a view, and that view supplies the title, the controls, the action at the foot and whether a
 * result card belongs below. The place is fixed for the session, while the lesson is a signal, so
 * the head and the links back change when the lesson is refused later on. When no session can be
 * made, a plain block with a way back takes the place of all this.
 */
import './class-tools.css'
import { errorText } from '../../../../kit/text/error-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { backLink } from '../../hub/chrome/page-frame.tsx'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { lessonLabel, withLesson } from '../../shell/lessons/resolution.ts'
import { ResultCard } from './result-card.tsx'
import type { ToolsSession } from './session.ts'
import { TOOLS, type Tool } from './state.ts'
import { drawTool } from './tools/draw.tsx'
import { groupTool } from './tools/group.tsx'
import { pickTool } from './tools/pick.tsx'
import { quizTool } from './tools/quiz.tsx'
import { taskTool } from './tools/task.tsx'
import { timerTool } from './tools/timer.tsx'
import type { ToolView } from './tools/tool-view.ts'

/**
 * The record type demands a view for each tool, so a new one does not compile until it has an
 * entry here. The order of the bar comes from TOOLS, not from this table.
 */
const VIEWS: Record<Tool, ToolView> = {
  group: groupTool,
  pick: pickTool,
  timer: timerTool,
  draw: drawTool,
  task: taskTool,
  quiz: quizTool,
}

interface Props {
  session: ToolsSession
  address: URL
  token: string
}

export function ToolsPage({ session, address, token }: Props) {
  const { className: c, classId: cid, refusal } = session.place
  const lesson = session.lesson.value
  // The lesson travels in the link only while it is valid; after a refusal the teacher goes back
  // to the class alone.
  const back = withLesson(
    pageLink('index', { tab: 'class', c, cid, t: token }),
    lesson.ok ? lesson.context : null,
  )
  const tool = session.state.tool.value
  const { title, Controls, Action, hasResult } = VIEWS[tool]
  // The section below is keyed by tool, so choosing another one mounts its controls anew and no
  // local state or typed text passes from one tool to the next. A refused roster does not block
  // the page: the warning stands above the tools, which still work with numbers.
  return (
    <PageFrame
      page="class"
      title="课堂助手"
      address={address}
      token={token}
      back={{ href: back, label: '返回课堂' }}
      foot={<Action session={session} />}
    >
      <Head session={session} token={token} />
      {refusal && (
        <Notice
          tone="warn"
          action={
            <Button look="small" onPress={session.reload}>
              重新读取名单
            </Button>
          }
        >
          {`名单读取失败：${refusal}。下方数字范围只能临时代替，不代表真实学生。`}
        </Notice>
      )}
      <ToolBar session={session} />
      <section key={tool} class="m-block">
        <h2 class="m-unseen">{title}</h2>
        <Controls session={session} />
      </section>
      {hasResult && <ResultCard session={session} />}
      <a class="m-link" href={back}>
        返回课堂
      </a>
      <Question />
    </PageFrame>
  )
}

/** Stands in the page's place when the configuration cannot be read. */
export const NoRoster = ({ error, address, token }: Omit<Props, 'session'> & { error: unknown }) => (
  <BlockedState title={`读取名单失败：${errorText(error)}`}>
    <Button href={backLink('class', address, token).href}>返回课堂</Button>
  </BlockedState>
)

function Head({ session, token }: Omit<Props, 'address'>) {
  const { className: c, classId: cid } = session.place
  const lesson = session.lesson.value
  // Without a valid lesson just the class is named. An absent lesson is an ordinary way to open
  // the page and gets no warning; any other reason is shown, and the links that need a lesson are
  // left out.
  if (!lesson.ok) {
    return (
      <>
        <b>{c || '未选班级'}</b>
        {!lesson.absent && <Notice tone="warn">{`${lesson.reason}。请回今日课重新进入。`}</Notice>}
      </>
    )
  }
  // Both links carry the PE class and the lesson, so that the next page opens on the same ones.
  const link = (page: string) =>
    withLesson(pageLink(page, { c, cid, pcid: lesson.context.peClassId, t: token }), lesson.context)
  return (
    <div class="tools-head">
      <b>{lessonLabel(lesson)}</b>
      <a class="m-link" href={link('class')}>
        随堂测试
      </a>
      <a class="m-link" href={link('points')}>
        课堂积分
      </a>
    </div>
  )
}

/**
 * The time on the timer's chip lets a countdown be followed from another tool. The face is passed
 * as a signal and not as its value, so its text changes by itself without drawing the whole bar
 * again.
 */
function ToolBar({ session: { state, countdown } }: Pick<Props, 'session'>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div class="tools-bar" role="group" aria-label="课堂工具">
      {TOOLS.map((tool) => (
        <Chip key={tool} chosen={tool === state.tool.value} onPress={() => state.chooseTool(tool)}>
          {VIEWS[tool].label}
          {tool === 'timer' && countdown.running.value && <> {countdown.face}</>}
        </Chip>
      ))}
    </div>
  )
}
