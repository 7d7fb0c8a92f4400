/*
 * Holds at most one open question in a module-level signal: `ask` fills it, `Question` redraws
 * from it, and either button or closing the dialog settles the promise.
 */
import { signal } from '@preact/signals'
import { Button } from '../../../../kit/ui/button.tsx'
import { Dialog } from '../../../../kit/ui/dialog.tsx'

const asked = signal<{ text: string; answer: (yes: boolean) => void }>()

/** Asks the teacher for a yes or a no. */
export function ask(text: string): Promise<boolean> {
  return new Promise((resolve) => {
    // A question still open is answered no first; done later, its `answer` would clear the new
    // one.
    asked.value?.answer(false)
    asked.value = {
      text,
      answer(yes) {
        asked.value = undefined
        resolve(yes)
      },
    }
  })
}

/** Where questions appear; once in the page. */
export function Question() {
  if (!asked.value) return null
  const { text, answer } = asked.value
  return (
    <Dialog title="请确认" onClose={() => answer(false)}>
      <p>{text}</p>
      <Button onPress={() => answer(true)}>确定</Button>
      <Button look="ghost" onPress={() => answer(false)}>
        取消
      </Button>
    </Dialog>
  )
}
