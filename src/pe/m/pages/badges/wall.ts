/*
 * Holds the state of the badge wall and talks to the cloud for it. Starting checks the account and
 * the session first, and reads the badges when both hold; otherwise the body turns to the guide.
 * Answers from the cloud are plain data that is turned into a sorted shelf here, and failures are
 * reduced to a few reasons that pick the words shown. Wearing a badge updates the shelf in place
 * of a second read.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { AccountCheck } from './account-check.ts'
import { PE_BADGE_MAP } from './badge-map.ts'
import type { CommerceSession } from './commerce-session.ts'

export interface Badge {
  badgeId: string
  name: string
  conditionText: string
  /** None for a badge that is newer than the phone's pictures. */
  picture: string | null
  owned: boolean
  worn: boolean
}

export interface Shelf {
  badges: Badge[]
  wornId: string
}

export interface Wall {
  /** `guide`: there is no session to read with. `unavailable`: there is one, but the cloud has failed. */
  readonly body: ReadonlySignal<Shelf | 'reading' | 'guide' | 'unavailable'>
  readonly message: ReadonlySignal<{ text: string; tone?: 'ok' | 'bad' } | undefined>
  start(): Promise<void>
  load(): Promise<void>
  wear(badgeId: string): Promise<void>
}

export function createWall(commerce: CommerceSession, account: AccountCheck): Wall {
  const body = signal<Wall['body']['value']>('reading')
  const message = signal<Wall['message']['value']>()
  let wearing = false

  // Asks in order of need: no commerce session is sought before the account is ready, and the
  // account verifies the session last, once commerce reports it ready.
  async function hasSession(): Promise<boolean> {
    if (!(await account.ready)) return false
    return (await commerce.ensure(account.inApp)) === 'ready' && account.verifySession()
  }

  // Takes the shelf away and clears the old message first, so a retry shows neither. It catches
  // its own failures, so callers need no handler.
  async function load(): Promise<void> {
    body.value = 'reading'
    message.value = undefined
    try {
      body.value = readShelf(await commerce.get('/commerce/badges'))
    } catch (error) {
      const reason = reasonOf(error)
      body.value = reason === 'session' ? 'guide' : 'unavailable'
      // Reading has no words for a badge that is not owned, so that reason is told as the general
      // failure.
      message.value = { tone: 'bad', text: READ_FAILURES[reason === 'not owned' ? 'other' : reason] }
    }
  }

  return {
    body,
    message,
    load,
    async start() {
      if (await hasSession()) await load()
      else body.value = 'guide'
    },
    async wear(badgeId) {
      const shelf = body.value
      // One wearing at a time. The string test covers the three states that have no shelf, and a
      // press on the badge already worn sends nothing.
      if (wearing || typeof shelf === 'string' || !badgeId || badgeId === shelf.wornId) return
      wearing = true
      message.value = { text: '正在佩戴…' }
      try {
        await commerce.post('/commerce/badges/wear', { badgeId })
        // The shelf is replaced only after the cloud has accepted, so a failure leaves the former
        // badge shown as worn. Exactly the badges with this id get the flag, which clears it from
        // the one before.
        const badges = shelf.badges.map((badge) => ({ ...badge, worn: badge.badgeId === badgeId }))
        const name = PE_BADGE_MAP.describe(badgeId)?.name ?? badgeId
        body.value = { badges, wornId: badgeId }
        message.value = { tone: 'ok', text: `已佩戴「${name}」，会显示在你的昵称旁。` }
      } catch (error) {
        message.value = { tone: 'bad', text: WEAR_FAILURES[reasonOf(error)] }
      }
      // Reached after a failure too, since the catch above does not throw again; otherwise one
      // failure would block further wearing.
      wearing = false
    },
  }
}

/** Nothing when no badge is worn, or one of which not even a name is known. */
export function wornBadge({ badges, wornId }: Shelf): Pick<Badge, 'name' | 'picture'> | undefined {
  // The test of wornId keeps a badge without an id from matching when nothing is worn. A worn
  // badge missing from the list can still get its name from the map, but then has no picture.
  const listed = badges.find(({ badgeId }) => wornId && badgeId === wornId)
  const name = (listed ?? PE_BADGE_MAP.describe(wornId))?.name
  return name ? { name, picture: listed?.picture ?? null } : undefined
}

const READ_FAILURES = {
  session: '云端登录已过期，请重新连接后再查看徽章。',
  network: '连不上服务器，请检查网络后点「重新读取」。',
  other: '徽章暂时读取失败，请稍后点「重新读取」重试。',
}

const WEAR_FAILURES = {
  'not owned': '这枚徽章还没获得，先达成条件再来佩戴。',
  session: '云端登录已过期，请重新连接后再佩戴。',
  network: '连不上服务器，请检查网络后重试。',
  other: '佩戴暂未成功，请稍后重试。',
}

function reasonOf(error: unknown): keyof typeof WEAR_FAILURES {
  const { code, message } = fieldsOf(error)
  if (code === 'BADGE_NOT_OWNED' || code === 'BADGE_NOT_FOUND') return 'not owned'
  if (code === 'NO_SESSION' || code === 'SESSION_EXPIRED' || code === 'AUTH_REQUIRED') return 'session'
  // Tried when no code has matched. Browsers word a lost connection differently, such as "Failed
  // to fetch" or "NetworkError", hence the loose match.
  return /failed to fetch|network/i.test(textOf(message)) ? 'network' : 'other'
}

function readShelf(data: unknown): Shelf {
  const { badges, wornBadgeId } = fieldsOf(data)
  const { keys, count } = PE_BADGE_MAP
  // Sorts by the map's own order. With keys a, b and a count of 2, the ids b, x, a rank 1, 2, 0
  // and come out as a, b, x. Ids the map does not list share one rank and keep the order in which
  // the cloud sent them.
  const place = ({ badgeId }: Badge) => (keys.includes(badgeId) ? keys.indexOf(badgeId) : count)
  const read = listOf(badges).map(readBadge)
  return { badges: read.sort((one, other) => place(one) - place(other)), wornId: textOf(wornBadgeId) }
}

function readBadge(value: unknown): Badge {
  const { badgeId, assetKey, name, conditionText, owned, worn } = fieldsOf(value)
  return {
    badgeId: textOf(badgeId),
    name: textOf(name),
    conditionText: textOf(conditionText),
    picture: PE_BADGE_MAP.assetUrl(assetKey) ?? PE_BADGE_MAP.assetUrl(badgeId),
    owned: Boolean(owned),
    worn: Boolean(worn),
  }
}
