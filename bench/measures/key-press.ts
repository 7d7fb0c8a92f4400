/*
 * Mounts a keypad and a list of 50 records under one Preact parent and times single presses on it.
 * Preparation renders the page and looks up the key elements once; each run then presses one key,
 * lets Preact render and forces the layout. The typed text lives in the parent, so a press renders
 * both children anew.
 */
import type { CodeMeasure } from '../measure.ts'

const ROWS = 50

/** From a finger on a key until the page is ready to be drawn, where the whole page follows what is typed. */
const keyPress: CodeMeasure = {
  of: `a key press above ${ROWS} rows`,
  limit: { value: 16 },
  async prepare() {
    const [{ h, render }, { useState }, { ScoreKeypad }, { ScoreList }] = await Promise.all([
      import('preact'),
      import('preact/hooks'),
      import('../../src/pe/m/score-entry/input/keypad.tsx'),
      import('../../src/pe/m/score-entry/list/score-list.tsx'),
    ])
    const records = Array.from({ length: ROWS }, (_, at) => ({
      studentUid: `s${at}`,
      name: `李明${at}`,
      raw: String(150 + at),
      unit: '厘米',
      state: 'committed' as const,
    }))
    function Page() {
      const [text, setText] = useState('')
      return [
        h(ScoreKeypad, {
          id: 'result',
          keypadId: 'keys',
          label: '成绩',
          value: text,
          spec: {},
          // A fresh function and a fresh summary on each render keep the children's props from
          // ever being equal to the last ones.
          parse: (typed) => `${typed} 厘米`,
          onInput: setText,
        }),
        h(ScoreList, { records, summary: { entered: text.length } }),
      ]
    }
    render(h(Page, {}), document.body)
    document.querySelector('details')?.setAttribute('open', '')

    // Two digits and two deletions form a cycle: after the leading 1, the text goes 17, 178, 17,
    // 1, so it neither grows with the number of runs nor runs empty.
    const keys = ['7', '8', '⌫', '⌫'].map((key) => document.querySelector(`[data-key="${key}"]`))
    const press = (key: Element | null | undefined) =>
      key?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    press(document.querySelector('[data-key="1"]'))
    let presses = 0
    return {
      async run() {
        press(keys[presses++ % keys.length])
        // Preact renders in a microtask queued by the press; this lets it finish before the layout
        // is read.
        await undefined
        // Reading the height makes the browser compute styles and layout now, within the measured
        // time.
        return document.body.offsetHeight
      },
    }
  },
}

export default keyPress
