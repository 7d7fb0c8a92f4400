/** What a browser speaks with. */
export interface Speech {
  synthesis: Pick<SpeechSynthesis, 'cancel' | 'getVoices' | 'speak'>
  Utterance: new (text: string) => SpeechSynthesisUtterance
}

export interface Timers {
  setTimeout: (run: () => void, ms: number) => unknown
  clearTimeout: (timer: unknown) => void
}

/** Says single words, and finds out whether they were heard. */
export interface Speaker {
  /** Looks for a Chinese voice on the device itself; one from the network may come late or never. */
  findVoice(): boolean
  /** Exactly one of `end` and `fail` follows, unless another word or `hush` comes first. */
  say(word: string, on: { start?: () => void; end: () => void; fail: () => void }): void
  hush(): void
}

const WORD_MS = 5000

export function createSpeaker(speech: Speech | undefined, { setTimeout, clearTimeout }: Timers): Speaker {
  let voice: SpeechSynthesisVoice | undefined
  let timer: unknown
  /** Kept until the next word: browsers forget the events of an utterance that nobody holds. */
  let spoken: SpeechSynthesisUtterance | undefined

  function hush(): void {
    clearTimeout(timer)
    // Some phones swallow a word that is said right after a needless cancel.
    if (!spoken) return
    spoken = undefined
    try {
      speech?.synthesis.cancel()
    } catch {
      // Nothing was being said.
    }
  }

  return {
    findVoice() {
      try {
        voice = speech?.synthesis
          .getVoices()
          .find(({ localService, lang }) => localService && /^zh(-|$)/i.test(lang))
      } catch {
        voice = undefined
      }
      return voice !== undefined
    },
    say(word, on) {
      hush()
      if (!speech || !voice) return on.fail()
      const utterance = new speech.Utterance(word)
      let started = false
      const settle = (outcome: () => void) => {
        if (spoken !== utterance) return
        clearTimeout(timer)
        outcome()
      }
      const fail = () =>
        settle(() => {
          hush()
          on.fail()
        })
      utterance.voice = voice
      utterance.lang = voice.lang
      utterance.onstart = () =>
        settle(() => {
          started = true
          timer = setTimeout(fail, WORD_MS)
          on.start?.()
        })
      utterance.onend = () => {
        if (!started) return fail()
        settle(() => {
          spoken = undefined
          on.end()
        })
      }
      utterance.onerror = fail
      spoken = utterance
      timer = setTimeout(fail, WORD_MS)
      try {
        speech.synthesis.speak(utterance)
      } catch {
        fail()
      }
    },
    hush,
  }
}
