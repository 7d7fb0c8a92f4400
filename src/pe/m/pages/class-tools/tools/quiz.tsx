/*
 * Shows the quiz: the choice of category and size, the current question, and the score at the end.
 * Both the buttons and the controls go by whether the round's position still lies within its
 * questions. An answer goes to the session's quiz, and the round read back from its signal decides
 * which options are marked.
 */
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { QuizQuestion } from '../../../../quiz/question.ts'
import { ChoiceField } from '../../../recording/forms/fields.tsx'
import { QUIZ_SIZES, type QuizRound } from '../quiz.ts'
import type { ToolProps, ToolView } from './tool-view.ts'

export const quizTool: ToolView = {
  label: '知识问答',
  title: '简版知识问答',
  hasResult: false,
  Controls,
  Action({ session: { quiz } }) {
    const round = quiz.round.value
    // With five questions, positions 0 to 4 show the button for the next one, and position 5
    // brings back the start button. Going on is disabled until the question is answered.
    return round && round.at < round.questions.length ? (
      <Button disabled={round.answer === undefined} onPress={quiz.next}>
        下一题
      </Button>
    ) : (
      <Button busy={quiz.fetching.value} onPress={quiz.start}>
        开始答题
      </Button>
    )
  },
}

function Controls({ session: { quiz } }: ToolProps) {
  // Returns quiz.end as the cleanup, so it runs when these controls are taken away and not when
  // they appear.
  useEffect(() => quiz.end, [quiz])
  const round = quiz.round.value
  // Undefined without a round and also past the last question; the closing score tells the two
  // apart by checking the round as well.
  const question = round?.questions[round.at]
  return (
    <>
      <p class="m-muted">复用电脑端原题库。只记录本次答题进度，不计入成绩或积分。</p>
      <div class="form-pair">
        <ChoiceField
          label="分类"
          options={quiz.categories.value}
          value={quiz.category.value}
          onChange={(key) => {
            quiz.wanted.value = key
          }}
        />
        <ChoiceField
          label="题量"
          options={QUIZ_SIZES.map((size) => [size, size])}
          value={quiz.size.value}
          onChange={(size) => {
            quiz.size.value = size
          }}
        />
      </div>
      {question && <TextButton onPress={quiz.start}>开始答题</TextButton>}
      {quiz.trouble.value && <Notice tone="warn">{quiz.trouble.value}</Notice>}
      {round && question && <Asked round={round} question={question} onAnswer={quiz.answer} />}
      {round && !question && (
        <p class="m-card m-now tools-one" role="status">
          <b>{`完成：答对 ${round.right} / ${round.questions.length} 题`}</b>
          <small>答题仅供课堂互动，不自动计入成绩或积分。</small>
        </p>
      )}
    </>
  )
}

interface AskedProps {
  round: QuizRound
  question: QuizQuestion
  onAnswer(option: number): void
}

/**
 * Shows one question and locks its options once an answer is in. It holds no answer of its own, so
 * what is marked follows from the round alone.
 */
function Asked({ round: { questions, at, right, answer }, question, onAnswer }: AskedProps) {
  const { q, opts, a } = question
  const box = useRef<HTMLDivElement>(null)
  // Runs again for each new question; nearest leaves the page where it is if the question is
  // already in view.
  useLayoutEffect(() => box.current?.scrollIntoView({ block: 'nearest' }), [question])
  // Option 0 is a real answer, so this compares with undefined instead of testing for truth.
  const answered = answer !== undefined
  const explanation = question.explain || question.explanation
  return (
    <div class="m-block tools-question" ref={box}>
      <small class="m-muted">{`第 ${at + 1} / ${questions.length} 题 · 已答对 ${right}`}</small>
      <h3>{q}</h3>
      <div class="m-lanes">
        {opts.map((text, option) => {
          // If option 2 is right and 0 was chosen, 2 is marked right, 0 wrong, and the others get
          // no mark. The right option is marked even when it was not chosen.
          const mark = answered && (option === a ? 'right' : option === answer && 'wrong')
          return (
            <button
              key={option}
              type="button"
              class={mark || ''}
              disabled={answered}
              onClick={() => onAnswer(option)}
            >
              <span class="m-grow">{text}</span>
              {mark && <Icon name={mark === 'right' ? 'check_circle' : 'cancel'} />}
            </button>
          )
        })}
      </div>
      <p role="status">
        {answered &&
          `${answer === a ? '回答正确。' : '回答错误。'}正确答案：${opts[a]}${explanation ? `。${explanation}` : ''}`}
      </p>
    </div>
  )
}
