/*
 * Builds the content of a tour's card for one step and runs the countdown that holds back the
 * button leading on. Each fill replaces the whole content, and the buttons only call the actions
 * passed in, so the position in the tour is kept by the caller. The caller has to call the
 * returned stop before the next fill, or the old countdown ticks on for a button that is gone.
 */
import type { Clock, Stop } from '../../kit/env/env.ts'
import { make, makeButton } from '../../kit/make-element.ts'
import type { TourDefinition, TourStep } from './definition.ts'
import { readingSeconds } from './reading-time.ts'

export interface CardActions {
  finish(): void
  back(): void
  forward(): void
}

export interface CardFace {
  definition: TourDefinition
  /**
   * Counts from zero; the card shows one more.
   */
  at: number
  step: TourStep
  /** The way on is a click on the page itself. */
  byClick: boolean
}

/** Fills the card for one step, and gives the way to stop its countdown. */
export function fillCard(card: HTMLElement, face: CardFace, actions: CardActions, clock: Clock): Stop {
  const { definition, at, step, byClick } = face
  const { length } = definition.steps
  const done = make('i', '')
  // The present step counts as done: of four steps the first shows 25% and the last 100%.
  done.style.width = `${Math.round(((at + 1) / length) * 100)}%`
  const title = make('h2', 'pt-title', step.t)
  // The overlay names its dialog by this id.
  title.id = 'pe-tour-title'
  const back = makeButton('pt-back', '上一条', actions.back)
  back.disabled = at === 0
  const ways = make('div', 'pt-ways', back)
  const body = make('div', 'pt-body', title, make('p', '', step.d), ...workflow(step))
  card.replaceChildren(
    make(
      'div',
      'pt-head',
      make('b', '', definition.title),
      make('span', '', `第 ${at + 1} / ${length} 条`),
      makeButton('pt-finish', '结束引导', actions.finish),
    ),
    make('div', 'pt-progress', done),
    body,
    ways,
  )
  // With no forward button on the card, Enter finds nothing to trigger either.
  if (byClick) {
    body.append(make('p', 'pt-hint', '点击高亮位置继续；也可结束引导后自行操作。'))
    return () => undefined
  }
  const forward = makeButton('pt-forward', '', actions.forward)
  ways.append(forward)
  return openAfterReading(forward, at + 1 < length ? '下一条' : '开始使用', readingSeconds(step), clock)
}

function workflow({ before, action, result }: TourStep): HTMLElement[] {
  const rows = [
    { label: '先准备', text: before },
    { label: '怎么操作', text: action },
    { label: '完成后', text: result },
  ].flatMap(({ label, text }) => (text ? [make('dt', '', label), make('dd', '', text)] : []))
  return rows.length > 0 ? [make('dl', 'pt-workflow', ...rows)] : []
}

function openAfterReading(button: HTMLButtonElement, label: string, seconds: number, clock: Clock): Stop {
  // Has to be a whole number, since the countdown ends on exactly zero. From 3 the button shows 3,
  // 2 and 1 and then opens under its label.
  let left = seconds
  const show = () => {
    button.disabled = left > 0
    button.textContent = left > 0 ? `继续阅读 · ${left}秒` : label
  }
  show()
  if (left === 0) return () => undefined
  const stop = clock.every(1000, () => {
    left -= 1
    show()
    if (left === 0) stop()
  })
  return stop
}
