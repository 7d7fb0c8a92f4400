/*
 * Works in two steps over one path. The first asks for the owner, a ticket and the computer's
 * identity; the second asks again with a nonce and checks that the reply is signed with that
 * identity's key. Both hold the caller's scope against the stored one before and after waiting, so
 * an account switched meanwhile ends in an error instead of a result for the wrong teacher.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { errorFlags, HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { ComputerIdentity, PairCandidate, TrustedOwner } from '../../records.ts'
import type { ComputerTrust } from '../services.ts'
import { sameComputer } from './computer-identity.ts'
import type { DeviceProofs } from './device-proofs.ts'
import { proofMessage } from './device-proofs.ts'

const TRUSTED_OWNER = '/__pe/hub/trusted-owner'
/**
 * One shared object serves all legacy answers, so callers must not change it.
 */
const LEGACY: TrustedOwner = { ticket: '', capabilities: {}, legacy: true }

type Deps = Pick<HubServices, 'scope' | 'pairs' | 'transport'>

interface OwnerReply {
  ok?: unknown
  owner?: NonNullable<TrustedOwner['owner']>
  ticket?: unknown
  capabilities?: unknown
  computerIdentity?: ComputerIdentity
  computerProof?: { nonce?: unknown; deviceId?: unknown; algorithm?: unknown; signature?: unknown }
}

/** Asks a computer whose it is, and makes it prove that it holds its device key. */
export function createComputerTrust(env: Pick<Env, 'clock'>, hub: Deps, proofs: DeviceProofs): ComputerTrust {
  const requireScope = (scope: string, message: string) => {
    if (hub.scope.stored() !== scope) throw new HubError(message)
  }

  // Without a computer the request goes out with the page's own auth headers, and ts gives it a
  // new address as the clock moves on.
  const askOwner = async (computer: PairCandidate | null) => {
    if (computer) return await hub.transport.computerRequest(computer, TRUSTED_OWNER)
    const headers = hub.transport.authHeaders()
    return await hub.transport.fetchJSON(`${TRUSTED_OWNER}?ts=${env.clock.now()}`, { headers }, true)
  }

  return {
    async trustedOwner(computer, scope, allowLegacyBrowser = false) {
      const switched = '教师账号或学校已切换，请重新连接'
      requireScope(scope, switched)
      let reply: OwnerReply
      try {
        reply = ((await askOwner(computer)) ?? {}) as OwnerReply
      } catch (error) {
        const { computerAccountRequired, auth, status } = errorFlags(error)
        const unknownThere = status === 404 || status === 405 || status === 501
        // The order decides. A required account is reported even where legacy is allowed. After
        // that, a 404 gives LEGACY if allowed and the upgrade error if not, while a 500 is passed
        // on in both cases.
        if (computerAccountRequired) throw error
        if (allowLegacyBrowser && (auth || unknownThere)) return LEGACY
        if (auth || !unknownThere) throw error
        throw upgrade('电脑端无法完成受信归属预检，请升级新版澜跃电脑客户端并重新配对')
      }
      // Checked before the owners are compared, so that a switch during the request is reported as
      // a switch and not as a foreign computer.
      requireScope(scope, switched)
      if (reply.ok !== true) throw upgrade('电脑端缺少账号归属校验，请使用新版电脑客户端配对')
      hub.pairs.verifyOwner(reply, scope)
      if (typeof reply.ticket !== 'string' || !/^[0-9a-f]{64}$/i.test(reply.ticket)) {
        throw upgrade('电脑端未签发名单访问票据，请升级新版澜跃电脑客户端并重新配对')
      }
      return {
        ticket: reply.ticket,
        capabilities: (reply.capabilities ?? {}) as TrustedOwner['capabilities'],
        ...(reply.owner && { owner: reply.owner }),
        ...(reply.computerIdentity && { computerIdentity: reply.computerIdentity }),
      }
    },

    async verifyPairIdentity(computer, preflight, scope) {
      const identity = preflight.computerIdentity
      // Without an identity there is nothing to prove: the method returns normally and leaves the
      // computer as it was.
      if (!identity) return
      const { version, algorithm, deviceId } = identity
      const known = version === 1 && algorithm === 'ECDSA-P256-SHA256-DER' && /^[0-9a-f-]{36}$/.test(deviceId)
      if (!proofs.canVerify() || !known) {
        throw new HubError('当前APP无法核验原电脑身份，请升级后配对；原件仍保留')
      }
      const changed = '电脑设备身份在核对中变化，请重新配对；原件仍保留'
      requireScope(scope, changed)
      const nonce = proofs.nonce()
      const reply = ((await hub.transport.computerRequest(computer, `${TRUSTED_OWNER}?nonce=${nonce}`)) ??
        {}) as OwnerReply
      hub.pairs.verifyOwner(reply, scope)
      requireScope(scope, changed)
      const proof = reply.computerProof
      // sameComputer also tests the form of the public key, which the check above leaves out, and
      // refuses additional members. The nonce ties the reply to this very question.
      const answersUs =
        sameComputer(identity, reply.computerIdentity) &&
        proof?.nonce === nonce &&
        proof.deviceId === deviceId &&
        proof.algorithm === algorithm
      if (!answersUs) throw new HubError(changed)
      const message = proofMessage('lanyue/device-possession/v1', deviceId, nonce)
      // Failure comes as an exception; there is no result to look at.
      await proofs.verifySignature(identity, proof.signature, message)
      requireScope(scope, '电脑设备证明无效，请回原电脑核对；原件仍保留')
      // Written to the caller's own object, and last, so that an identity is noted only after the
      // proof and the final scope check.
      computer.computerIdentity = identity
    },
  }
}

function upgrade(message: string): HubError {
  return new HubError(message, { ownerMismatch: true, upgradeRequired: true })
}
