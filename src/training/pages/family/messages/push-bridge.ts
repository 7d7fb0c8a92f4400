import { entryOf, fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import type { TrainingEnv } from '../../../training-env.ts'

export interface PushStatus {
  /** Push is set up in this app. */
  configured: boolean
  enabled: boolean
}

/** The phone app's push service. Each call fails in words for the parent. */
export interface PushService {
  status(): Promise<PushStatus & { registrationId: string }>
  /** Gives the device's registration id, which may be empty. */
  enable(): Promise<string>
  disable(): Promise<unknown>
}

type World = Pick<TrainingEnv, 'app' | 'frame'>
type NativePush = Partial<Record<keyof PushService, (wish?: object) => Promise<unknown>>>

export const NO_PUSH: PushStatus = { configured: false, enabled: false }
export const NO_PUSH_APP = '请使用已接入通知服务的澜跃 APP'

const FAILURES = {
  NOT_CONFIGURED: '通知平台尚未配置，可先查看应用内消息',
  AUTH_REQUIRED: '请重新登录后开启通知',
  ACCOUNT_CHANGED: '账号已变化，请重新操作',
  CONSENT_REQUIRED: '请先确认通知说明',
  PERMISSION_DENIED: '尚未允许通知，请在系统设置中开启',
  REGISTRATION_FAILED: '通知设备登记未完成，请重试',
  STORAGE_UNAVAILABLE: '通知设置未能保存，请检查手机存储后重试',
  PUSH_BUSY: '通知操作正在进行，请稍后重试',
  STOP_FAILED: '未能确认通知服务已停止，请联网后重试关闭',
  TIMEOUT: '通知操作超时，请重试',
  CLOSED: '页面已关闭，请重新进入',
}

/** Nothing outside an app that has one. */
export function pushServiceOf(env: World): PushService | undefined {
  const native = (env.frame.peAppPush ?? env.app()?.plugins['AppPush']) as NativePush | undefined
  if (!native) return undefined

  async function ask(operation: keyof PushService, wish?: object) {
    if (!native?.[operation]) throw new Error(NO_PUSH_APP)
    try {
      return fieldsOf(await native[operation](wish))
    } catch (error) {
      throw new Error(entryOf(FAILURES, textOf(fieldsOf(error)['code'])) ?? '通知操作未完成，请重试')
    }
  }

  return {
    async status() {
      const { configured, enabled, registrationId } = await ask('status')
      return {
        configured: configured === true,
        enabled: enabled === true,
        registrationId: textOf(registrationId),
      }
    },
    enable: async () => textOf((await ask('enable', { consent: true }))['registrationId']),
    disable: () => ask('disable'),
  }
}

/** Whether the cloud can push to this kind of phone. A cloud that names no platforms reaches Android alone. */
export function pushReaches(
  env: World,
  offer: { pushAvailable?: boolean; pushPlatforms?: string[] },
): boolean {
  const platform = env.app()?.platform() || (env.frame.peAppPush ? 'ios' : '')
  const reached = Array.isArray(offer.pushPlatforms) ? offer.pushPlatforms : ['android']
  return offer.pushAvailable === true && reached.includes(platform === 'harmony' ? 'hmos' : platform)
}
