/*
 * Switches, lists, creates and joins schools. Creating and joining go through `enter`, which asks
 * the cloud, makes the school of the reply current by `selectSchool`, and only then runs the
 * welcome that refreshes lists and tells the teacher. Selecting a school resets what the store
 * held of the former one.
 */
import { batch } from '@preact/signals'
import { listOf } from '../../kit/plain-data.ts'
import { failureText } from '../../kit/text/failure-text.ts'
import type { SchoolReply } from '../api/endpoints/schools.ts'
import type { Reloads } from './backup.ts'
import type { StoreDeps } from './deps.ts'
import { RESET_VALUES } from './state.ts'

/** Links of an earlier sharing scheme had codes of this length and more. */
const OLD_CODE_LENGTH = 10

/** Inside a host the school is the host's: there these actions open its account page, and give false. */
export function schoolActions({ core, api: { schoolsApi }, host, desktop }: StoreDeps, reloads: Reloads) {
  const { env, signals } = core
  const { appStorage } = core.identity

  function leaveToHost(): false {
    void host.openNativeAccount()
    return false
  }

  async function selectSchool(schoolId: string): Promise<boolean> {
    const before = signals.currentSchoolId.peek()
    const sameAccount = core.watchAccount()
    // Choosing the present school again skips the questions to the host, but still clears the team
    // and resets the school's data below.
    if (schoolId !== before) {
      if (host.hasHostAccountBridge() || desktop.desktopTrainingHost()) return leaveToHost()
      if (env.INTEGRATED_TRAINING && !(await host.prepareTrainingExit())) return false
    }
    // The teacher or the school may have changed while the exit was being prepared; the older
    // choice then gives way.
    if (!sameAccount() || signals.currentSchoolId.peek() !== before) return false
    appStorage.remove('currentTeamId')
    appStorage.set('currentSchoolId', schoolId)
    // In one batch, so that no subscriber sees the new school with the data of the old one.
    batch(() => {
      core.invalidateAccountReads()
      core.setState({ ...RESET_VALUES, currentSchoolId: schoolId })
    })
    return true
  }

  // A failure is only logged and the known list stays, so a caller such as `settleIn` goes on
  // regardless.
  async function fetchMySchools(): Promise<void> {
    const current = core.watchAccount()
    try {
      const { success, data } = await schoolsApi.mine()
      if (!success || !current()) return
      appStorage.set('authSchools', listOf(data))
      signals.schools.value = listOf(data)
    } catch (error) {
      console.warn('获取学校列表失败:', failureText(error, ''))
    }
  }

  /** Makes the school of the cloud's reply the current one. */
  async function enter(
    toast: string,
    ask: () => Promise<SchoolReply>,
    welcome: (reply: SchoolReply) => unknown,
  ) {
    if (host.hasHostAccountBridge()) return leaveToHost()
    return core.act<boolean>({ failed: false, toast, current: core.watchAccount() }, async (wait) => {
      const reply = await wait(ask())
      if (!reply.success || !reply.data) throw new Error(reply.message || toast)
      // The cloud has accepted by now, but a switch that is declined here still gives false and
      // shows no welcome.
      if (!(await selectSchool(reply.data.school.id))) return false
      await welcome(reply)
      return true
    })
  }

  // The invitation is dropped first. Athletes and schedule are reloaded without waiting, so the
  // toast doesn't depend on them.
  async function settleIn(text: string, icon?: 'success'): Promise<void> {
    appStorage.remove('pendingInvite')
    await fetchMySchools()
    void reloads.fetchAthletes(false)
    void reloads.fetchSchedule()
    env.overlays.toast(text, icon)
  }

  async function joinByShare(code: string, schoolId?: string): Promise<boolean> {
    // A code of 10 characters or more gets the explanation and no request; one of 6, such as
    // `ABC123`, goes on to the cloud.
    if (code.length >= OLD_CODE_LENGTH && !host.hasHostAccountBridge()) {
      void env.overlays.confirm({
        title: '链接已更新',
        content:
          '旧分享链接已失效。请让教练在「学校管理」页重新分享，或向教练索要 6 位邀请码后在「加入学校」输入。',
        showCancel: false,
      })
      appStorage.remove('pendingInvite')
      return false
    }
    const welcome = ({ data, message }: SchoolReply) => {
      const name = data?.school.name ?? ''
      // A successful reply that carries a message is worded as already being a member, without the
      // success icon.
      return message ? settleIn(`已在「${name}」`) : settleIn(`已加入「${name}」`, 'success')
    }
    return enter('加入失败', () => schoolsApi.joinByShare(code, schoolId), welcome)
  }

  return {
    selectSchool,
    fetchMySchools,
    joinByShare,
    createSchool: (name: string) =>
      enter(
        '创建失败',
        () => schoolsApi.create(name),
        () => fetchMySchools().then(() => env.overlays.toast('学校创建成功', 'success')),
      ),
    joinSchool: (code: string) =>
      enter(
        '加入失败',
        () => schoolsApi.join(code),
        () => settleIn('加入成功', 'success'),
      ),
  }
}
