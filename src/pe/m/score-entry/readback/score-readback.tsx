import { render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { watchTeacherContext } from '../../hub/hub-entry.ts'
import {
  createReadback,
  type ReadbackView,
  type ScoreReadbackHandle,
  type ScoreReadbackOptions,
} from './mirror.ts'
import { ReadbackPanel } from './panel.tsx'

/** The computer's scores beside the phone's, for pages that record results. */
export const PE_SCORE_READBACK = publish('PE_SCORE_READBACK', {
  /** Draws the panel into the element and keeps it up to date until the page goes. */
  mount(element: HTMLElement, options: Omit<ScoreReadbackOptions, 'watchTeacher'>): ScoreReadbackHandle {
    const draw = (view: ReadbackView) =>
      render(
        <ReadbackPanel view={view} onRefresh={() => void panel.refresh()} onFilter={setFilter} />,
        element,
      )
    const panel = createReadback(
      browserEnv(),
      { ...options, watchTeacher: watchTeacherContext },
      { draw, present: () => element.isConnected },
    )
    function setFilter(key: string): void {
      panel.setFilter(key)
      if (panel.filter() !== key) return
      element.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus({ preventScroll: true })
    }
    return { ...panel, setFilter }
  },
})
