import type { ComponentChildren } from 'preact'
import { useEffect, useRef, useState } from 'preact/hooks'
import type { Athlete } from '../../../../store/state.ts'
import type { RosterSession } from '../session.ts'
import { AthleteCard } from './athlete-card.tsx'

const CARDS_A_STRETCH = 20
/** In pixels, until a stretch has been drawn once. */
const USUAL_HEIGHT = 1600
const DRAWN_AROUND_SCREEN = '100% 0px'

/** Only the stretches near the screen have their cards, so a search costs the same in a school of any size. */
export function CardGrid({ roster, last }: { roster: RosterSession; last: ComponentChildren }) {
  const athletes = roster.search.shown.value
  const count = Math.floor(athletes.length / CARDS_A_STRETCH) + 1
  return (
    <div class="roster-grid">
      {Array.from({ length: count }, (_, at) => (
        <Stretch
          key={at}
          first={at === 0}
          athletes={athletes.slice(at * CARDS_A_STRETCH, (at + 1) * CARDS_A_STRETCH)}
          roster={roster}
          last={at === count - 1 && last}
        />
      ))}
    </div>
  )
}

interface StretchProps {
  first: boolean
  athletes: readonly Athlete[]
  roster: RosterSession
  last: ComponentChildren
}

function Stretch({ first, athletes, roster, last }: StretchProps) {
  const element = useRef<HTMLDivElement>(null)
  /** The room that it holds while it is far from the screen. */
  const [heldHeight, hold] = useState(USUAL_HEIGHT)

  useEffect(() => {
    const watch = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, boundingClientRect: box } of entries) {
          if (isIntersecting) hold(0)
          // A covered page has no height, and nothing on it has moved.
          else if (box.height > 0) hold(box.height)
        }
      },
      { rootMargin: DRAWN_AROUND_SCREEN },
    )
    if (element.current) watch.observe(element.current)
    return () => watch.disconnect()
  }, [])

  const held = heldHeight > 0 && !first && !last
  return (
    <div ref={element} style={{ blockSize: held ? `${heldHeight}px` : undefined }}>
      {!held && athletes.map((athlete) => <AthleteCard key={athlete.id} athlete={athlete} roster={roster} />)}
      {last}
    </div>
  )
}
