import { signal } from '@preact/signals'
import { Button } from '../controls/button.tsx'
import { Dialog } from './dialog.tsx'

const asked = signal<{ text: string; choice: boolean; answer: (yes: boolean) => void }>()

/** Asks the teacher for a yes or a no. */
export const ask = (text: string): Promise<boolean> => show(text, true)

/** Says something that the teacher must not miss; resolves when it was read. */
export async function tell(text: string): Promise<void> {
  await show(text, false)
}

function show(text: string, choice: boolean): Promise<boolean> {
  return new Promise((resolve) => {
    asked.value?.answer(false)
    asked.value = {
      text,
      choice,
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
  const { text, choice, answer } = asked.value
  return (
    <Dialog title={choice ? '请确认' : '提示'} onClose={() => answer(false)}>
      <p>{text}</p>
      <Button onPress={() => answer(true)}>{choice ? '确定' : '知道了'}</Button>
      {choice && (
        <Button look="ghost" onPress={() => answer(false)}>
          取消
        </Button>
      )}
    </Dialog>
  )
}
