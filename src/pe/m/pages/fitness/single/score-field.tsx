import { ScoreKeypad } from '../../../score-entry/input/keypad.tsx'
import type { ItemProps } from '../item-test.ts'
import { keysFor, previewOf } from './values.ts'

/** The field and its keys. A key that is pressed draws nothing but these. */
export function ScoreField({ item: { desk, sheet, entry } }: ItemProps) {
  return (
    <ScoreKeypad
      id="manual"
      keypadId="fitness-keypad"
      label="手动输入成绩"
      value={entry.text.value}
      spec={keysFor(sheet.project)}
      disabled={desk.test.pupils.length === 0 || desk.life.ended.value !== ''}
      parse={(text) => previewOf(text, sheet.project)}
      revealSave="#lapbtn"
      onInput={entry.type}
    />
  )
}

/** Brings the keys and the button under them into view; nothing moves where they can be seen. */
export function revealEntry(): void {
  for (const id of ['single-summary', 'lapbtn'])
    document.getElementById(id)?.scrollIntoView({ block: 'nearest' })
  document.getElementById('manual')?.focus({ preventScroll: true })
}
