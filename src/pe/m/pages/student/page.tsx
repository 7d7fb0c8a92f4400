/*
 * Draws one student's details, or a hint to go back to the roster when there is no session. The
 * class is read from the address, so the way back works in both cases. The band follows the
 * session's signals for photo, status and busy, while the summary is plain data laid out as tiles
 * and sections.
 */
import '../../../../kit/ui/avatar.css'
import './student.css'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { FileButton } from '../../../../kit/ui/controls/file-button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { readClassAddress } from '../../recording/class/roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import type { StudentSession } from './session.ts'
import type { SummaryView } from './summary.ts'

interface Props {
  /**
   * Undefined means that the student was not found.
   */
  session: StudentSession | undefined
  address: URL
  token: string
}

export function StudentPage({ session, address, token }: Props) {
  const { className: c, classId: cid } = readClassAddress(address)
  // Every link carries the class and the token, so the next page opens for the same class.
  const link = (page: string) => pageLink(page, { c, cid, t: token })
  const back = { href: link('roster'), label: '返回学生名册' }
  // Without a session this is undefined, and the frame gets no buttons for recording scores or
  // points.
  const actions = session && (
    <>
      <Button href={link('class')}>记成绩</Button>
      <Button look="ghost" href={link('points')}>
        加减积分
      </Button>
    </>
  )
  return (
    <PageFrame page="student" title="学生详情" address={address} token={token} back={back} foot={actions}>
      {session ? (
        <>
          <Band session={session} />
          <Summary summary={session.summary} />
        </>
      ) : (
        <>
          <EmptyState
            icon="groups"
            title="没找到这位学生"
            hint="名单可能已在电脑上调整，请回名册重新选择。"
          />
          <Button href={back.href}>{back.label}</Button>
        </>
      )}
    </PageFrame>
  )
}

function Band({ session }: { session: StudentSession }) {
  const [photo, status] = [session.photo.value, session.status.value]
  // Destructuring a string takes its first whole character, even one made of two code units: 王小明
  // gives 王. A blank name trims to nothing and gives the question mark. It stands in while there
  // is no photo.
  const [first = '?'] = session.name.trim()
  return (
    <section class="m-block">
      <div class="m-row student-band">
        <span class="m-face large">{photo ? <img src={photo} alt="学生头像" /> : first}</span>
        <h2 class="m-bigtitle m-grow">{session.name}</h2>
        <FileButton
          label="学生头像照片"
          accept="image/*"
          look="m-btn small ghost"
          disabled={session.busy.value}
          onOpen={session.mayChangePhoto}
          onFile={session.changePhoto}
        >
          换头像
        </FileButton>
      </div>
      <p>{session.facts}</p>
      {status && <Notice tone={status.tone}>{status.text}</Notice>}
    </section>
  )
}

/**
 * A tile value with at least one Chinese character gets the class word: 优秀 does, 12.5 does not.
 * Labels and titles serve as keys, so they must differ within their lists; rows have nothing
 * unique and go by position. A section without rows shows its own empty text.
 */
const Summary = ({ summary }: { summary: SummaryView }) => (
  <>
    <dl class="m-counts student-tiles">
      {summary.tiles.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd class={/\p{Script=Han}/u.test(value) ? 'word' : ''}>{value}</dd>
        </div>
      ))}
    </dl>
    <p class="m-muted">{summary.source}</p>
    {summary.sections.map(({ title, rows, empty }) => (
      <section key={title} class="m-block">
        <SectionHead title={title} />
        <div class="m-lanes">
          {rows.map(({ left, right }, at) => (
            <ListRow key={at} title={left}>
              <b>{right}</b>
            </ListRow>
          ))}
          {rows.length === 0 && <p class="m-muted">{empty}</p>}
        </div>
      </section>
    ))}
  </>
)
