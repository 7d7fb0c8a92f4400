import type { Env } from '../../../../../kit/env/env.ts'
import { listOf, parseJson, textOf } from '../../../../../kit/plain-data.ts'
import { PE_M_FINAL_CONFIG } from '../../../../final/published/config.ts'
import { SCOPE_PREFIX } from '../../../../final/set-up/binding-scope.ts'
import type { MHub, StablePair } from '../../../hub/mhub-api.ts'
import type { OwnerIds } from '../../../hub/records.ts'
import { sameIdentity, sameOwner } from '../../../hub/transfer/target.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { DRAFT_KIND, draftIdOf } from './draft.ts'

/** Whose requests the page keeps, and for which computer under which pairing. */
export interface FinalConfigBinding {
  scope: string
  owner: OwnerIds
  pair: StablePair
}

/** Why the class cannot be set up here. Its drafts stay as they are. */
export interface Obstacle {
  reason: string
  /** The teacher may leave them behind and begin anew. */
  mayReset: boolean
}

export interface BindingDeps {
  env: Pick<Env, 'local'>
  hub: Pick<MHub, 'stablePairBinding' | 'storagePairBinding' | 'hasStorageAlias' | 'verifiedOwner'>
  drafts: Pick<FormDrafts, 'key'>
  classId: string
}

const RESET_KEY = 'pe-m-final-scope-reset.v1'
const MOST_RESETS = 200
const PAIRED_AGAIN =
  '这台手机重新连接过电脑，之前在手机上设好的期末旧项目草稿不能自动对应到这台电脑。旧草稿会原样保留，可按这台电脑重新设置期末项目。'

/** Nothing without a computer that has proved who it is. No draft is moved or deleted by it. */
export async function readSyncBinding(deps: BindingDeps): Promise<FinalConfigBinding | Obstacle | undefined> {
  const { env, hub, drafts, classId } = deps
  const pair = await hub.stablePairBinding()
  if (!pair) return undefined
  const owner = hub.verifiedOwner()
  const stored = await hub.storagePairBinding()
  const again = await hub.stablePairBinding()
  if (JSON.stringify(again) !== JSON.stringify(pair) || !sameOwner(owner, hub.verifiedOwner())) {
    throw new Error('核对期间账号或原电脑配对已变化')
  }

  const scope = PE_M_FINAL_CONFIG.bindingScope(owner, pair)
  if (!hub.hasStorageAlias()) return { scope, owner, pair }
  if (!stored) {
    const isClear = resets(env).includes(resetOf(scope, classId)) || !hasOtherDraft(deps, scope, owner)
    return isClear ? { scope, owner, pair } : { reason: PAIRED_AGAIN, mayReset: true }
  }

  if (!sameIdentity(stored.computerIdentity, pair.computerIdentity))
    throw new Error('原电脑身份与旧项目作用域不一致')
  const earlier = PE_M_FINAL_CONFIG.bindingScope(owner, stored)
  const textUnder = (under: string) => env.local.get(drafts.key(DRAFT_KIND, draftIdOf(classId), under))
  return textUnder(scope) === null || textUnder(scope) === textUnder(earlier)
    ? { scope: earlier, owner, pair }
    : { reason: '旧项目与当前项目草稿作用域冲突，请人工核对，原件均已保留。', mayReset: false }
}

/** Notes that the teacher sets this class up anew for the computer that is paired now. */
export async function acceptScopeReset({ env, hub, classId }: BindingDeps): Promise<void> {
  const pair = await hub.stablePairBinding()
  if (!pair) throw new Error('电脑配对尚未核对')
  const entry = resetOf(PE_M_FINAL_CONFIG.bindingScope(hub.verifiedOwner(), pair), classId)
  env.local.set(RESET_KEY, JSON.stringify([...new Set([...resets(env), entry])].slice(-MOST_RESETS)))
}

const resetOf = (scope: string, classId: string) => `${scope}|${draftIdOf(classId)}`

function resets({ local }: BindingDeps['env']): string[] {
  return listOf(parseJson(local.get(RESET_KEY))).map(textOf)
}

/** A draft of the class under another scope that may be this teacher's: in doubt it is. */
function hasOtherDraft({ env, drafts, classId }: BindingDeps, scope: string, owner: OwnerIds): boolean {
  const [before = ''] = drafts.key(DRAFT_KIND, 'id', '\n').split('\n')
  const after = `:${draftIdOf(classId)}`
  try {
    return env.local
      .keys()
      .filter((key) => key.startsWith(before) && key.endsWith(after))
      .map((key) => key.slice(before.length, -after.length))
      .some((other) => other !== scope && !isForeign(other, owner))
  } catch {
    return true
  }
}

function isForeign(scope: string, { accountId, workspaceId }: OwnerIds): boolean {
  const names = listOf(parseJson(scope.slice(SCOPE_PREFIX.length)))
  const isWhole = names.length === 5 && scope === SCOPE_PREFIX + JSON.stringify(names)
  return isWhole && (names[0] !== accountId || names[1] !== workspaceId)
}
