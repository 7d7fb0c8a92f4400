/*
 * Shows the coach's schools, with one form to create a school and one to join by code. One session
 * holds the field texts and the running flag as signals, which are read while drawing, so a change
 * redraws the page. The session gets the address query once at the start and refreshes the list
 * whenever the page is shown again later.
 */
import { useLayoutEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { useUntilReplaced } from '../../../page-kit/scope.ts'
import { useLaterShow, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { Heading } from '../../../widgets/form/heading.tsx'
import { TextField } from '../../../widgets/form/text-field.tsx'
import { roleName } from '../roles.ts'
import { createSchoolsSession, type SchoolsSession } from './session.ts'
import '../school.css'

/**
 * The return path is encoded so that its slashes stay inside one query value: it becomes
 * %2Fpackages%2Fschool%2Findex.
 */
const SIGN_IN = `/packages/passwordLogin/index?role=teacher&returnTo=${encodeURIComponent('/packages/school/index')}`

export function Schools() {
  const services = useTraining()
  const query = useRouteQuery()
  const session = useUntilReplaced((stands) => createSchoolsSession(services, stands), [])
  // The empty dependency list keeps an invite in the address from being joined again on a redraw.
  // `void` drops the promise, since an effect may return only a cleanup function.
  useLayoutEffect(() => void session.start(query), [])
  useLaterShow(session.refresh)

  const { name, code } = session
  // One flag serves both forms: while 'joining' is set, both buttons are disabled, but only the
  // join button looks busy.
  const running = session.running.value
  return (
    <div class="m-main">
      <Heading caption="学校" title="我的学校" />
      <SchoolList session={session} />
      <section class="m-block">
        <SectionHead title="创建学校" />
        <TextField
          bare
          label="学校名称"
          placeholder="如：实验中学田径队"
          value={name.value}
          onType={(text) => (name.value = text)}
        />
        <Button
          look="ghost"
          busy={running === 'creating'}
          disabled={Boolean(running)}
          onPress={session.create}
        >
          创建学校
        </Button>
      </section>
      <section class="m-block school-join">
        <SectionHead title="加入学校" />
        <TextField
          bare
          label="邀请码"
          placeholder="输入 6 位邀请码"
          maxLength={6}
          value={code.value}
          onType={(text) => (code.value = text)}
        />
        <Button look="ghost" busy={running === 'joining'} disabled={Boolean(running)} onPress={session.join}>
          加入学校
        </Button>
      </section>
    </div>
  )
}

function SchoolList({ session }: { session: SchoolsSession }) {
  const { store, navigation, router } = useTraining()
  const schools = store.schools.value
  // `start` reads no schools when there is no sign-in, so an empty list can also mean that the
  // coach is signed out; the button offers the way in for that case.
  if (schools.length === 0) {
    return (
      <BlockedState calm icon="school" title="还没有加入任何学校" message="创建学校或输入邀请码加入">
        <Button onPress={() => navigation.saveAndMove(() => router.relaunch(SIGN_IN))}>手机号密码登录</Button>
      </BlockedState>
    )
  }
  return (
    <div class="m-lanes school-list">
      {schools.map(({ schoolId, name, role }) => {
        // Marks the current school but leaves its button working: a press selects it again and
        // opens check-in. Of the roles, only 'member' lacks the manage button, so a viewer has it
        // too.
        const here = schoolId === store.currentSchoolId.value
        return (
          <ListRow key={schoolId} title={<b>{name}</b>} note={roleName(role)}>
            {role !== 'member' && (
              <Button look="small ghost" onPress={() => session.manage(schoolId)}>
                管理
              </Button>
            )}
            <Button look={here ? 'small' : 'small ghost'} onPress={() => session.workAt(schoolId)}>
              {here ? '当前' : '进入'}
            </Button>
          </ListRow>
        )
      })}
    </div>
  )
}
