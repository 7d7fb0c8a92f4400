import { fromUrl64 } from '../../kit/bytes/encodings.ts'
import { fieldsOf, parseJson } from '../../kit/plain-data.ts'
import type { Identity } from '../identity/identity.ts'
import { isParentUrl } from './paths.ts'

/** The school that a call to this path is made for. A teacher never borrows one that a parent left behind. */
export function resolveSchoolId({ appStorage, tokenStorage }: Identity, path: string): string | undefined {
  const parentSchool = appStorage.text('parentSchoolId')
  const token = isParentUrl(path) ? undefined : tokenStorage.getStorageSync('authToken')
  if (!token) return parentSchool
  const { role } = fieldsOf(decodeJwtPayload(token))
  if (role === 'parent') return parentSchool
  const school = appStorage.text('currentSchoolId')
  if (school) return school
  if (role === 'coach') console.warn('[client] 教练 token 缺失 currentSchoolId,可能登录流程未完成')
  else if (parentSchool)
    console.warn('[client] 教练 token 存在但 currentSchoolId 缺失,已拒绝使用残留 parentSchoolId')
  return undefined
}

/** Unverified: it only picks a header, and the cloud checks both. */
function decodeJwtPayload(token: string): unknown {
  const parts = token.split('.')
  const bytes = parts.length === 3 ? fromUrl64(parts[1]?.replace(/=+$/, '')) : undefined
  return bytes && parseJson(new TextDecoder().decode(bytes))
}
