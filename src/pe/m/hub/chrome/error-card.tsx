/*
 * Replaces an element's content with an alert that shows the error's text, a hint if its flags
 * call for one, a reload button and a link back.
 */
import { render } from 'preact'
import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { errorFlags } from '../hub-error.ts'

/** Makes handlers that put a failure in place of a page's content, with the ways to go on. */
export function createErrorCard(env: Pick<Env, 'page'>) {
  // The element is bound first, so the handler that comes back can be given straight to a
  // promise's `catch`.
  return (element?: Element | null) =>
    (error: unknown): void => {
      if (!element) return
      const card = element.ownerDocument.createElement('div')
      card.className = 'm-authfail'
      card.setAttribute('role', 'alert')
      const hint = hintFor(error)
      render(
        <>
          <h2>{errorText(error, '连接失败')}</h2>
          {hint && <p>{hint}</p>}
          <Button onPress={() => env.page.reload()}>重新检查</Button>
          <a class="m-btn ghost m-back" href="index.html">
            返回
          </a>
        </>,
        card,
      )
      // The card is rendered before it goes in, so the old content stays until then.
      element.replaceChildren(card)
    }
}

function hintFor(error: unknown): string {
  // The first flag that is set decides; with none, the empty hint leaves out its paragraph.
  const { auth, ownerMismatch, computerAccountRequired } = errorFlags(error)
  if (auth) return '电脑连接可能已过期，请先核对原电脑的待传记录，再重新配对。'
  if (ownerMismatch) return '请核对电脑与手机登录的教师账号和学校。'
  return computerAccountRequired ? '请先在电脑端登录教师账号并选择学校。' : ''
}
