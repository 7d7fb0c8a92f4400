/*
 * Turns a one-finger drag from the top of the window into a refresh, and shows a line of text for
 * the stage that it has reached. Window listeners move the pull between 'none', 'short' and
 * 'enough' as the finger travels. Letting go at 'enough' calls the page's handler, and no new pull
 * begins while its promise is pending.
 */
import { useEffect, useState } from 'preact/hooks'
import { hasOpenLayer } from '../../../kit/ui/layers/open-layers.ts'
import { Wait } from '../../../kit/ui/status/notice.tsx'
import { useNewest } from './life.ts'

const PULL_PX = 70

type Pull = 'none' | 'short' | 'enough' | 'refreshing'

/** Hears a finger that draws the top of the page down, for as long as it is drawn. Nothing moves but its sign. */
export function PullDown({ onPull }: { onPull: () => Promise<unknown> }) {
  const [pull, setPull] = useState<Pull>('none')
  const latest = useNewest(onPull)
  useEffect(() => watchPulls(setPull, () => latest.current()), [latest])
  if (pull === 'none') return null
  return (
    <div class="training-pull">
      {pull === 'refreshing' ? <Wait>正在刷新…</Wait> : <p>{pull === 'enough' ? '松开刷新' : '下拉刷新'}</p>}
    </div>
  )
}

function watchPulls(show: (pull: Pull) => void, refresh: () => Promise<unknown>): () => void {
  let from: Touch | undefined
  // Kept beside the component's state because these handlers outlive single renders and need the
  // present stage at once.
  let pull: Pull = 'none'
  const become = (next: Pull) => {
    pull = next
    show(next)
  }

  function start({ touches, target }: TouchEvent): void {
    const free = pull !== 'refreshing' && touches.length === 1 && scrollY <= 0
    from = free && !isInScrolledBox(target) && !hasOpenLayer() ? touches[0] : undefined
  }
  function move({ touches: [finger] }: TouchEvent): void {
    if (!from || !finger) return
    const down = finger.clientY - from.clientY
    // A drag counts beyond 17.5 pixels, and only while it goes further down than sideways: 30 down
    // and 10 across gives 'short', 70 down and 10 across 'enough', 30 down and 40 across 'none'.
    const pulls = down > PULL_PX / 4 && down > Math.abs(finger.clientX - from.clientX) && scrollY <= 0
    if (!pulls) become('none')
    else become(down >= PULL_PX ? 'enough' : 'short')
  }
  async function end({ type }: TouchEvent): Promise<void> {
    from = undefined
    if (pull === 'refreshing') return
    if (pull === 'enough' && type === 'touchend') {
      become('refreshing')
      await refresh()
    }
    become('none')
  }

  const listeners = { touchstart: start, touchmove: move, touchend: end, touchcancel: end }
  const names = Object.keys(listeners) as (keyof typeof listeners)[]
  for (const name of names) addEventListener(name, listeners[name], { passive: true })
  return () => {
    for (const name of names) removeEventListener(name, listeners[name])
  }
}

/**
 * Climbs from the touched element to the root. One ancestor that is scrolled down is enough to
 * leave the drag to that box.
 */
function isInScrolledBox(target: EventTarget | null): boolean {
  return target instanceof Element && (target.scrollTop > 0 || isInScrolledBox(target.parentElement))
}
