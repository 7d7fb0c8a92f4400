/*
 * Lays out the roster page from the session's signals: class menu, photo button, then either the
 * student list or the reason why it is empty. Whether the config is the phone's own (`__local`) or
 * the computer's decides much of it, since only a phone roster gets editing links in the top row
 * and in the empty state. Taps go back to the session, which holds the state; the components here
 * keep none.
 */
import './roster.css'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { FileButton } from '../../../../kit/ui/controls/file-button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { TabBar } from '../../../../kit/ui/layout/tab-bar.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { HubConfig } from '../../hub/records.ts'
import type { ClassChoice, ClassSelection } from '../../recording/class/choices.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { HOME_TABS } from '../../shell/home-tabs.ts'
import { StudentList } from './list.tsx'
import type { RosterSession } from './session.ts'

interface Props {
  session: RosterSession
}

/**
 * Tabs are known here by their panel, so `current` below and the value given to openHome are panel
 * names.
 */
const TABS = HOME_TABS.map((tab) => ({ ...tab, id: tab.panel }))

export function RosterPage({ session, address, token }: Props & { address: URL; token: string }) {
  const local = session.config.value.__local
  // Counts the whole class, not what a search leaves. A search without a match therefore keeps
  // StudentList, and its search box, on the page.
  const hasStudents = session.entries.value.length > 0
  const back = { href: session.link('index', { tab: 'class' }), label: '返回课堂' }
  return (
    <>
      <PageFrame page="roster" title="学生名册" address={address} token={token} back={back}>
        {session.ended.value && <Notice tone="warn">{session.ended.value}</Notice>}
        <div class="m-row">
          <ClassMenu session={session} />
          {local && (
            <a class="roster-round" href={editorLink(session)} onClick={session.keepPlace}>
              <Icon name="edit" />
              <span class="m-unseen">编辑或导入手机名单</span>
            </a>
          )}
          <FileButton
            camera
            label="学生头像照片"
            accept="image/*"
            look="roster-round"
            disabled={!hasStudents}
            onOpen={session.photos.begin}
            onFile={session.photos.take}
          >
            <Icon name="photo_camera" />
            <span class="m-unseen">给学生拍头像</span>
          </FileButton>
        </div>
        <p class="m-muted">
          {local
            ? '手机名单：只存在这台手机，不会自动上传。'
            : '电脑名单：以电脑为准，要改请在电脑「学生名册」。'}
        </p>
        {hasStudents ? <StudentList session={session} /> : <NoStudents session={session} />}
        <p class="m-muted">头像仅在老师的设备间保存</p>
        {!local && <OwnClasses session={session} />}
        <Question />
      </PageFrame>
      <TabBar label="主导航" tabs={TABS} current="register" onSelect={session.openHome} />
    </>
  )
}

const editorLink = (session: RosterSession) => session.link('local-roster', { from: 'roster' })

function ClassMenu({ session }: Props) {
  const choices = session.choices.value
  const { choice } = session.selection.value
  // What was asked for, even if no class fits it. With a name or id but no choice, the menu says
  // that the class is unavailable; with neither, it just asks for one.
  const { name, id } = session.asked.value
  return (
    <select
      class="m-input m-grow roster-class"
      aria-label="选择班级"
      value={choice?.key ?? ''}
      onChange={({ currentTarget }) => session.choose(currentTarget.value)}
    >
      {!choice && (
        <option value="" disabled>
          {name || id ? '班级不可用，请重新选择' : '请选择班级'}
        </option>
      )}
      {choices.map((each) => (
        <option key={each.key} value={each.key}>
          {labelOf(each, choices)}
        </option>
      ))}
      {choices.length === 0 && <option value="none">未分班</option>}
    </select>
  )
}

/**
 * A class is shown by its bare name unless another choice shares it. Two classes called "一班" with
 * ids 7 and 8 read "一班 · 编号7" and "一班 · 编号8"; one without an id is marked as still to be checked.
 */
function labelOf({ key, name, id }: ClassChoice, choices: readonly ClassChoice[]): string {
  if (!choices.some((other) => other.name === name && other.key !== key)) return name
  return `${name} · ${id ? `编号${id}` : '归属待核对'}`
}

function NoStudents({ session }: Props) {
  const config = session.config.value
  const [title, hint] = whyEmpty(config, session.selection.value.state)
  return (
    <>
      <EmptyState icon="groups" title={title} hint={hint} />
      {config.__local && (
        <>
          <Button href={editorLink(session)} onPress={session.keepPlace}>
            手动输入名单
          </Button>
          <Button look="ghost" href={`${editorLink(session)}#import`} onPress={session.keepPlace}>
            从表格导入（Excel / CSV / Word）
          </Button>
        </>
      )}
    </>
  )
}

/**
 * Picks title and hint for an empty list. The order matters: the first case that fits wins, so a
 * blocked class is reported as such for phone and computer rosters alike.
 */
function whyEmpty(
  { __local, students, classes }: HubConfig,
  state: ClassSelection['state'],
): [string, string] {
  if (state === 'blocked')
    return ['名单归属需要核对', '这个班有学生缺少班级编号，请先在电脑端核对并同步名单。']
  if (__local) {
    const title = state === 'valid' ? '本班还没有学生' : '手机名单还没有学生'
    return [title, '先手工输入或从表格导入；保存后可用于课堂点名和现场登记。']
  }
  // Needs both lists to be missing or empty. A computer that has classes but no students falls
  // through to the two cases below.
  if (!students?.length && !classes?.length) {
    return [
      '电脑还没有班级和名单',
      '请先在电脑「学生名册」建班并保存学生，再回到手机刷新名单；设备连接不代表已拿到名单。',
    ]
  }
  // Reached only for a computer roster that holds something, so choosing another class can help.
  if (state === 'invalid') return ['班级不可用', '请从上方重新选择班级；同名班请按编号核对。']
  return ['本班还没有学生', '请在电脑端「学生名册」核对这个班的学生并刷新手机名单。']
}

/**
 * Used only beside a computer roster; it reminds the teacher of classes stored on the phone, which
 * the menu above may not list, and draws nothing when there are none.
 */
function OwnClasses({ session }: Props) {
  const count = session.ownClasses()
  if (count === 0) return null
  const look = (
    <a class="m-link" href={editorLink(session)} onClick={session.keepPlace}>
      查看
    </a>
  )
  return <Notice action={look}>手机里还存着 {count} 个自建班级，没连电脑时会用到。</Notice>
}
