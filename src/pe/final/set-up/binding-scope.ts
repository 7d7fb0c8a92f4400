/*
 * Builds one text key from the two ids of the owner and the device id, public key and token digest
 * of the pairing. A part that is blank or malformed throws, so no key is made from half an
 * identity.
 */
import { fieldsOf } from '../../../kit/plain-data.ts'
import { ownerOf, trimmedString } from './members.ts'

export const SCOPE_PREFIX = 'stable-final-config:'

/** Names one teacher and school on one computer under one pairing, whatever address that computer has. */
export function bindingScope(owner: unknown, pair: unknown): string {
  const { accountId, workspaceId } = ownerOf(owner)
  const { computerIdentity, tokenDigest } = fieldsOf(pair)
  const { version, algorithm, deviceId, publicKeySpki } = fieldsOf(computerIdentity)
  const [device, key, digest] = [
    trimmedString(deviceId),
    trimmedString(publicKeySpki),
    trimmedString(tokenDigest),
  ]
  const isWhole =
    accountId &&
    workspaceId &&
    version === 1 &&
    algorithm === 'ECDSA-P256-SHA256-DER' &&
    /^[0-9a-f-]{36}$/.test(device) &&
    /^[\w-]{1,200}$/.test(key) &&
    /^[0-9a-f]{64}$/.test(digest)
  if (!isWhole) throw new Error('电脑配对身份未能确认，请重新连接原电脑')
  // JSON keeps the parts apart even if an id contains a comma. Their order belongs to the key:
  // changing it would orphan keys made earlier.
  return SCOPE_PREFIX + JSON.stringify([accountId, workspaceId, device, key, digest])
}
