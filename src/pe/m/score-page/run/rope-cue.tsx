import { useEffect, useMemo, useRef } from 'preact/hooks'
import type { RopeCueCard } from '../../timing/rope-cue/card.tsx'
import { PE_ROPE_CUE } from '../../timing/rope-cue/rope-cue.ts'
import { minuteRopeSound } from '../../timing/rope-cue/sound.ts'

export interface RopeCueProps {
  /** The name of the item on the screen. Only one-minute rope skipping has a cue. */
  item: string
  /**
   * Names the test, as text: another one ends a minute that is under way. Where it is the same for all items, others
   * can be looked at meanwhile. Empty where there is to be no cue.
   */
  context: string
  /** Id of the field that gets the focus when the minute is over. */
  field: string
}

const MINUTE_ROPE = /^(男生|女生|男子|女子)?[1一]分钟跳绳$/

/** One start and one stop for a group that skips rope. Draw it for every item: it fetches its recording ahead. */
export function RopeCue({ item, context, field }: RopeCueProps) {
  const host = useRef<HTMLDivElement>(null)
  const cue = useRef<RopeCueCard & { test: string }>(undefined)
  const isRope = MINUTE_ROPE.test(item.replace(/\s/g, ''))
  const isRopeNow = useRef(isRope)
  isRopeNow.current = isRope
  // Asked once for each item: what the cue says at the end stays until the next one.
  const test = useMemo(() => {
    const goesOn = cue.current?.test === context && cue.current.isUnderWay()
    return isRope || goesOn ? context : ''
  }, [item, isRope, context])
  useEffect(() => minuteRopeSound.fetchAhead(), [])
  useEffect(() => {
    if (!host.current || !test) return undefined
    const onFinish = () => isRopeNow.current && document.getElementById(field)?.focus()
    const card = PE_ROPE_CUE.mount(host.current, { context: () => test, broadcast: true, onFinish })
    cue.current = { ...card, test }
    return card.destroy
  }, [test, field])
  return <div id="rope-cue" ref={host} hidden={!test} />
}
