import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createController, type RopeCueOptions } from './controller.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A page at a test, whose card keeps the cue going. */
function openCue(options: RopeCueOptions = {}) {
  const page = { test: '初一(3)班 跳绳' }
  const onFinish = vi.fn()
  const sound = vi.fn(async () => {})
  const cue = createController({ context: () => page.test, sound, onFinish, ...options })
  const run = (ms: number) => {
    for (let passed = 0; passed < ms; passed += 100) {
      vi.advanceTimersByTime(100)
      cue.tick()
    }
  }
  return { page, cue, run, onFinish, sound }
}

/** A phone that takes half a second for a word, unless told to fall silent from a word on. */
function phoneVoice(silentFrom = '') {
  const said: string[] = []
  class Utterance {
    onstart?: () => void
    onend?: () => void
    constructor(readonly text: string) {}
  }
  const synthesis = {
    getVoices: () => [{ lang: 'en-US' }, { lang: 'zh-CN', localService: true }],
    cancel() {},
    speak({ text, onstart, onend }: Utterance) {
      said.push(text)
      if (text === silentFrom) return
      setTimeout(() => onstart?.(), 50)
      setTimeout(() => onend?.(), 500)
    },
  }
  return { said, speech: { synthesis, Utterance } as unknown as RopeCueOptions['speech'] }
}

/** The recording, moved by hand or playing by itself. */
function player() {
  const audio = {
    currentTime: 0,
    ended: false,
    play: async () => {},
    pause: vi.fn(),
    load() {},
    removeAttribute() {},
    onpause: () => {},
    onended: () => {},
  }
  return { audio, broadcast: () => audio as unknown as HTMLAudioElement }
}

describe('with a voice', () => {
  test('a minute runs from the word that starts it to the one that stops it', () => {
    const { said, speech } = phoneVoice()
    const { cue, run, onFinish } = openCue({ speech })
    cue.prepare()
    run(1100)
    expect(cue.snapshot()).toMatchObject({ phase: 'running', remainingMs: 59_950 })
    run(59_900)
    expect(cue.snapshot().phase).toBe('running')
    run(1000)
    expect(said).toEqual(['准备', '预备', '开始', '停'])
    expect(cue.snapshot()).toMatchObject({ phase: 'finished', message: '计时结束，请手工填写实际次数。' })
    expect(onFinish).toHaveBeenCalledOnce()
  })

  test.each([
    ['预备', '预备口令失败', 'manual'],
    ['停', '停止口令未确认，请人工提醒。', 'finished'],
  ])('that fails at %s, the teacher is asked to help', (word, reason, phase) => {
    const { cue, run, sound } = openCue({ speech: phoneVoice(word).speech })
    cue.prepare()
    run(70_000)
    expect(cue.snapshot()).toMatchObject({ phase, message: expect.stringContaining(reason) })
    expect(sound).toHaveBeenCalledOnce()
  })
})

test('without a voice the teacher starts the minute, and nothing else does', async () => {
  const sound = async () => {
    throw new Error('silent')
  }
  const { cue, run } = openCue({ sound })
  cue.prepare()
  run(3000)
  await vi.advanceTimersByTimeAsync(0)
  expect(cue.snapshot()).toMatchObject({ phase: 'manual', remainingMs: 60_000 })
  expect(cue.snapshot().message).toMatch(/没有可确认的本地中文语音.*提示音不可用/)
  cue.manualStart()
  run(1000)
  expect(cue.snapshot()).toMatchObject({ phase: 'running', remainingMs: 59_000 })
})

describe('with the recording', () => {
  test.each([
    [6.4, 'preparing', 60_000, '请等待发令广播'],
    [6.9, 'running', 59_650, '发令广播已到起跳口令'],
    [7.4, 'manual', 60_000, '起跳口令未能与计时对齐'],
  ])('first looked at after %d s, the phase is %s', (seconds, phase, remainingMs, message) => {
    const { audio, broadcast } = player()
    const { cue } = openCue({ broadcast })
    cue.prepare()
    audio.currentTime = seconds
    cue.tick()
    expect(cue.snapshot()).toMatchObject({ phase, remainingMs, message: expect.stringContaining(message) })
  })

  function runMinute() {
    const { audio, broadcast } = player()
    const opened = openCue({ broadcast })
    opened.cue.prepare()
    const play = (ms: number) => {
      for (let passed = 0; passed < ms; passed += 100) {
        audio.currentTime += 0.1
        opened.run(100)
      }
    }
    return { audio, play, ...opened }
  }

  test('the stop is heard to its end, which is no interruption', () => {
    const { audio, play, cue } = runMinute()
    play(66_700)
    expect(cue.snapshot()).toMatchObject({ phase: 'finished', broadcastPending: true })
    play(500)
    audio.ended = true
    audio.onpause()
    audio.onended()
    expect(cue.snapshot()).toMatchObject({
      broadcastPending: false,
      message: '计时结束，请手工填写实际次数。',
    })
  })

  test('a stop that is cut off is left to the teacher; the minute stands', () => {
    const { audio, play, cue } = runMinute()
    play(66_700)
    cue.abort('页面已隐藏')
    expect(audio.pause).toHaveBeenCalled()
    expect(cue.snapshot()).toMatchObject({
      phase: 'finished',
      message: expect.stringContaining('请人工提醒'),
    })
  })

  test('a minute without its signal is lost', () => {
    const { play, run, cue } = runMinute()
    play(20_000)
    run(5000)
    expect(cue.snapshot()).toMatchObject({
      phase: 'interrupted',
      remainingMs: 60_000,
      message: '本轮中断（发令广播与计时失去同步），请重来；次数仍需手工填写。',
    })
    cue.prepare()
    expect(cue.snapshot().phase).toBe('interrupted')
    cue.reset()
    cue.prepare()
    expect(cue.snapshot().phase).toBe('preparing')
  })
})

test('the minute belongs to one test', () => {
  const { page, cue, run } = openCue()
  page.test = ''
  cue.prepare()
  expect(cue.snapshot()).toMatchObject({
    phase: 'ready',
    message: '当前测试信息不可用，请先确认班级和项目。',
  })
  page.test = '初一(3)班 跳绳'
  cue.prepare()
  cue.manualStart()
  page.test = '初一(4)班 跳绳'
  run(100)
  expect(cue.snapshot().message).toBe('本轮中断（测试信息已变化），请重来；次数仍需手工填写。')
})
