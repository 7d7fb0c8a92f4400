/*
 * Reads the configuration in a fixed order: the computer shows whose it is, the reply is fetched
 * and its owner checked, and only then is it kept and announced. Scope, destination and computer
 * are noted at the start and compared again after the waits, so an answer that arrives after a
 * switch is dropped. Failures go to the caller, which decides whether a copy will do.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { asText } from '../../../../kit/plain-data.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { bindingError } from '../link/binding/requests.ts'
import { sameBinding } from '../link/pair-record.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { HubConfig } from '../records.ts'
import { readHubConfig } from './hub-config.ts'
import type { LiveConfig } from './services.ts'

type Deps = Pick<
  HubServices,
  'surroundings' | 'epochs' | 'scope' | 'pairs' | 'transport' | 'trust' | 'connection' | 'config'
>

/** Reads the configuration from the computer itself, and keeps what it read. */
export function createLiveConfig(env: Pick<Env, 'clock' | 'page'>, hub: Deps): LiveConfig {
  return {
    async readConfig(operation) {
      await hub.epochs.confirm(operation)
      const { scope } = operation
      const destination = hub.connection.destination()
      const generation = hub.epochs.accountGeneration
      const inApp = hub.surroundings.insideApp()
      const computer = inApp ? hub.pairs.computer() : null
      // The pairing is read afresh at each call, while `computer` stays the one noted at the
      // start. Outside the app only scope and destination are compared.
      const requireSame = async () => {
        await hub.epochs.confirm(operation)
        const paired = inApp ? hub.pairs.computer() : null
        const same =
          hub.scope.stored() === scope &&
          hub.connection.destination() === destination &&
          (!inApp || sameBinding(hub.pairs.bindingOf(paired, scope), hub.pairs.bindingOf(computer, scope)))
        if (!same) throw new HubError('教师账号、学校或电脑连接已切换，请刷新页面')
      }

      // Without a token nobody is asked, so `owner` stays undefined and both the identity check
      // and the ticket header fall away.
      const owner = hub.pairs.token() ? await hub.trust.trustedOwner(computer, scope, !inApp) : undefined
      await hub.epochs.confirm(operation)
      if (computer && owner) {
        if (!sameComputer(computer.computerIdentity, owner.computerIdentity)) {
          throw bindingError('当前网络电脑与受保护的原电脑身份不一致，请重新扫码核对')
        }
        await hub.trust.verifyPairIdentity(computer, owner, scope)
      }
      // The identity check has waited too; after a switch in that time the request must not go
      // out.
      await requireSame()
      const headers = hub.transport.authHeaders(owner?.ticket ? { 'X-PE-Owner-Ticket': owner.ticket } : {})
      const path = `/__pe/hub/config?ts=${env.clock.now()}`
      const reply = (await hub.transport.fetchJSON(path, { headers }, true)) as Partial<HubConfig> | null
      await requireSame()
      const config = readHubConfig(reply)
      // A null reply, or one whose `ok` is not true, ends here, with the computer's own `error`
      // text if it sent one.
      if (!config) throw new HubError(asText(reply?.['error']) || '电脑端尚未保存名单')
      hub.pairs.verifyOwner(config, scope)
      if (computer) hub.config.persistOffline(config, scope, computer)
      hub.config.keepForSession(config, scope, computer)
      hub.config.localOnly = false
      if (computer) hub.transport.setNetworkPair(operation)
      hub.connection.set('connected')
      env.page.emit('pe-m-config', { config, scope, destination, generation })
      return config
    },
  }
}
