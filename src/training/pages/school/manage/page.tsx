/*
 * Shows a school's members and, for managers, the invitation and the classes. One session made for
 * the current scope holds the lists, the role and the invitation code; the page starts its load,
 * and the sections read its values and call its methods. The role decides twice: here for whole
 * sections, and in Members for the actions on each person.
 */
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { isManager, useCurrentSchool } from '../../../page-kit/role.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useReads } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { usePageShare } from '../../../runtime/page/life.ts'
import { Heading } from '../../../widgets/form/heading.tsx'
import { rightsOver, roleName } from '../roles.ts'
import { Classes } from './classes.tsx'
import { CLASSES_UNREAD, createManageSession, type ManageSession, MEMBERS_UNREAD } from './session.ts'
import { shareOf } from './share.ts'
import '../school.css'

export function SchoolManage() {
  useRequireAuth()
  const scope = useSchoolScope()
  const school = useCurrentSchool()
  const session = useSession(scope, [], createManageSession)
  // The refresh button runs the same load, so a failed first read can be repeated from the page.
  useReads(session.load)
  // The code is looked up when the callback runs, so a code made after the last render is still
  // found. Reading it with peek subscribes nothing to its changes.
  usePageShare((from) => shareOf(school, session.code.peek(), from))

  const trouble = troubleOf(session)
  // Hides the sections from other roles but protects nothing by itself; the member list stays
  // visible to everyone on the page.
  const manager = isManager(session.role.value)
  return (
    <div class="m-main">
      <Heading caption="学校成员" title={`${school?.name || '学校'} · 成员`} />
      {trouble && <Notice tone="bad">{trouble}</Notice>}
      <Button look="small ghost" icon="refresh" onPress={session.load}>
        刷新成员与班级
      </Button>
      {manager && <Invitation session={session} />}
      {manager && <Classes session={session} />}
      <Members session={session} coachId={scope.userId} />
    </div>
  )
}

/**
 * One notice serves both reads. If both failed, the members' error is shown and the classes' error
 * appears once the members load. An empty string means no trouble and draws no notice.
 */
function troubleOf({ members, classes }: ManageSession): string {
  if (members.value.error) return failureText(members.value.error, MEMBERS_UNREAD)
  return classes.value.error ? failureText(classes.value.error, CLASSES_UNREAD) : ''
}

function Invitation({ session }: { session: ManageSession }) {
  // Before there is a code the large button makes one, and afterwards the code and its copy button
  // take that place. The smaller button below calls invite in either case, so it stays available
  // when a code is already shown.
  const code = session.code.value
  const generating = session.generating.value
  return (
    <Card title="邀请同事">
      {code ? (
        <div class="m-row training-code-line">
          <p class="training-code">{code}</p>
          <Button look="small" onPress={session.copyCode}>
            复制
          </Button>
        </div>
      ) : (
        <Button busy={generating} onPress={session.invite}>
          生成邀请码
        </Button>
      )}
      <div class="training-actions">
        <Button look="small ghost" disabled={generating} onPress={session.invite}>
          生成并复制同事邀请码
        </Button>
        <Button look="small ghost" onPress={session.copyParentInstructions}>
          复制家长使用说明
        </Button>
      </div>
    </Card>
  )
}

const Members = ({ session, coachId }: { session: ManageSession; coachId: string | null }) => (
  <section class="m-block">
    <SectionHead title="成员列表" />
    <ul class="m-lanes">
      {session.members.value.value?.map((member) => {
        // Rights are worked out for each pair of member and viewer, from the viewer's id and role.
        // The role changes are drawn inside the removable branch, so a member who cannot be
        // removed offers no role buttons either, whatever changes holds.
        const { changes, removable } = rightsOver(member, { id: coachId, role: session.role.value })
        return (
          <li key={member.id} class="school-member">
            <Avatar name={member.name ?? ''} />
            <span class="m-grow">
              <b>{member.id === coachId ? `${member.name}(我)` : member.name}</b>
              <small>{roleName(member.role)}</small>
            </span>
            {removable && (
              <div class="training-actions">
                {changes.map(({ label, to }) => (
                  <Button key={to} look="small ghost" onPress={() => session.changeRole(member, to)}>
                    {label}
                  </Button>
                ))}
                <Button look="small ghost" bad onPress={() => session.removeMember(member)}>
                  移除
                </Button>
              </div>
            )}
          </li>
        )
      })}
    </ul>
  </section>
)
