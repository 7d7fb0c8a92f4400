import { useComputed } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { keepStill, type Stillness } from '../../../../kit/ui/layout/keep-still.ts'
import { ownTiming } from '../../timing/stopwatch/record.ts'
import type { StateChange } from '../../timing/stopwatch/shared.ts'
import { openTiming, PE_SW } from '../../timing/stopwatch/stopwatch.ts'
import type { StopwatchMountOptions } from '../../timing/stopwatch/view.ts'
import { cardKeys, type KeyUse } from './keys.ts'
import { clearOfStrip, keepRoom, putStopwatchBack, showStudents } from './scrolling.ts'
import { RunStrip } from './strip.tsx'
import './run.css'

export interface RunCardProps {
  /**
   * What is timed, and what the page does with starts, laps and stops. It may be a new object with each drawing: the
   * newest callbacks are called. The question before the end and the way back to another timing are seen to.
   */
  stopwatch: Omit<StopwatchMountOptions, 'confirmSheet' | 'otherTiming'> & { key: string }
  /** With `hints`, a line under the stopwatch and a tip at the edge of the screen tell of the keys. */
  keys: KeyUse
  /** Of the stopwatch's element. */
  id?: string | undefined
  /** What stands under the stopwatch: lanes, the page's own list of times, the `RunRoster`. */
  children?: ComponentChildren
}

/** Pressed in turn with the card in the middle of a heat: the lap button, the question before the end, the foot. */
const PRESSED_IN_TURN = '#sw-fab, .m-sheet-ov, .m-foot'

/**
 * The stopwatch of a score page, one at a time. While it runs, the lap button is docked in a strip that stays in
 * view. On a pause nothing moves: the second tap, which ends the timing, must not land on a student. After the end the
 * students come into view: the `RunRoster`, or else the element marked `data-after-run`.
 */
export function RunCard(props: RunCardProps) {
  const { stopwatch, keys, id = 'run-sw', children } = props
  const { key, label, displayLabel, context, businessContext } = stopwatch
  const card = useRef<HTMLElement>(null)
  const still = useRef<Stillness>(undefined)
  const host = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  latest.current = props
  const stoodAt = useRef<number>(undefined)
  const showing = useRef<ReturnType<typeof setTimeout>>(undefined)

  const openKey = useComputed(() => {
    const open = openTiming.value
    return open ? (ownTiming(open)?.key ?? '') : undefined
  }).value
  const isRunning = useComputed(() => openTiming.value?.running === true).value
  const running = isRunning && openKey === key
  // Then neither the keys nor the halves that their line speaks of are there.
  const isTaken = openKey !== undefined && openKey !== key

  function follow(change: StateChange): void {
    if (change !== 'recover') stoodAt.current = host.current?.getBoundingClientRect().top
    if (change === 'stop') {
      showing.current = setTimeout(() => {
        showStudents()
        still.current?.follow()
      })
    }
    cardKeys.sync()
  }

  // All of it: were the lanes held alone, each tick of the clock above them would be a change to look after.
  useLayoutEffect(() => {
    if (!card.current) return undefined
    still.current = keepStill(card.current, { partner: PRESSED_IN_TURN })
    return still.current.stop
  }, [])
  useLayoutEffect(() => {
    if (!host.current) return
    const now = () => latest.current.stopwatch
    PE_SW.mount(host.current, {
      ...now(),
      confirmSheet: true,
      // A timing of another item or class is never dropped from here.
      otherTiming: 'keep',
      stopHint: () => now().stopHint?.(),
      beforeStart: () => now().beforeStart?.(),
      onLap: (...lap) => now().onLap?.(...lap),
      onStop: (...stop) => now().onStop?.(...stop),
      onState(change, state) {
        follow(change)
        now().onState?.(change, state)
      },
    })
    cardKeys.lendTo({
      hints: latest.current.keys.hints,
      ready: () => latest.current.keys.ready() && PE_SW.volumeReady(key),
      onNotice: (text) => latest.current.keys.onNotice?.(text),
    })
  }, [key, label, displayLabel, context, businessContext])
  useLayoutEffect(
    () => () => {
      clearTimeout(showing.current)
      keepRoom(0)
      cardKeys.lendTo(undefined)
    },
    [],
  )
  useLayoutEffect(() => {
    if (host.current && stoodAt.current !== undefined) {
      putStopwatchBack(host.current, clearOfStrip(host.current, stoodAt.current))
      still.current?.follow()
    }
    stoodAt.current = undefined
  }, [running])

  return (
    <section class="m-block run-card" ref={card}>
      {running && <RunStrip stopwatch={host} />}
      <div id={id} ref={host} />
      {keys.hints && !isTaken && <KeyWords first={keys.hints.first} />}
      {children}
    </section>
  )
}

function KeyWords({ first }: { first: string }) {
  const tip = cardKeys.tip.value
  return (
    <>
      <p class="m-muted m-vk-hint" id="run-vk-hint">
        {cardKeys.hint.value || first}
      </p>
      <p class="run-key-tip" id="vk-side-tip" hidden={!tip}>
        {tip}
      </p>
    </>
  )
}
