import type { Current } from '../../../identity/people.ts'
import { NO_PUSH_APP, type PushService } from './push-bridge.ts'

export interface Switching {
  service: PushService | undefined
  sameParent: Current
  /** Fails unless the cloud has taken it. */
  tellCloud(step: 'device' | 'disable', registrationId: string): Promise<unknown>
}

const CHANGED = '账号已变化，请重新操作'

/** A device that the cloud does not know is not left switched on. */
export async function switchPushOn({ service, sameParent, tellCloud }: Switching): Promise<void> {
  if (!service) throw new Error(NO_PUSH_APP)
  const registrationId = await service.enable()
  try {
    if (!sameParent()) throw new Error(CHANGED)
    if (!registrationId) throw new Error('未取得通知设备编号，请重试')
    await tellCloud('device', registrationId)
    if (!sameParent()) throw new Error(CHANGED)
  } catch (error) {
    // For another parent the switch is no longer this one's to undo.
    if (!sameParent()) throw error
    await service.disable().catch(() => {
      throw new Error('操作未完成，且未能确认通知服务已停止，请联网后重试关闭')
    })
    throw error
  }
}

export async function switchPushOff({ service, sameParent, tellCloud }: Switching): Promise<void> {
  if (!service) return
  const { registrationId } = await service.status()
  if (!sameParent()) throw new Error(CHANGED)
  await service.disable()
  if (!sameParent())
    throw new Error('账号已变化，本机已停用通知；旧绑定将随原会话撤销，请原账号联网后重试解绑')
  if (registrationId) await tellCloud('disable', registrationId)
}
