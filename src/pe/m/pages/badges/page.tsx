/*
 * Draws the badge wall from the two signals of the wall and sends presses back to it, keeping no
 * state of its own. The body is either a word for a state without badges or a shelf, and the page
 * shows one block for each case; the message stands below whichever block is there. Pressing an
 * owned badge calls the wall's wear, whose new shelf then redraws the list.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { PageHeader } from '../../../../kit/ui/layout/page-header.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import './badges.css'
import { type Badge, type Shelf, type Wall, wornBadge } from './wall.ts'

interface PageProps {
  wall: Wall
  /** Checks the account anew, and asks for a new session. */
  startAfresh: () => void
}

/**
 * Reading both signals here subscribes the page to them. The two retry buttons differ: without a
 * session the whole start is repeated, while a failed service needs just another load.
 */
export function Page({ wall, startAfresh }: PageProps) {
  const body = wall.body.value
  const message = wall.message.value
  return (
    <>
      <PageHeader title="我的徽章" back={{ href: 'index.html?tab=me', label: '返回我的' }} />
      <main class="m-main" id="badge-wall-host">
        <p class="m-muted">徽章按当前教师账号展示；已获得的可点选佩戴。</p>
        <section class="m-block" id="badge-wall-card">
          {body === 'reading' && <Wait>正在读取徽章…</Wait>}
          {body === 'guide' && (
            <BlockedState
              icon="emoji_events"
              title="暂时无法读取徽章。"
              message="请确认已登录教师账号，并在联网后重试。"
            >
              <Button onPress={startAfresh}>重新读取</Button>
              <a class="m-link" href="account.html">
                查看账号设置 ›
              </a>
            </BlockedState>
          )}
          {body === 'unavailable' && (
            <BlockedState icon="wifi_off" title="云端账号已连接，徽章服务暂不可用。">
              <Button look="ghost" onPress={wall.load}>
                重新读取
              </Button>
            </BlockedState>
          )}
          {typeof body === 'object' && <Badges shelf={body} wear={wall.wear} />}
          {message && (
            <div id="bw-msg">
              <Notice tone={message.tone}>{message.text}</Notice>
            </div>
          )}
        </section>
      </main>
    </>
  )
}

function Badges({ shelf, wear }: { shelf: Shelf; wear: Wall['wear'] }) {
  const { badges } = shelf
  // The chip goes by the shelf's wornId, but each button goes by its badge's own worn flag, so
  // whoever replaces the shelf must change both together.
  const worn = wornBadge(shelf)
  return (
    <>
      <div class="m-head">
        <h2 id="bw-count">
          已获得 <span class="m-num">{badges.filter(({ owned }) => owned).length}</span> / {badges.length}
        </h2>
        {worn && (
          <span id="bw-worn-chip" class="m-row">
            {worn.picture && <img src={worn.picture} alt="" />}
            佩戴：{worn.name}
          </span>
        )}
      </div>
      <div id="bw-body">
        {badges.map((badge) => (
          <BadgeButton key={badge.badgeId} badge={badge} onPress={() => wear(badge.badgeId)} />
        ))}
      </div>
    </>
  )
}

function BadgeButton({ badge, onPress }: { badge: Badge; onPress: () => void }) {
  const { badgeId, name, conditionText, picture, owned, worn } = badge
  // Destructuring takes the first whole character, even one outside the basic plane, and an empty
  // name gives a question mark.
  const [initial = '?'] = name
  // A badge not yet owned is marked with aria-disabled and gets no handler, rather than being
  // disabled, so it can still be focused and its condition read out.
  return (
    <button
      type="button"
      class="badge"
      data-badge-id={badgeId}
      aria-disabled={!owned}
      aria-pressed={worn}
      onClick={owned ? onPress : undefined}
    >
      <span class="badge-picture" aria-hidden="true">
        {picture ? <img src={picture} alt="" loading="lazy" /> : initial}
      </span>
      <b>{name}</b>
      <small>{owned ? (worn ? '佩戴中' : '点击佩戴') : conditionText}</small>
    </button>
  )
}
