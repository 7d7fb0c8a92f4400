/*
 * Draws the card of an item's recorded start and lets the teacher play or stop it. The item name
 * picks the recording through broadcastFor; without a match nothing is drawn. Button and status
 * text read the signals of startSignal, so an interruption that ends the sound also turns the
 * button back to its start label.
 */
import { useEffect, useState } from 'preact/hooks'
import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { broadcastFor, createStartSignal, fetchBroadcasts } from './start-signal.ts'

/** The page's one start signal: the stopwatch plays it too. */
export const startSignal = createStartSignal(browserEnv().page)

/** The recorded start, for items that have one. */
export function StartSignalCard({ name }: { name: string }) {
  const [explained, setExplained] = useState(false)
  const broadcast = broadcastFor(name)
  // Runs once, on mounting, so the sounds are asked for before the teacher presses anything.
  useEffect(fetchBroadcasts, [])
  // Its button is gone: nobody could silence it.
  useEffect(() => {
    if (!broadcast) startSignal.stop()
  }, [broadcast])
  // Stands after the hooks, which must run in the same order on each render, with or without a
  // recording.
  if (!broadcast) return null
  const playing = startSignal.playing.value
  return (
    <div class={explained ? 'class-signal explained' : 'class-signal'}>
      <p role="status">
        {startSignal.trouble.value || (
          <>
            发令广播：{broadcast.label}（约 {broadcast.seconds} 秒）
            <span class={explained ? undefined : 'm-unseen'}>
              。点下面按钮就开始发令；若该项目有秒表，点「开始/继续」也会自动播。
            </span>
          </>
        )}
      </p>
      <button
        type="button"
        class="m-link"
        aria-label="广播说明"
        aria-expanded={explained}
        onClick={() => setExplained(!explained)}
      >
        <Icon name="help_outline" />
      </button>
      <Button
        look={playing ? 'small' : 'small ghost'}
        onPress={() => (playing ? startSignal.stop() : startSignal.play(name))}
      >
        {playing ? '■ 停止广播' : '▶ 开始广播'}
      </Button>
      {explained && (
        <p class="m-muted">计时项目点「开始/继续」自动播放，暂停或结束会停。发令期间不同时播放节拍提示。</p>
      )}
    </div>
  )
}
