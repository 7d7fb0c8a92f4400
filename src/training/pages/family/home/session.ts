/*
 * Holds the parent home's work against the cloud and the stored identity, apart from its drawing.
 * `readFamily` and `familyActions` need a token and serve the signed-in view; `doResolve` serves
 * the visitor who has none. The binding actions share one path, `change`, which runs the write,
 * tells the parent the outcome and starts a reload. School and token are stored side by side, so
 * `doResolve` and `confirmLogout` must take care in which order they touch them.
 */
import { entryOf, listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { BoundChild, PendingBinding } from '../../../api/endpoints/parent.ts'
import { PARENT_KEYS } from '../../../identity/app-session.ts'
import type { Current } from '../../../identity/people.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import type { Write } from '../../../page-kit/use/write.ts'
import { PARENT_HOME } from '../../../routes/route-classes.ts'
import { PARENT_SIGN_IN } from '../parent-scope.ts'

export interface Family {
  children: readonly BoundChild[]
  pending: readonly PendingBinding[]
}

export interface ResolvedSchool {
  schoolId: string
  schoolName: string
}

/** Each of the two binds gives true when the cloud has taken it; the parent has been told either way. */
export interface FamilyActions {
  addChildByCode(typed: string): Promise<boolean>
  doBindByName(name: string, className: string): Promise<boolean>
  unbind(child: BoundChild): Promise<void>
}

interface Page {
  token: string
  binds: Write
  /** Apart from the binds: one that is slow must not swallow a confirmed unbinding. */
  unbinds: Write
  /**
   * Started but not awaited, so an action finishes before the list has been read again.
   */
  loadChildren(): unknown
}

export const APPROVALS = '/packages/parent/approvals/index'

/**
 * Keyed by the `reason` of a refused code; a reason not listed here is worded 邀请码无效.
 */
const CODE_REFUSALS = { expired: '邀请码已过期', exhausted: '邀请码已被用完' }

/**
 * Judged by the presence of the key: any stored value other than undefined counts, even an empty
 * one.
 */
export const isCoach = ({ identity }: Pick<PageServices, 'identity'>): boolean =>
  identity.tokenStorage.getStorageSync('authToken') !== undefined

/** A coach belongs with the approvals; anybody else signs in first. */
export function leaveWithoutToken(services: Pick<PageServices, 'identity' | 'router'>): Promise<void> {
  if (isCoach(services)) return services.router.replace(APPROVALS)
  // The `&` needs `PARENT_SIGN_IN` to carry a query already. The home route is encoded so that its
  // own characters do not break up that query.
  return services.router.relaunch(`${PARENT_SIGN_IN}&returnTo=${encodeURIComponent(PARENT_HOME)}`)
}

export async function readFamily(
  { parentApi }: Pick<PageServices, 'parentApi'>,
  token: string,
): Promise<Family> {
  const { data, pending } = succeeded(await parentApi.children(token), '加载失败')
  return { children: listOf(data), pending: listOf(pending) }
}

export function familyActions(
  { parentApi, overlays }: Pick<PageServices, 'parentApi' | 'overlays'>,
  { token, binds, unbinds, loadChildren }: Page,
): FamilyActions {
  // Common path of the three actions. `work` gives the arguments for the success toast, and what
  // it throws comes back as `outcome.error`. When `run` gives no outcome at all, nothing is shown
  // or reloaded and the result is false.
  async function change(
    write: Write,
    failure: string,
    work: () => Promise<[text: string, icon?: 'success']>,
  ) {
    const outcome = await write.run(work)
    if (outcome?.ok) {
      overlays.toast(...outcome.value)
      loadChildren()
    } else if (outcome) overlays.toast(failureText(outcome.error, failure))
    return outcome?.ok === true
  }

  return {
    addChildByCode: (typed) =>
      change(binds, '绑定失败', async () => {
        // `codeOf` is called inside the work so that its complaint about an empty field takes the
        // same way to the toast as a refusal by the cloud, and no request is sent.
        const { message } = succeeded(await parentApi.bindByCode(token, codeOf(typed)), '绑定失败')
        return [message || '已绑定', 'success']
      }),
    doBindByName: (name, className) =>
      change(binds, '绑定失败', async () => {
        // Thrown before the request, so a blank name never reaches the cloud. The class name may
        // be blank.
        if (!name.trim()) throw new Error('请输入孩子姓名')
        const reply = succeeded(await parentApi.bind(token, name.trim(), className.trim()), '绑定失败')
        const text = reply.message || '已提交'
        // The success icon is kept for a binding already approved; with another status the request
        // is merely submitted, and the toast stays plain.
        return reply.status === 'approved' ? [text, 'success'] : [text]
      }),
    async unbind({ id, name }) {
      const content = `确定不再关注「${name}」吗？解绑后将无法查看 TA 的训练数据。`
      // Asked before `change`, so the unbind writer is not held while the question is open, and
      // declining touches nothing.
      if (!(await overlays.confirm({ title: '解除绑定', content, confirmText: '解绑', bad: true }))) return
      await change(unbinds, '解绑失败', async () => {
        succeeded(await parentApi.unbind(token, id), '解绑失败')
        return ['已解绑', 'success']
      })
    },
  }
}

/** The school that a code belongs to, which becomes the parent's while the page stands. Fails in words for the parent. */
export async function doResolve(
  { parentApi, identity }: Pick<PageServices, 'parentApi' | 'identity'>,
  typed: string,
  current: Current,
): Promise<ResolvedSchool | undefined> {
  const { data } = succeeded(await parentApi.resolveCode(codeOf(typed)), '校验失败')
  // Checked after the await and before anything is stored: an answer that is no longer current
  // must not change the parent's school.
  if (!current()) return undefined
  if (!data?.valid) throw new Error(entryOf(CODE_REFUSALS, data?.reason ?? '') ?? '邀请码无效')
  const { schoolId, schoolName = '' } = data
  const stored = identity.appStorage.text('parentSchoolId')
  // A token left from another school must not be used with the new one. It is kept when the stored
  // school is the same or when none was stored.
  if (stored && stored !== schoolId) identity.tokenStorage.removeStorageSync('parentToken')
  identity.appStorage.set('parentSchoolId', schoolId)
  return { schoolId, schoolName }
}

/** `clearPage` takes the family off the screen before anything is awaited. */
export async function confirmLogout(
  { identity, overlays, host, router }: Pick<PageServices, 'identity' | 'overlays' | 'host' | 'router'>,
  clearPage: () => void,
): Promise<void> {
  // Must be taken before the question is asked. It is called again after the answer, so a
  // confirmation given for one account does not log out another that took its place meanwhile.
  const sameParent = identity.watch('parent')
  const question = { title: '退出确认', content: '确定退出家长账号吗？', confirmText: '退出', bad: true }
  if (!(await overlays.confirm(question))) return
  if (!sameParent()) return overlays.toast('账号或学校已变化，请重新核对')
  // The token goes first, because the page's `clearPage` looks at the parent's state again and
  // must no longer find it.
  identity.tokenStorage.removeStorageSync('parentToken')
  clearPage()
  // Without the bridge the parent's keys are ours to remove, and the sign-in page follows. With it
  // the host has the account, so the host is asked to log out.
  if (!host.hasHostAccountBridge()) {
    identity.appStorage.remove(...PARENT_KEYS)
    return router.relaunch(PARENT_SIGN_IN)
  }
  // A rejection counts as false. Either way the native account page opens next, where the parent
  // can see the real state.
  if (!(await host.logoutFromHost().catch(() => false))) overlays.toast('APP退出结果尚未确认，请在账号页核对')
  await host.openNativeAccount()
}

/**
 * Turns ' ab12cd ' into 'AB12CD' and throws on blank input. The length is not checked here.
 */
function codeOf(typed: string): string {
  if (!typed.trim()) throw new Error('请输入邀请码')
  return typed.trim().toUpperCase()
}
