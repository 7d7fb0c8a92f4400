/*
 * Builds the one object the class tools page works from. The class and the lesson come from the
 * page address and the life config. The random tools, the countdown and the quiz are then created
 * around them, with the random tools and the quiz sharing one preferences object. Sending is given
 * the place, the lesson and the tool state, so these have to exist before it.
 */
import { signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { OnDemand } from '../../../../kit/on-demand.ts'
import type { QuizBank } from '../../../quiz/question.ts'
import { createCountdown } from './countdown.ts'
import { findLesson, findPlace } from './place.ts'
import { createPreferences } from './preferences.ts'
import { createQuiz } from './quiz.ts'
import { createSending, type SendingDeps } from './sending.ts'
import { createToolState } from './state.ts'

interface Deps extends SendingDeps {
  env: Env
  bank: OnDemand<QuizBank>
  ask(question: string): Promise<boolean>
}

export type ToolsSession = ReturnType<typeof createSession>

export function createSession(deps: Deps) {
  const { env, hub, life, bank, ask } = deps
  const { search, searchParams } = env.page.address()
  // A missing parameter reads as an empty string, so the lookups below get a string either way.
  const asked = (name: string) => searchParams.get(name) ?? ''
  const place = findPlace(life.config, { className: asked('c'), classId: asked('cid') })
  const lesson = signal(
    findLesson(life.config, search, place, { peClassId: asked('pcid'), date: hub.localDate() }).lesson,
  )
  const preferences = createPreferences(env.local)
  const state = createToolState(env, place, preferences)
  const countdown = createCountdown(env.clock)
  const quiz = createQuiz(env.random, bank, preferences)

  async function reloadIfWanted(): Promise<void> {
    if (await ask('当前抽签、分组、问答或输入结果会随刷新结束。确认已处理这些结果并刷新名单？'))
      env.page.reload()
  }

  return {
    place,
    lesson,
    state,
    countdown,
    quiz,
    sending: createSending(deps, { place, lesson, state }),
    // Reloads without asking; refreshGuard is the way that asks first.
    reload: () => env.page.reload(),
    /** Empty when a reload ends nothing. Else the teacher is asked, and this stands until she has said yes. */
    refreshGuard(): string {
      if (![state, countdown, quiz].some((part) => part.holdsWork())) return ''
      // Not awaited: the text below is returned at once, and a later yes reloads the page from
      // within reloadIfWanted.
      void reloadIfWanted()
      return '请先处理或记录当前课堂结果，再刷新名单'
    },
  }
}
