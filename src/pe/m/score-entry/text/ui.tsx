/*
 * Opens the smart entry dialog over a page and sees to it that there is at most one at a time.
 * `open` creates the element, the review with its starting text and the rendered dialog; the
 * targets reach the same dialog through the shared `dialog` variable. Text left in a closed dialog
 * is kept in memory for its scope and offered at the next opening, until the account exits or the
 * page is hidden.
 */
import { render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { publish, published } from '../../../../kit/publish.ts'
import { PE_PINYIN, type Pinyin } from '../pinyin/pinyin.ts'
import type { ScoreVerdict } from './check.ts'
import { SmartEntryDialog } from './dialog.tsx'
import { createHandoff, type HandoffClass } from './handoff.ts'
import type { SmartEntryOptions } from './options.ts'
import type { SmartEntryPerson } from './parse.ts'
import { createReview, type Review } from './review.ts'
import { createTargets, type SmartEntryTargets } from './targets.ts'

export interface ScoreTextUi extends SmartEntryTargets {
  /** Opens the dialog and gives its element; nothing when another one is open or the page is not ready. */
  open<Person extends SmartEntryPerson, Verdict extends ScoreVerdict>(
    options: SmartEntryOptions<Person, Verdict>,
  ): Element | undefined
  /** Leaves text for the dialog of another page; throws when it cannot. */
  sendToPage(target: string, cls: HandoffClass | null | undefined, text: string): void
}

export interface ScoreTextUiDeps {
  env: () => Pick<Env, 'session' | 'clock' | 'page'>
  pinyin: Pinyin
  /** Teacher, school and computer as the hub knows them; throws while they are not known. */
  binding: () => unknown
}

interface OpenDialog {
  element: HTMLElement
  review: Review
  /** Asked by the teacher; refused while the page is saving. */
  close(): void
  /** Without a word: the teacher or the page is going. */
  remove(): void
}

function createScoreTextUi({ env, pinyin, binding }: ScoreTextUiDeps): ScoreTextUi {
  let dialog: OpenDialog | undefined
  let kept: { scope: string; text: string } | undefined
  let watching = false

  const handoff = () => createHandoff(env(), binding)

  // Unlike `close`, this asks nobody, works while the page is saving, and drops the kept text as
  // well.
  function forget(): void {
    dialog?.remove()
    kept = undefined
  }

  function watchLeaving(): void {
    // The listeners stay for the life of the page, so they are added only at the first opening.
    if (watching) return
    watching = true
    env().page.listen('pe-account-exit', forget)
    env().page.on('pagehide', forget)
  }

  function startWith(scope: string, options: SmartEntryStart): { text: string; status: string } {
    // An `initialText` wins even when it is empty; kept text is used only for the very scope it
    // was written in.
    const text = options.initialText ?? (kept?.scope === scope ? kept.text : '')
    const waiting = options.mobileClass && handoff().take(options.mobileClass)
    if (waiting?.text) {
      // The same text from both sources is not doubled. Otherwise the waiting text goes below: 张三
      // 9 and 李四 8 become two lines.
      const known = waiting.text === text.trim()
      return {
        text: known ? text : [text, waiting.text].filter(Boolean).join('\n'),
        status: '已带入速查原文，请先核对本班、项目和单位。',
      }
    }
    const status = waiting?.elsewhere
      ? '当前班级与速查选择不符。请在速查发送后 3 分钟内切回原班，再打开智能录入。'
      : '仅本页核对，不调用联网 AI。原文请在离开页面前处理。'
    return { text, status }
  }

  // `dialog` is read at each call, so the text and the writing end with the dialog instead of
  // reaching a removed one.
  const targets = createTargets(
    () =>
      dialog && {
        element: dialog.element,
        text: () => dialog?.review.text.value ?? '',
        write: (text) => dialog?.review.write(text),
        close: dialog.close,
      },
  )

  return {
    ...targets,
    sendToPage: (target, cls, text) => handoff().sendToPage(target, cls, text),
    open(options) {
      if (dialog || options.signal?.aborted) return undefined
      const scope = options.scope()
      if (!scope || !options.roster().length) {
        options.warn('请先核对班级、项目和可登记的名单')
        return undefined
      }
      watchLeaving()

      const element = document.createElement('div')
      // Compares the element, so that a review still waiting after its dialog was removed does not
      // take a newer dialog for its own.
      const isOpen = () => dialog?.element === element && element.isConnected
      const remove = () => {
        options.signal?.removeEventListener('abort', forget)
        dialog = undefined
        render(null, element)
        element.remove()
      }
      const close = () => {
        if (review.confirming.value) return
        const text = review.text.value
        // Asked before `remove()`, after which `current()` is false. A page with `onDraft` gets
        // the text that way, so nothing is kept here.
        kept = !options.onDraft && text && review.current() ? { scope, text } : undefined
        remove()
      }
      // `close` and the review refer to each other. That works because `close` first runs after
      // `review` has been set.
      const review = createReview(options, { pinyin, ...startWith(scope, options), isOpen, close })
      dialog = { element, review, close, remove }
      options.signal?.addEventListener('abort', forget)
      // The element must be in the document for `isOpen` to be true.
      document.body.append(element)
      const { title, unit, example, action } = options
      render(
        <SmartEntryDialog
          review={review}
          title={title}
          unit={unit}
          example={example}
          action={action}
          onClose={close}
        />,
        element,
      )
      return element
    },
  }
}

type SmartEntryStart = Pick<SmartEntryOptions, 'initialText' | 'mobileClass'>

export const PE_SCORE_TEXT_UI = publish(
  'PE_SCORE_TEXT_UI',
  createScoreTextUi({
    env: browserEnv,
    pinyin: PE_PINYIN,
    // Asked by name, because the training application has the dialog but no hub.
    binding() {
      const hub = published<{ submissionBinding(): unknown }>('MHUB')
      if (!hub) throw new Error('This page has no connection to a computer')
      return hub.submissionBinding()
    },
  }),
)
