import { Refusal } from '../../common/refusal.ts'
import type { Admitted, Guard } from '../ground/route.ts'
import { isSameSecret } from '../ground/secrets.ts'

/** Whoever knows the key that the cloud was started with. There is none of its own. */
export const operator: Guard<Admitted> = (request, { settings: { adminKey } }) => {
  if (!adminKey) throw new Refusal(503, 'not_configured', '尚未设置 PE_ADMIN_KEY')
  if (!isSameSecret(request.header('x-admin-key'), adminKey)) {
    throw new Refusal(401, 'unauthorized', '管理员密钥不正确', { error: 'unauthorized' })
  }
  return {}
}
