import { type HostAccountSnapshot, signedInAccount } from '../../../../kit/account/snapshot.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { PARENT_HOME, RETURN_KEY } from '../../shell/app/account-routing.ts'
import { type FirstStart, forgetFirstStart, waitingFirstStart } from '../../shell/app/first-start.ts'

/** Where somebody was going who had to sign in first. */
export interface Onward {
  /** The home page has sent them: there is no way back to it without an account. */
  readonly gated: boolean
  /** Leaves for that place once the snapshot shows an account that belongs there. */
  follow(snapshot: HostAccountSnapshot): void
  /** What a new teacher is told of the choice that waits for the sign-in; else empty. */
  firstStartHint(): string
}

interface TrainingReturn {
  route: string
  role: 'teacher' | 'parent'
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it refuses
const ROUTE = /^(\/(?:pages|packages)(?:\/[A-Za-z]\w*){1,2}\/index)(?:\?[^#\\\x00-\x1f]*)?$/
const SIGN_IN_ROUTES = /^\/packages\/(passwordLogin|appLink|agreement)\//
const PARENT_ROUTES = /^\/packages\/(parent(\/(leaves|child|approvals))?|notifications)\/index$/

const FIRST_STEPS: Readonly<Record<FirstStart, [label: string, next: string]>> = {
  computer: ['已有电脑名单', '连接教学电脑并读取电脑名单'],
  local: ['手机先上课', '建立本机班级和学生名单'],
  legacy: ['已有旧资料', '核对旧资料来源与归属'],
}

export const trainingAddress = (route: string) => `/training/index.html#${route}`

/** Nothing for a text that is not one of the training application's routes. */
export function readTrainingReturn(route: string): TrainingReturn | undefined {
  const path = route.length <= 512 ? ROUTE.exec(route)?.[1] : undefined
  if (!path || SIGN_IN_ROUTES.test(path)) return undefined
  if (PARENT_ROUTES.test(path)) return { route, role: 'parent' }
  return path.startsWith('/packages/parent/') ? undefined : { route, role: 'teacher' }
}

export function createOnward(env: Pick<Env, 'clock' | 'page' | 'session'>): Onward {
  const { clock, page, session } = env
  let training = readTrainingReturn(page.address().searchParams.get('returnTo') ?? '')

  return {
    gated: Boolean(session.get(RETURN_KEY)),
    follow(snapshot) {
      const role = signedInAccount(snapshot)?.role
      const route = snapshot.phase === 'signedIn' && role === training?.role ? training?.route : undefined
      const home = session.get(RETURN_KEY)
      if (!role || !(route || home)) return
      session.remove(RETURN_KEY)
      if (role === 'parent') forgetFirstStart(env)
      if (route) {
        training = undefined
        clock.after(0, () => page.open(trainingAddress(route), 'replace'))
      } else if (role === 'parent') page.open(PARENT_HOME, 'replace')
      else page.open(home?.startsWith('?') ? `index.html${home}` : 'index.html', 'replace')
    },
    firstStartHint() {
      const choice = waitingFirstStart(env)
      if (!choice || training || session.get(RETURN_KEY) !== '1') return ''
      const [label, next] = FIRST_STEPS[choice]
      const hint = `你选了“${label}”。首次需联网验证教师账号和学校；完成后继续${next}。`
      return page.online() ? hint : `${hint} 当前设备显示离线，请连接网络后再登录或注册；刚才的选择已保留。`
    },
  }
}
