import { render } from 'preact'
import type { Env } from '../../../../kit/env/env.ts'
import type { Sound } from '../../../../kit/on-demand.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { clockParts } from '../clock-text.ts'
import {
  createController,
  type RopeCueController,
  type RopeCueOptions,
  type RopeCuePhase,
  type RopeCueSnapshot,
} from './controller.ts'
import './rope-cue.css'

interface RopeCueMountOptions extends Pick<RopeCueOptions, 'onFinish'> {
  /** Names the page's test; empty while there is none. */
  context: () => string
  /** Plays the recorded start signal instead of speaking. */
  broadcast?: boolean
}

export interface RopeCueCard {
  destroy(): void
  reset(): void
  /** A group is skipping, or about to, or is just being told to stop. */
  isUnderWay(): boolean
}

interface Deps {
  env: Pick<Env, 'clock' | 'page'>
  speech: RopeCueOptions['speech']
  recording: Sound
  /** A screen that goes dark hides the page, and that would end the minute. */
  keepAwake: (awake: boolean) => void
}

const TICK_MS = 100

const phaseTexts: Record<RopeCuePhase, string> = {
  ready: '准备',
  preparing: '预备中',
  manual: '预备（等待教师开始）',
  running: '计时中',
  finished: '已结束',
  interrupted: '本轮中断',
  destroyed: '',
}

/** Puts the card into the page's element. It ends by itself when that leaves the page. */
export function createRopeCueMount({ env, speech, recording, keepAwake }: Deps) {
  return (host: Element, { context, onFinish, broadcast }: RopeCueMountOptions): RopeCueCard => {
    if (!host || typeof context !== 'function') throw new Error('host and context are required')
    const { clock, page } = env
    const card = document.createElement('section')
    card.className = 'm-card rope-cue'
    card.setAttribute('aria-label', '一分钟跳绳口令辅助')
    let stopTicking: (() => void) | undefined
    if (broadcast) recording.fetchAhead()

    const controller = createController({
      context,
      onFinish,
      speech,
      onChange: draw,
      broadcast: broadcast ? () => new Audio(recording.address()) : undefined,
    })

    function draw(shown: RopeCueSnapshot): void {
      const { phase, broadcastPending } = shown
      const busy = phase === 'preparing' || phase === 'manual' || phase === 'running' || broadcastPending
      card.classList.toggle('on', phase === 'running')
      render(<Face {...shown} controller={controller} />, card)
      if (!busy) rest()
      else if (!stopTicking) {
        stopTicking = clock.every(TICK_MS, beat)
        keepAwake(true)
      }
    }

    function rest(): void {
      keepAwake(false)
      stopTicking?.()
      stopTicking = undefined
    }

    function beat(): void {
      if (!card.isConnected) leave()
      else if (page.visible()) controller.tick()
      else controller.abort('页面已隐藏')
    }

    function leave(): void {
      controller.abort('组件已离页')
      destroy()
    }

    function destroy(): void {
      rest()
      observer.disconnect()
      for (const stop of listeners) stop()
      controller.destroy()
      card.remove()
    }

    const observer = new MutationObserver(() => {
      if (!card.isConnected) leave()
    })
    const listeners = [
      page.on('visibilitychange', () => {
        if (!page.visible()) controller.abort('页面已隐藏')
      }),
      page.on('pagehide', () => controller.abort('页面已离开')),
    ]
    host.append(card)
    for (let element: Element | null = host; element; element = element.parentElement) {
      observer.observe(element, { childList: true })
    }
    draw(controller.snapshot())
    return {
      destroy,
      reset: () => card.isConnected && controller.reset(),
      isUnderWay: () => stopTicking !== undefined,
    }
  }
}

function Face({
  phase,
  message,
  remainingMs,
  controller,
}: RopeCueSnapshot & { controller: RopeCueController }) {
  const [time] = clockParts(Math.ceil(remainingMs / 1000) * 1000)
  const canStop = phase === 'preparing' || phase === 'manual' || phase === 'running'
  return (
    <>
      <div class="m-row">
        <h2 class="m-grow">一分钟跳绳口令</h2>
        <span role="status">{phaseTexts[phase]}</span>
      </div>
      <div class="rope-cue-stage">
        <p class="m-num">{time}</p>
        {phase === 'ready' && (
          <button
            type="button"
            class="m-btn"
            aria-label="开始准备跳绳口令，次数手工填写"
            onClick={controller.prepare}
          >
            开始准备
          </button>
        )}
        {phase === 'manual' && <Button onPress={controller.manualStart}>教师开始</Button>}
      </div>
      <p class="rope-cue-message">{message}</p>
      <div class="rope-cue-actions">
        <Button look="ghost" onPress={controller.reset}>
          重来
        </Button>
        {canStop && (
          <Button look="ghost" onPress={controller.stop}>
            停止
          </Button>
        )}
      </div>
      <p class="m-muted">本组共用口令 · 次数请手工填写</p>
    </>
  )
}
