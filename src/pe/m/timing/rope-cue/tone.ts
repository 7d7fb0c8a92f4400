const TONE_S = 0.16
const RESUME_MS = 2000
const CLOSE_MS = 1000

/** A short beep. Fails where the device can't make one now. */
export async function localTone(): Promise<void> {
  if (typeof AudioContext !== 'function') throw new Error('audio unavailable')
  const context = new AudioContext()
  const close = () => {
    if (context.state !== 'closed') void context.close()
  }
  try {
    const oscillator = context.createOscillator()
    const gain = context.createGain()
    oscillator.frequency.value = 880
    gain.gain.value = 0.16
    oscillator.connect(gain).connect(context.destination)
    // Without a touch before it, a browser never answers.
    await Promise.race([context.resume(), rejectAfter(RESUME_MS)])
    oscillator.onended = close
    oscillator.start()
    oscillator.stop(context.currentTime + TONE_S)
    setTimeout(close, CLOSE_MS)
  } catch (error) {
    close()
    throw error
  }
}

const rejectAfter = (ms: number) =>
  new Promise<never>((_, reject) => setTimeout(() => reject(new Error('audio resume timeout')), ms))
