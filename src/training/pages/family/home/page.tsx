/*
 * Draws the parent's home and picks its body from the page scope: the family when there is a
 * token, a notice when `unreached` is set, and otherwise the code check for visitors. `Parent`
 * holds what must outlive a change of family, namely the scope and the code from the address.
 * `ParentView` is keyed by `scope.families`, so a new value there drops its state and starts it
 * afresh. It loads the family and gives `reload` to `familyActions`, so a bind or unbind that
 * succeeds refreshes the list it is shown in.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import type { BoundChild, PendingBinding } from '../../../api/endpoints/parent.ts'
import { ifStorageAllows } from '../../../identity/app-storage.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useLaterShow, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { type ParentScope, useParentPage, useParentWrite } from '../parent-scope.ts'
import { Unreached } from '../unreached.tsx'
import { BindSheet } from './bind-sheet.tsx'
import { ChildCard, childRoute } from './child-card.tsx'
import { ParentPetWallCard } from './pet-wall-card.tsx'
import { APPROVALS, confirmLogout, familyActions, isCoach, leaveWithoutToken, readFamily } from './session.ts'
import { TokenlessView } from './tokenless-view.tsx'
import '../family.css'

export function Parent() {
  const services = useTraining()
  const { host, identity, parentApi, navigation } = services
  const query = useRouteQuery()

  // Runs once, on mount. The school in the address is stored just where there is no host account
  // bridge, and an address without a school leaves the stored one alone.
  useLayoutEffect(() => {
    const school = query.get('school')
    if (school && !host.hasHostAccountBridge()) {
      ifStorageAllows(() => identity.appStorage.set('parentSchoolId', school))
    }
    // A failure here is dropped on purpose: without the catch it would surface as an unhandled
    // rejection, and nothing on the page waits for the result.
    parentApi.subscribeConfig().catch(() => undefined)
  }, [])
  // `lookAgain` serves twice: for later shows of the page, and as the step that clears the page
  // after logging out.
  const { scope, unreached, lookAgain } = useParentPage(() => leaveWithoutToken(services))
  useLaterShow(lookAgain)
  // A ref in `Parent`, not state in `ParentView`, because the latter is remounted when
  // `scope.families` changes. The emptied ref survives that, so the same code is not sent a second
  // time.
  const linkedCode = useRef(query.get('code'))

  return (
    <div class="m-main">
      {isCoach(services) && (
        <div class="m-lanes">
          <ListRow
            icon="how_to_reg"
            title="家长审批"
            note="绑定/请假申请 · 校内教练共用"
            onPress={() => navigation.navigateTraining(APPROVALS)}
          />
        </div>
      )}
      {scope.token ? (
        <ParentView
          key={scope.families}
          scope={scope}
          linkedCode={linkedCode}
          onLogout={() => confirmLogout(services, lookAgain)}
        />
      ) : unreached ? (
        <Unreached />
      ) : (
        <TokenlessView />
      )}
    </div>
  )
}

interface ParentViewProps {
  scope: ParentScope
  /** The code of the page's address, until it has been sent. */
  linkedCode: { current: string | null }
  onLogout: () => void
}

/**
 * Mounted just while the scope has a token, so `scope.token` can be used here without another
 * check.
 */
function ParentView({ scope, linkedCode, onLogout }: ParentViewProps) {
  const services = useTraining()
  const { navigation, overlays } = services
  const {
    value: family,
    error,
    loading,
    reload,
  } = useLoad(scope, [], () => readFamily(services, scope.token))
  const binds = useParentWrite(scope)
  const unbinds = useParentWrite(scope)
  // The two writers are kept apart, and the sheet's `busy` follows `binds` alone, so an unbinding
  // under way does not block the bind form.
  const actions = familyActions(services, { token: scope.token, binds, unbinds, loadChildren: reload })
  const [binding, setBinding] = useState(false)
  // While `family` is undefined both lists fall back to empty, which looks the same as a family
  // without children. `NoChildren` therefore gets `!family` as well, to tell the two apart.
  const { children = [], pending = [] } = family ?? {}
  const [first] = children

  // Sends the code from the address on mount. The call has already taken the string when the ref
  // is set to null, so clearing it at once is harmless and a later mount finds nothing to send. A
  // failed code is therefore not tried again by itself; the parent hears of it through the toast
  // in `change`.
  useEffect(() => {
    if (linkedCode.current) void actions.addChildByCode(linkedCode.current)
    linkedCode.current = null
  }, [])
  // Depends on `error`, so a render for some other reason does not repeat the toast.
  useEffect(() => {
    if (error) overlays.toast(failureText(error, '加载失败'))
  }, [error])
  // A layout effect runs once the DOM holds the family, so the mark is set after the content is in
  // place and not when the reply arrives.
  useLayoutEffect(() => {
    if (family) performance.mark('usable')
  }, [family])

  return (
    <>
      <SectionHead title="我的孩子">
        <TextButton onPress={() => navigation.navigateTraining('/packages/notifications/index')}>
          消息
        </TextButton>
        <TextButton onPress={onLogout}>退出</TextButton>
      </SectionHead>
      {first ? (
        <>
          <div class="parent-children">
            {children.map((child) => (
              <ChildCard key={child.id} child={child} onUnbind={() => actions.unbind(child)} />
            ))}
            <p class="m-muted">长按孩子卡片可解除绑定</p>
          </div>
          <ParentPetWallCard scope={scope} />
        </>
      ) : (
        <NoChildren loading={loading} unread={!family} onRetry={reload} />
      )}
      {pending.length > 0 && <Waiting pending={pending} />}
      {first && <Tiles first={first} />}
      <Button look={first ? 'ghost' : 'main'} icon="person_add" onPress={() => setBinding(true)}>
        绑定其他孩子
      </Button>
      <BindSheet open={binding} busy={binds.busy} actions={actions} onClose={() => setBinding(false)} />
    </>
  )
}

/**
 * The order of the checks matters. During the first read `unread` is true as well, so testing it
 * before `loading` would show the failure strip while the data is still on its way; the empty
 * state is reached after a read that gave no children.
 */
function NoChildren({
  loading,
  unread,
  onRetry,
}: {
  loading: boolean
  unread: boolean
  onRetry: () => void
}) {
  if (loading) return <Wait>正在加载孩子数据…</Wait>
  if (unread) return <RetryStrip onPress={onRetry}>加载失败 · 点此重试</RetryStrip>
  return <EmptyState icon="family_restroom" title="还没有绑定孩子，用下方「绑定其他孩子」添加" />
}

/**
 * `||` rather than `??` makes an empty class name read 未分班 too, not just a missing one.
 */
const Waiting = ({ pending }: { pending: readonly PendingBinding[] }) => (
  <section class="m-block">
    <SectionHead title="等待教练审批" />
    <div class="m-lanes">
      {pending.map(({ id, name, className }) => (
        <ListRow key={id} icon="hourglass_top" title={name} note={className || '未分班'} />
      ))}
    </div>
  </section>
)

/**
 * With several children the report opens for the first one; the leave page gets no child in its
 * route and offers its own choice.
 */
function Tiles({ first }: { first: BoundChild }) {
  const { navigateTraining } = useTraining().navigation
  return (
    <div class="m-lanes">
      <ListRow
        icon="insights"
        title="成长报告"
        note="查看本月体能与技能趋势"
        onPress={() => navigateTraining(childRoute(first))}
      />
      <ListRow
        icon="edit_calendar"
        title="请假申请"
        note="快速提交请假或调课申请"
        onPress={() => navigateTraining('/packages/parent/leaves/index')}
      />
    </div>
  )
}
