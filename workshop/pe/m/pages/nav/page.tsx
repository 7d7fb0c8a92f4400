/*
 * Shows a sub-page titled after its own address, with a link back to the home page and one on to
 * another page. The sheet is rendered while the `sheetOpen` signal is true, and reading the signal
 * in the render is what makes the page follow it. The navigation module is imported for its
 * effects alone.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import '../../../../../src/kit/ui/page.css'
import { Button } from '../../../../../src/kit/ui/button.tsx'
import { PageHeader } from '../../../../../src/kit/ui/page-header.tsx'
import { Sheet } from '../../../../../src/kit/ui/sheet.tsx'
import '../../../../../src/pe/m/shell/navigation/navigation.ts'
import { PEPageFeedback } from '../../../../../src/pe/m/shell/feedback/page-feedback.ts'

const sheetOpen = signal(false)

/** A page that is opened from the home page, and opens another one. */
function Page() {
  // Cuts everything up to the last slash and a closing `.html`, so /a/class.html becomes 'class'.
  // Without the `g` flag just the first cut would be made.
  const name = location.pathname.replace(/^.*\/|\.html$/g, '')
  // Goes up from the pressed button to the section around it, so the whole card is passed on and
  // not the button.
  const done = ({ currentTarget }: { currentTarget: HTMLElement }) =>
    PEPageFeedback.confirm(currentTarget.closest('section'))
  return (
    <>
      <PageHeader title={name} back={{ href: './index.html?tab=register', label: '返回课堂' }} />
      <main class="m-main">
        <section class="m-block" id="card">
          <div class="m-lanes">
            <p>初一(3)班 · 跳绳</p>
          </div>
          <button type="button" class="m-btn" onClick={done}>
            确认
          </button>
        </section>
        <Button
          onPress={() => {
            sheetOpen.value = true
          }}
        >
          更多
        </Button>
        <a class="m-link" href="todo.html">
          待办
        </a>
      </main>
      {sheetOpen.value && (
        <Sheet
          title="更多"
          onClose={() => {
            sheetOpen.value = false
          }}
        />
      )}
    </>
  )
}

render(<Page />, document.getElementById('page') ?? document.body)
