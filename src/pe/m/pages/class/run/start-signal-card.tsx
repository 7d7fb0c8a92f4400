import { useEffect, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { startSignal as signal } from './page-signal.ts'
import { broadcastFor } from './start-signal.ts'

/** The recorded start, for items that have one. */
export function StartSignalCard({ name }: { name: string }) {
  const [explained, setExplained] = useState(false)
  const broadcast = broadcastFor(name)
  // Its button is gone: nobody could silence it.
  useEffect(() => {
    if (!broadcast) signal.stop()
  }, [broadcast])
  if (!broadcast) return null
  const playing = signal.playing.value
  return (
    <div class="class-signal">
      <p role="status">
        {signal.trouble.value || `发令广播：${broadcast.label}（约 ${broadcast.seconds} 秒）`}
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
        onPress={() => (playing ? signal.stop() : signal.play(name))}
      >
        {playing ? '■ 停止广播' : '▶ 开始广播'}
      </Button>
      {explained && (
        <p class="m-muted">计时项目点「开始/继续」自动播放，暂停或结束会停。发令期间不同时播放节拍提示。</p>
      )}
    </div>
  )
}
