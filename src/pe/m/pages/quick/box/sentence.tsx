/*
 * Draws the input side of the page: the sentence field, the line that answers it and the preset
 * buttons. They meet in `box`: the field and the presets write `box.sentence`, `box.check` is then
 * called without arguments, and `box.tip` holds the text to show.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { PRESETS, type QuickPreset } from '../../../../quick-command/examples.ts'
import { Section } from '../section.tsx'
import type { Box } from './box.ts'

/** What Safari reports for the Enter that ends a composition, when it no longer says that it composes. */
const COMPOSING_KEY = 229

export function SentenceField({ box }: { box: Box }) {
  const onKeyDown = (event: KeyboardEvent) => {
    // With an input method, Enter may just accept the characters being composed. Such an Enter
    // must not check a half-written sentence.
    if (event.key !== 'Enter' || event.isComposing || event.keyCode === COMPOSING_KEY) return
    event.preventDefault()
    box.check()
  }
  return (
    <Section icon="mic" title="说一句话（语音或文字）">
      <div class="m-row quick-sentence">
        <input
          id="qc-in"
          class="m-input"
          placeholder="例：张三请假两天"
          aria-label="一句话指令输入框"
          autocomplete="off"
          enterkeyhint="done"
          value={box.sentence.value}
          onInput={(event) => {
            box.sentence.value = event.currentTarget.value
          }}
          onKeyDown={onKeyDown}
        />
        <Button id="qc-go" look={box.card.value?.kind === 'confirm' ? 'ghost' : 'main'} onPress={box.check}>
          核对
        </Button>
      </div>
    </Section>
  )
}

/**
 * The status element stays on the page even without a tip, because screen readers announce changes
 * inside a live region that already exists and may miss one inserted together with its text.
 */
export function Tip({ box }: { box: Box }) {
  const tip = box.tip.value
  return (
    <div class={tip ? 'quick-tip speaks' : 'quick-tip'}>
      <p class="m-muted">
        可以输入“12号126次，3号98次”。键盘语音可能联网，请勿口述学生隐私。传到电脑前需确认。
      </p>
      <div id="qc-tip" role="status" aria-live="polite">
        {tip && (
          <div class={`m-strip ${tip.tone}`}>
            <span>{tip.text}</span>
          </div>
        )}
      </div>
    </div>
  )
}

export function Presets({ box }: { box: Box }) {
  const press = (preset: QuickPreset) => {
    // A preset has either an address to go to or a sentence to fill in; the first kind leaves the
    // field untouched.
    if ('href' in preset) return box.go({ address: preset.href })
    // The sentence has to be set before the check, which is given no text of its own.
    box.sentence.value = preset.fill
    box.check()
    document.getElementById('qc-in')?.focus()
  }
  return (
    <Section icon="sports" title="常用动作">
      <div id="qc-presets" class="quick-pair">
        {PRESETS.map((preset) => (
          <button key={preset.id} type="button" class="m-chip" onClick={() => press(preset)}>
            {preset.label}
          </button>
        ))}
      </div>
    </Section>
  )
}
