import type { Env } from '../../../../../kit/env/env.ts'
import { EVENTS } from '../../../../team/events.ts'
import type { TeamCloud } from '../../../../team-cloud/create-team-cloud.ts'
import { isAppOrigin } from '../../../shell/app/origin.ts'
import type { Channel, Destination, Outcome } from '../channel.ts'
import { trainingRoute } from '../opening/address.ts'
import { readTeams } from '../opening/teams.ts'
import type { Tab } from '../work/state.ts'
import { createCloudAttendance } from './attendance.ts'
import { attFingerprint } from './attendance-items.ts'
import { type CloudDeps, isExpiry, linkTo } from './link.ts'
import { submitCloudRecord } from './results.ts'

const EXPIRED_FLAG = 'pe-team-cloud-expired'

const OFFLINE_ROSTER: Destination = {
  tone: 'warn',
  lead: '云端暂时连不上',
  text: '：当前使用缓存名单；提交需要联网，未提交的内容保存在本机草稿，不会丢。',
}

/** Whether there is a cloud session, or the app gives one. Without it the page works for the computer. */
export async function reachesCloud(cloud: TeamCloud): Promise<boolean> {
  if (cloud.hasCloudSession()) return true
  if (!cloud.nativeAccountBridge()) return false
  return cloud.acquireNativeSession().then(Boolean, () => false)
}

/** Teams from the cloud, or from this tab's copy of them. Fails when there is neither. */
export async function openCloudChannel(deps: CloudDeps): Promise<Channel> {
  const { env, cloud } = deps
  const link = linkTo(deps)
  const { config, catalog, offlineRoster } = await link.answer(load(cloud))
  const attendance = createCloudAttendance(link)

  /** The page that comes back asks for a new session, and finds the draft. */
  const reloadOnExpiry = (error: unknown): Promise<Outcome> => {
    if (!isExpiry(error)) return Promise.reject(error)
    raiseExpiredFlag(env)
    env.page.reload()
    return Promise.resolve({ tone: 'warn', text: '云端登录已过期，正在重新连接…' })
  }

  return {
    teams: readTeams(config.teams),
    events: Object.keys(EVENTS).filter((key) =>
      cloud.cloudEventUsable(key, catalog, EVENTS[key]?.dir === 'higher'),
    ),
    draftTag: `:cloud:${encodeURIComponent(link.scope || 'unbound')}`,
    byHalfDay: true,
    state: offlineRoster ? { text: '离线名单' } : { text: '云端已连', tone: 'ok' },
    words: {
      route: '发送到当前学校的云端队伍',
      allPresent: '云端已有记录不会改动',
      noTeams: {
        title: '当前学校暂无训练队',
        message: '请在电脑训练队建队并加队员，核对同一账号和学校后再打开。',
      },
    },
    notice: takeExpiredNotice(env),
    destination: (tab) => (offlineRoster ? OFFLINE_ROSTER : synced(tab, env.page.address())),
    isCurrent: link.isCurrent,
    settle(work, team) {
      const today = cloud.todayStr()
      // Marks that are carried over midnight keep their day.
      const attDay = work.marks.size > 0 ? work.attDay || today : ''
      const next = { ...work, attDay, attSession: work.attSession || cloud.currentAttendanceSession() }
      return next.attRetry?.fp === attFingerprint(team, next, today) ? next : { ...next, attRetry: null }
    },
    refusal: () => '',
    sendAttendance: (sheet, sid) => attendance.submitCloudAttend(sheet, sid).catch(reloadOnExpiry),
    sendResults: (sheet, sid) => submitCloudRecord(link, sheet, sid).catch(reloadOnExpiry),
    unconfirmed: attendance.unconfirmed,
  }
}

async function load(cloud: TeamCloud) {
  const catalog = cloud.loadCatalog().catch(() => cloud.cachedCatalog())
  try {
    return { config: await cloud.loadTeamConfig(), catalog: await catalog, offlineRoster: false }
  } catch (error) {
    const config = cloud.cachedTeamConfig()
    if (!config) throw error
    return { config, catalog: (await catalog) ?? cloud.cachedCatalog(), offlineRoster: true }
  }
}

function synced(tab: Tab, address: URL): Destination {
  const lead = '数据已同步到青禾练伴'
  const text = '：提交后，同一学校账号的 APP「训练」和小程序都能看到。'
  if (!isAppOrigin(address))
    return { tone: 'ok', lead, text: `${text} 请在澜跃 APP「训练」标签或青禾练伴小程序查看。` }
  const href = trainingRoute(tab === 'record' ? 'scores' : 'attendance')
  return { tone: 'ok', lead, text, link: { href, label: '去青禾练伴查看' } }
}

function raiseExpiredFlag({ session }: Pick<Env, 'session'>): void {
  try {
    session.set(EXPIRED_FLAG, '1')
  } catch {
    // The page comes back all the same, only without the word on why.
  }
}

/** Said once, by the page that comes back after the session had expired. */
function takeExpiredNotice({ session }: Pick<Env, 'session'>): string {
  if (session.get(EXPIRED_FLAG) === null) return ''
  session.remove(EXPIRED_FLAG)
  return '云端登录已过期，页面已重新连接；未提交的考勤和成绩草稿仍在本机，核对后再点提交。'
}
