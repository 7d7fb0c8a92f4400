/*
 * Proves a computer and saves it as the paired one. There are three ways in: connect takes an
 * address, resume starts from the saved pairing and ends in connect, and moveTo gives a known
 * computer a new address. Connect admits the computer over the network, then under the write lock
 * prepares the binding, writes the pairing and reads the app's record back before installing it.
 * The account or the pairing can change during each await, so checks stand between the steps and
 * throw as soon as the starting point no longer holds.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { readHubConfig } from '../config/hub-config.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { bindingError } from '../link/binding/requests.ts'
import { pairingAddress, parseComputerAddress } from '../link/pair-address.ts'
import { PAIR_KEY } from '../link/pair-record.ts'
import { identityKey } from '../link/proof/computer-identity.ts'
import type { Check } from '../link/services.ts'
import type { HubConfig, PairCandidate, PairedComputer } from '../records.ts'
import { verifyLiveComputer } from './admission.ts'
import { type PreparedBinding, prepareBinding } from './prepare-binding.ts'
import type { Pairing } from './services.ts'
import { isPairKey } from './stored-work.ts'

const CONNECTION_PATH = /\/m\/connection\.html$/

/**
 * Wider than the code below needs for itself, because hub is handed on whole to prepareBinding and
 * verifyLiveComputer.
 */
type Deps = Pick<
  HubServices,
  | 'epochs'
  | 'scope'
  | 'account'
  | 'bridge'
  | 'pairs'
  | 'digests'
  | 'transport'
  | 'trust'
  | 'hello'
  | 'discovery'
  | 'witnesses'
  | 'connection'
  | 'config'
  | 'locks'
  | 'room'
  | 'outbox'
  | 'receipts'
  | 'pill'
>

/** Admits a computer: the only way in which the phone comes to trust one. */
export function createPairing(env: Pick<Env, 'local' | 'page' | 'clock'>, hub: Deps): Pairing {
  /** The record counts once it reads back; it is compared as text everywhere. */
  const writePairing = (computer: PairCandidate, triple: PreparedBinding['triple'], failure: string) => {
    // Only these fields are saved; whatever else the candidate carries is left out.
    const { origin, token, computerIdentity } = computer
    const text = JSON.stringify({ origin, token, computerIdentity, storageBinding: triple })
    const key = hub.scope.ownedKey(PAIR_KEY)
    // A full phone empties only through its computer, whose new address may be longer.
    hub.room.writeWithReserve(() => env.local.set(key, text))
    if (env.local.get(key) !== text) throw new HubError(failure)
    return text
  }

  /** The app must hand the committed record back before the pairing counts. */
  const installBinding = async (
    prepared: PreparedBinding,
    computer: PairCandidate,
    scope: string,
    check: Check,
    failure: string,
  ) => {
    const { record, selected, revision } = prepared
    const tokenDigest = selected.selectedTokenDigest ?? ''
    // Asks by token digest, as a later start would, and not by identity. The id and revision of
    // the record and the revision of the selection must all be those that were just committed.
    const { binding, selectionRevision } = await hub.witnesses.read({ tokenDigest }, scope, check, revision)
    const same =
      binding?.witnessId === record.witnessId &&
      binding.revision === record.revision &&
      selectionRevision === selected.selectionRevision
    if (!same) throw bindingError(failure)
    await check()
    // Earlier work may have changed while the app was answering, so it is compared once more
    // before the record takes effect.
    prepared.requireUnchanged()
    hub.witnesses.install(binding, scope, computer)
  }

  const admit = async (candidate: PairCandidate, scope: string, check: Check): Promise<HubConfig> => {
    if (hub.bridge.available()) await hub.account.verifyIdentity(true)
    await check()
    // The order matters: first the owner is established, then the identity is verified against
    // that owner, and only then does the owner's ticket go out with the request for the config.
    const owner = await hub.trust.trustedOwner(candidate, scope)
    await check()
    await hub.trust.verifyPairIdentity(candidate, owner, scope)
    await check()
    const headers = { 'X-PE-Owner-Ticket': owner.ticket }
    const reply = await hub.transport.computerRequest(candidate, '/__pe/hub/config', { headers })
    await check()
    const config = readHubConfig(reply)
    // An empty class list is accepted; a missing one is not.
    if (!config || !Array.isArray(config.students)) {
      throw new HubError('电脑未返回有效名单，请检查连接地址')
    }
    hub.pairs.verifyOwner(config, scope)
    return config
  }

  const connect = async (address: string): Promise<HubConfig> => {
    if (hub.scope.restrictedRole()) throw new HubError('请先切换到教师身份')
    const scope = hub.scope.required()
    const candidate: PairCandidate = parseComputerAddress(address)
    const previous = hub.pairs.computer()
    const previousText = hub.pairs.rawText()
    const { epochs } = hub
    // The latest attempt wins. If the generation was 4, this one owns 5; a second connect makes it
    // 6, the first fails at its next check, and its finally block leaves the connecting flag to
    // the second.
    epochs.pairGeneration += 1
    const mine = epochs.pairGeneration
    const { accountGeneration } = epochs
    epochs.connecting = true

    // The text is null when no pairing is stored. Comparing it also notices a pairing written by
    // another tab, which the counters of this page need not show.
    const stillOurs = (text: string | null) =>
      hub.scope.stored() === scope &&
      epochs.accountGeneration === accountGeneration &&
      epochs.pairGeneration === mine &&
      hub.pairs.rawText() === text
    /** A permission question or a photo picker hides the page for a moment: the check waits for the teacher. */
    const checkThat = (text: string | null, message: string) => async () => {
      await hub.account.settled()
      let holds = false
      try {
        holds = stillOurs(text)
      } catch {
        // The account is gone, and the pairing with it.
      }
      if (!holds) throw new HubError(message)
    }

    try {
      // Holds only until the new pairing is written, since it expects the text from before the
      // attempt.
      const check = checkThat(previousText, '电脑连接或账号已切换，配对在连接期间变化，请重新扫码核对')
      const config = await admit(candidate, scope, check)
      const savedText = await hub.locks.write(async (guard) => {
        await check()
        const prepared = await prepareBinding(env, hub, previous, candidate, scope, check)
        config['storageRecovery'] = prepared.recovery
        await check()
        // Called right before the write with no await between, so nothing else on this page can
        // run in the gap.
        guard()
        const text = writePairing(candidate, prepared.triple, '电脑配对未能保存，请重试；原件仍保留')
        // The stored text is now the new one and the first check would fail, so the read-back gets
        // a check that expects this text.
        const saved = checkThat(text, '配对在选源读回期间变化，原件仍保留')
        await installBinding(prepared, candidate, scope, saved, '电脑选源保存后未能读回，原件仍保留')
        return text
      }, true)
      // Looks once more after the lock is released. A failure up to here skips the lines below, so
      // no config is kept and the connection is not shown as made.
      await checkThat(savedText, '配对在保存后已变化，请重新核对')()
      hub.config.persistOffline(config, scope, candidate)
      hub.config.keepForSession(config, scope, candidate)
      hub.config.localOnly = false
      hub.transport.setNetworkPair(undefined)
      hub.connection.set('connected')
      const recovery = config['storageRecovery'] as PreparedBinding['recovery']
      if (recovery.state === 'isolated') hub.pill.show(recovery.message)
      return config
    } finally {
      if (epochs.pairGeneration === mine) epochs.connecting = false
    }
  }

  const resume = async (): Promise<HubConfig> => {
    if (!CONNECTION_PATH.test(env.page.address().pathname)) throw bindingError('请在电脑连接页核对旧配对')
    // Taken before the account is verified, as that may itself change these values. The owned key
    // is not certain yet, so the texts under all pair keys are kept. The spread copies the
    // counters, which would otherwise move along with the live object.
    const before = {
      ...hub.epochs,
      scope: hub.scope.stored(),
      texts: new Map(
        env.local
          .keys()
          .filter(isPairKey)
          .map((key) => [key, env.local.get(key)]),
      ),
    }
    await hub.account.verifyIdentity(true)
    const scope = hub.scope.required()
    const key = hub.scope.ownedKey(PAIR_KEY)
    const { accountGeneration, pairGeneration, storageGeneration, connecting } = hub.epochs
    // One change is expected: with no scope stored before, verifying the account raises
    // storageGeneration by exactly one, say from 3 to 4. With a scope stored it must stay at 3. A
    // missing text is compared as null, which is what an empty key reads as.
    const changed =
      accountGeneration !== before.accountGeneration ||
      pairGeneration !== before.pairGeneration ||
      connecting ||
      before.connecting ||
      (before.scope !== '' && before.scope !== scope) ||
      storageGeneration !== before.storageGeneration + (before.scope === '' ? 1 : 0) ||
      env.local.get(key) !== (before.texts.get(key) ?? null)
    if (changed) throw bindingError('账号或配对在核对期间变化，请重试；原件仍保留')

    const saved = hub.pairs.computer()
    if (!saved) throw bindingError('没有可核对的电脑地址，请重新扫码配对；原件仍保留')
    const operation = hub.epochs.snapshot()
    const check = () => hub.epochs.confirm(operation)
    const tokenDigest = await hub.digests.text(saved.token)
    await check()
    const { binding } = await hub.witnesses.read({ tokenDigest }, scope, check, {})
    if (binding) hub.witnesses.install(binding, scope, saved)
    else await proveSaved(saved, check)
    // The record or the proof only opens the way; the saved address still goes through the full
    // admission.
    return connect(pairingAddress(saved))
  }

  /** Without a protected record the computer at the saved address proves the pairing before it gets the token. */
  const proveSaved = async ({ origin, token, computerIdentity }: PairedComputer, check: Check) => {
    if (!computerIdentity || !identityKey(computerIdentity)) {
      throw bindingError('旧电脑缺少完整设备身份，请重新扫码核对；原件仍保留')
    }
    const proven = await hub.hello.probe(origin, computerIdentity, hub.discovery.probeTimeoutMs, token)
    await check()
    if (proven) return
    // The check above has already thrown if the teacher or the pairing changed, so reaching this
    // line means that the computer did not prove itself.
    hub.connection.set('offline')
    throw bindingError('电脑连接未通过核对，请确认电脑已更新后重试；手机记录仍保留')
  }

  const moveTo: Pairing['moveTo'] = async (saved, origin, operation) => {
    const { scope } = operation
    // The old binding is taken off because both branches below pass their own triple to
    // writePairing.
    const moved: PairCandidate = { ...withoutBinding(saved), origin }
    // Compares the fields and not the stored text. The identities are compared as JSON because
    // they may be separate objects with equal content.
    const check = async () => {
      await hub.account.settled()
      const now = hub.pairs.computer()
      const same =
        hub.epochs.holds(operation) &&
        now?.origin === saved.origin &&
        now.token === saved.token &&
        JSON.stringify(now.computerIdentity) === JSON.stringify(saved.computerIdentity)
      if (!same) throw new HubError('配对在寻找期间发生变化')
    }
    const unsaved = '电脑新地址未能保存，原件仍保留'
    await check()
    const { storageBinding } = saved
    // With a binding only the address changes. The triple names the same protected record, so
    // nothing has to be prepared or read back.
    if (storageBinding) {
      const { version, witnessId, revision } = storageBinding
      await hub.locks.write(async (guard) => {
        await check()
        guard()
        writePairing(moved, { version, witnessId, revision }, unsaved)
      }, true)
      return
    }
    await verifyLiveComputer(hub, moved, scope, check)
    await hub.locks.write(async (guard) => {
      // The last argument says that the computer was just proven live, which spares a question to
      // the old address that it has left.
      const prepared = await prepareBinding(env, hub, saved, moved, scope, check, true)
      await check()
      guard()
      const text = writePairing(moved, prepared.triple, unsaved)
      // The check above expects the old address and would fail after the write, so this one
      // compares the stored text with the new one.
      const still = async () => {
        await hub.account.settled()
        const holds =
          hub.scope.stored() === scope &&
          hub.epochs.accountGeneration === operation.accountGeneration &&
          hub.pairs.rawText() === text
        if (!holds) throw new HubError('配对在寻找期间变化')
      }
      await installBinding(prepared, moved, scope, still, '找到电脑后资料选源未能读回，原件仍保留')
    }, true)
  }

  return { connect, resume, moveTo }
}

function withoutBinding({ storageBinding: _, ...computer }: PairedComputer): PairCandidate {
  return computer
}
