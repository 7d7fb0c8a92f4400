/** The start signal as it plays. */
export interface Recording {
  positionMs(): number
  /** Stops it and lets go of the file. Nothing is heard or reported after this. */
  release(): void
}

export interface RecordingEvents {
  failed: (reason: string) => void
  ended: () => void
}

export function playRecording(audio: HTMLAudioElement, { failed, ended }: RecordingEvents): Recording {
  let released = false
  const fail = (reason: string) => {
    if (!released) failed(reason)
  }
  audio.onerror = () => fail('发令广播无法播放')
  // At its end a recording reports that it paused, too, and does so first.
  audio.onpause = () => {
    if (!audio.ended) fail('发令广播播放中断')
  }
  audio.onended = ended
  audio.play().catch(() => fail('发令广播无法播放'))
  return {
    positionMs: () => Math.round(audio.currentTime * 1000),
    release() {
      released = true
      audio.onerror = null
      audio.onpause = null
      audio.onended = null
      audio.pause()
      audio.removeAttribute('src')
      audio.load()
    },
  }
}
