/*
 * Signs a teacher in and out, and keeps the stored session and the signals in step. `ensureAuth`
 * is the entry: it picks the way through the host or by code, then uses up a waiting invitation.
 * Sign-in by code and logout both end in `become`, which replaces the teacher and resets the
 * school's data in one batch. Where a host owns the account, logout is left to it.
 */
import { batch } from '@preact/signals'
import { failureText } from '../../kit/text/failure-text.ts'
import type { SignIn } from '../api/endpoints/auth.ts'
import { TEACHER_KEYS } from '../identity/app-session.ts'
import type { TrainingUser } from '../identity/people.ts'
import type { StoreDeps } from './deps.ts'
import { NOBODY, RESET_VALUES, type TeacherState } from './state.ts'

export function signInActions(deps: StoreDeps, joinByShare: (code: string) => Promise<boolean>) {
  const { core, api, host, desktop, appLink } = deps
  const { env, signals } = core
  const { appStorage, tokenStorage, links } = core.identity

  // Signal and storage must both hold a token; either one alone counts as signed out.
  const isSignedIn = () => Boolean(signals.token.peek() && tokenStorage.getStorageSync('authToken'))

  // Raising `links` in the same batch lets its subscribers see the new teacher and the new count
  // together.
  function become(teacher: TeacherState): void {
    batch(() => {
      core.invalidateAccountReads()
      core.setState({ ...RESET_VALUES, ...teacher })
      links.value = links.peek() + 1
    })
  }

  // A single school is chosen outright. Among several, say s1 and s2, a present s2 stays if the
  // same user signs in again; another user gets null and has to choose. An empty list gives null
  // too.
  function schoolAfter({ user, schools }: SignIn): string | null {
    if (schools.length === 1) return schools[0]?.schoolId ?? null
    const present = signals.user.peek()?.id === user.id ? signals.currentSchoolId.peek() : null
    return schools.some(({ schoolId }) => schoolId === present) ? present : null
  }

  /** The sign-in of a build that stands alone. */
  async function wxLogin(code: string, name?: string): Promise<boolean> {
    try {
      const { success, data } = await api.authApi.wxLogin({ code, name })
      if (!success || !data) return false
      const { token, user, schools } = data
      const currentSchoolId = schoolAfter(data)
      tokenStorage.setStorageSync('authToken', token)
      // Removed before the new values are written: if no school is chosen, the former one must not
      // remain in storage.
      appStorage.remove('parentSchoolId', 'currentSchoolId', 'currentTeamId', 'coachProfile')
      appStorage.set('authUser', user)
      appStorage.set('authSchools', schools)
      if (currentSchoolId) appStorage.set('currentSchoolId', currentSchoolId)
      become({ token, user, schools, currentSchoolId })
      return true
    } catch (error) {
      env.overlays.toast(failureText(error, '登录失败'))
      return false
    }
  }

  async function signInThroughHost(): Promise<boolean> {
    // A successful link is not enough by itself; the token must also have arrived in signal and
    // storage.
    const linked = (await host.linkFromHost(true)).ok && isSignedIn()
    if (!linked) appLink.requireAppLink('teacher')
    return linked
  }

  async function signInByCode(): Promise<boolean> {
    try {
      const code = await env.device.signInCode()
      if (code) return await wxLogin(code)
      env.overlays.toast('微信登录失败')
    } catch (error) {
      env.overlays.toast(failureText(error, '登录失败'))
    }
    return false
  }

  async function logoutInApp(): Promise<void> {
    // A rejected logout counts as an unfinished one, so the account page opens only after the host
    // has confirmed.
    if (await host.logoutFromHost().catch(() => false)) await host.openNativeAccount()
    else env.overlays.toast('退出尚未完成，请重新读取本机记录后重试')
  }

  return {
    wxLogin,
    /** Whether a teacher is signed in afterwards. An invitation that waited for one is used up. */
    async ensureAuth(): Promise<boolean> {
      const signIn = env.INTEGRATED_TRAINING ? signInThroughHost : signInByCode
      if (!isSignedIn() && !(await signIn())) return false
      const invite = appStorage.text('pendingInvite')
      if (invite) {
        // Removed before joining, so a failed join is not tried again at the next call. Its result
        // doesn't matter to the answer: the teacher is signed in either way.
        appStorage.remove('pendingInvite')
        await joinByShare(invite)
      }
      return true
    },
    async logout(): Promise<void> {
      const token = signals.token.peek()
      if (desktop.desktopTrainingHost()) return host.openNativeAccount()
      if (host.hasHostAccountBridge()) return void logoutInApp()
      if (env.INTEGRATED_TRAINING && !(await host.prepareTrainingExit())) return
      // Someone else may have signed in while the exit was being prepared; that session must not
      // be ended here.
      if (signals.token.peek() !== token) return
      tokenStorage.removeStorageSync('authToken')
      appStorage.remove(...TEACHER_KEYS)
      become(NOBODY)
      env.router.relaunch('/pages/home/index')
    },
    updateUserProfile(fields: Partial<TrainingUser>): void {
      const user = signals.user.peek()
      if (!user) return
      // Storage and signal get the same merged user. Nothing is sent to the cloud here.
      appStorage.set('authUser', { ...user, ...fields })
      signals.user.value = { ...user, ...fields }
    },
  }
}
