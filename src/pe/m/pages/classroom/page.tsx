/*
 * Draws the classroom page from a finished overview, or a blocked state when the class could not
 * be settled. The links back to the home page and on to the roster carry the class name, id and
 * token, so the next page opens on the same class. Duties and parents are drawn by small
 * components that each get the whole overview and take their own lists from it.
 */
import '../../../../kit/ui/avatar.css'
import './classroom.css'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { BlockedState, EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { maskPhone, type Overview } from './overview.ts'

interface Props {
  overview: Overview | undefined
  address: URL
  token: string
}

export function ClassroomPage({ overview, address, token }: Props) {
  const frame = { page: 'classroom', title: '班级管理', address, token }
  // Undefined means that the class is in doubt, so the link back names no class and the teacher
  // has to choose again. An overview with an empty name goes on below and shows 未选择班级.
  if (!overview) {
    return (
      <PageFrame {...frame}>
        <BlockedState
          title="班级资料需要核对"
          message="当前班级编号或学生归属不完整，请返回课堂重新选择并同步名单。"
        >
          <Button href={pageLink('index', { tab: 'class', t: token })}>返回课堂</Button>
        </BlockedState>
      </PageFrame>
    )
  }
  const { className, classId, namesake, size } = overview
  // The header, the foot and the class lane share this one address, so each way back keeps the
  // same class.
  const back = classroomReturnHref(className, classId, token)
  const foot = (
    <Button look="ghost" href={back}>
      返回课堂
    </Button>
  )
  // The id stands beside the name just for namesakes, where the name alone would not tell the
  // classes apart.
  return (
    <PageFrame {...frame} back={{ href: back, label: '返回课堂' }} foot={foot}>
      <div class="m-lanes">
        <a href={back} aria-label={`当前班级 ${className || '未选择'}，点这里回到课堂换班级`}>
          <Icon name="school" />
          <b class="m-grow">
            {className || '未选择班级'}
            {namesake && ` · 编号 ${classId}`}
          </b>
          <Icon name="swap_horiz" />
        </a>
        <a href={pageLink('roster', { c: className, cid: classId, t: token })} aria-label="查看本班学生名册">
          <Icon name="groups" />
          <span class="m-grow">
            <span class="m-num">{size}</span> 名学生
          </span>
          <Icon name="chevron_right" />
        </a>
      </div>
      <Duties {...overview} />
      <Parents {...overview} />
    </PageFrame>
  )
}

/** The empty name is said too: it takes back the class that the home page had chosen. */
function classroomReturnHref(className: string, classId: string, token: string): string {
  const link = pageLink('index', { tab: 'class', c: className, cid: classId, t: token })
  // Appending with & relies on the link already having a query and no fragment.
  return className ? link : `${link}&c=`
}

function Duties({ onDuty, committee }: Overview) {
  // Counts entries, not people: someone on duty today who is also on the committee counts twice.
  // With 1 on duty and 2 on the committee the head says 3.
  const count = onDuty.length + committee.length
  return (
    <section class="m-block">
      <SectionHead title="今日关注">
        <span class="m-muted">{count > 0 ? `${count} 项班级信息` : '暂无待处理事项'}</span>
      </SectionHead>
      {count > 0 && (
        <details class="m-fold classroom-duties">
          <summary>
            更多班级信息
            <Icon name="expand_more" />
          </summary>
          <Names title="今日值日" lines={onDuty} />
          <Names title="班委" lines={committee.map(({ name, role }) => `${name} · ${role}`)} />
        </details>
      )}
    </section>
  )
}

function Names({ title, lines }: { title: string; lines: readonly string[] }) {
  // Without this, a title would stand over an empty list, as when there is a committee but nobody
  // on duty.
  if (lines.length === 0) return null
  return (
    <dl>
      <dt class="m-muted">{title}</dt>
      {lines.map((line) => (
        <dd key={line}>{line}</dd>
      ))}
    </dl>
  )
}

/**
 * Rows are keyed by position, since two students can share a name or a phone. The face shows the
 * student number, else the first character of the name, else a question mark; spreading the name
 * keeps a character made of two code units whole. Masking changes what is shown, while the tel:
 * link needs the full number to dial.
 */
function Parents({ parents }: Overview) {
  return (
    <section class="m-block">
      <SectionHead title="家校联系" />
      {parents.length === 0 && (
        <EmptyState icon="groups" title="暂无可联系号码" hint="请先在电脑端学生名册补充监护人电话。" />
      )}
      <div class="m-lanes">
        {parents.map(({ name, number, phone }, at) => (
          <div key={at}>
            <i class="m-face classroom-number" aria-hidden="true">
              {number || [...name][0] || '?'}
            </i>
            <span class="m-grow">
              {name}家长
              <small>{maskPhone(phone)}</small>
            </span>
            <a class="m-btn small ghost" href={`tel:${phone}`} aria-label={`拨打 ${name} 家长电话`}>
              <Icon name="phone" />
              联系
            </a>
          </div>
        ))}
      </div>
      <p class="m-muted">联系资料来自电脑端名册</p>
    </section>
  )
}
