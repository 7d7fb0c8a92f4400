/*
 * Runs the quiz: it fetches the question bank, offers its categories, and plays one round at a
 * time. A round is a fixed list of questions with a position, a score and the answer to the
 * current question; answering and moving on each replace the round as a whole, which is what
 * redraws the view. What went wrong is kept as text, and a new fetch that succeeds clears it.
 */
import { computed, signal } from '@preact/signals'
import type { Random } from '../../../../kit/env/env.ts'
import type { OnDemand } from '../../../../kit/on-demand.ts'
import { entryOf, textOf } from '../../../../kit/plain-data.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { shuffle } from '../../../class-tools/draws.ts'
import { isUsable, type QuizBank, type QuizQuestion } from '../../../quiz/question.ts'
import type { Preferences } from './preferences.ts'

export interface QuizRound {
  questions: readonly QuizQuestion[]
  at: number
  right: number
  /** The option that was tapped first. */
  answer?: number | undefined
}

export const QUIZ_SIZES = ['5', '10', '20']

const LABELS = {
  basketball: '篮球',
  football: '足球',
  track: '田径',
  swimming: '游泳',
  pingpong: '乒乓球',
  badminton: '羽毛球',
  volleyball: '排球',
  tennis: '网球',
  gymnastics: '体操',
  olympics: '奥运会',
}

export function createQuiz(random: Random, source: OnDemand<QuizBank>, preferences: Preferences) {
  const bank = signal<QuizBank>({})
  const wanted = signal(textOf(preferences.chosen('quizCat')))
  // A stored size counts only if it is one of the offered strings; anything else falls back to 5.
  const size = signal(QUIZ_SIZES.find((each) => each === preferences.chosen('quizCount')) ?? '5')
  const round = signal<QuizRound | undefined>(undefined)
  /** Why no quiz began. */
  const trouble = signal('')
  const fetching = signal(false)
  let used = false

  // The rules entry is fixed and goes by kind, so a bank category with the same key is left out to
  // avoid listing it twice. A key without a label is shown as it is.
  const categories = computed((): (readonly [key: string, label: string])[] => [
    ['all', '全部分类'],
    ['rules', '规则判定'],
    ...Object.keys(bank.value)
      .filter((key) => key !== 'rules')
      .map((key) => [key, entryOf(LABELS, key) ?? key] as const),
  ])
  // The wish is kept apart from what is in force: until the bank has arrived, a remembered
  // "tennis" counts as "all", and it takes effect once that category exists.
  const category = computed(() =>
    categories.value.some(([key]) => key === wanted.value) ? wanted.value : 'all',
  )

  async function fetchBank(): Promise<boolean> {
    fetching.value = true
    try {
      bank.value = await source.get()
      trouble.value = ''
    } catch (error) {
      trouble.value = errorText(error)
    }
    fetching.value = false
    return !trouble.peek()
  }

  return {
    categories,
    category,
    wanted,
    size,
    round,
    trouble,
    fetching,
    fetchBank,
    holdsWork: () => used,
    async start() {
      if (!(await fetchBank())) return
      preferences.choose({ quizCat: category.peek(), quizCount: size.peek() })
      const pool = poolOf(bank.peek(), category.peek()).filter(isUsable)
      // Shuffled before it is cut, so the whole pool has a chance. A pool of 7 with size 10 gives
      // a round of 7.
      const questions = shuffle(pool, () => random.fraction()).slice(0, Number(size.peek()))
      if (questions.length === 0) trouble.value = '该分类暂无可用题目'
      else round.value = { questions, at: 0, right: 0 }
      used = true
    },
    answer(option: number) {
      const now = round.peek()
      // The first tap stands: later ones change neither the answer nor the score, until next
      // clears the answer.
      if (!now || now.answer !== undefined) return
      round.value = { ...now, answer: option, right: now.right + Number(option === now.questions[now.at]?.a) }
    },
    next() {
      const now = round.peek()
      // Moves on only from an answered question. After the last one the position equals the number
      // of questions, so there is no current question: in a round of 5 it goes from 4 to 5.
      if (now?.answer !== undefined) round.value = { ...now, at: now.at + 1, answer: undefined }
    },
    end() {
      round.value = undefined
    },
  }
}

/** `rules` stands for the kind of question, not for the category of that name. */
function poolOf(bank: QuizBank, category: string): readonly QuizQuestion[] {
  const all = Object.values(bank).flat()
  if (category === 'all') return all
  return category === 'rules' ? all.filter(({ kind }) => kind === 'rule') : (entryOf(bank, category) ?? [])
}
