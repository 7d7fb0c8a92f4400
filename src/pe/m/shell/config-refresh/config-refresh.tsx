import { render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import type { HubConfig } from '../../hub/records.ts'
import {
  type ConfigNoticeHandle,
  type ConfigNoticeOptions,
  type ConfigNoticeScreen,
  fingerprint,
  watchConfig,
} from './watch.ts'
import './config-refresh.css'

/** Says on a recording page that the computer's roster or projects have changed since it was drawn. */
export const PE_CONFIG_REFRESH = publish('PE_CONFIG_REFRESH', {
  mount(drawnFrom: HubConfig, options: ConfigNoticeOptions = {}): ConfigNoticeHandle {
    const screen = createNotice(() => watch.press())
    const watch = watchConfig(
      browserEnv(),
      { hub: options.hub ?? MHUB, watchTeacher: watchTeacherContext, screen },
      drawnFrom,
      options,
    )
    const { poll, destroy } = watch
    return { poll, destroy }
  },
  fingerprint,
})

/** The notice stands in the page for good: others watch whether it is hidden. */
function createNotice(onPress: () => void): ConfigNoticeScreen {
  const box = document.createElement('div')
  box.className = 'm-config-news'
  box.setAttribute('data-config-refresh-notice', '')
  box.setAttribute('role', 'status')
  box.hidden = true
  document.body.prepend(box)
  return {
    show(text) {
      render(
        <>
          <span>{text}</span>
          <button type="button" class="m-btn small" data-config-refresh-action="" onClick={onPress}>
            刷新
          </button>
        </>,
        box,
      )
      box.hidden = false
    },
    hide() {
      box.hidden = true
    },
  }
}
