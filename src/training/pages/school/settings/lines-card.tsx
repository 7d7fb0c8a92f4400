/*
 * Draws two text fields for each test item, for the excellent line and the pass line, grouped in
 * blocks with goalkeeper items apart. Typed text goes into the shared draft as it stands; turning
 * it into numbers is left to saving.
 */
import { useComputed } from '@preact/signals'
import { entryOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { SubEvent } from '../../../catalogue/sub-events.ts'
import { TextField } from '../../../widgets/form/text-field.tsx'
import { type LineTexts, lineBlocks } from './lines.ts'
import type { SettingsSession } from './session.ts'

interface LineProps {
  draft: SettingsSession['lines']
  editor: boolean
}

/**
 * One shared object, so an item without lines yields the same value each time; a fresh object
 * would redraw all such rows on every key press.
 */
const NO_LINES: LineTexts = { excellent: '', pass: '' }

const LINES = [
  ['excellent', '优秀线'],
  ['pass', '达标线'],
] as const

interface CardProps extends LineProps {
  maySave: boolean
  onSave(): void
}

/**
 * `editor` opens the fields and `maySave` only the button, so typing can go on while a save is
 * under way.
 */
export function LinesCard({ draft, editor, maySave, onSave }: CardProps) {
  const row = (item: SubEvent) => <LineRow key={item.key} item={item} draft={draft} editor={editor} />
  return (
    <section class="m-block">
      <SectionHead title="达标线（体测对照）" />
      <p class="m-muted">
        录入/查看成绩时按「优秀线 / 达标线」着色（计时 ≤ 线达标，次数/距离 ≥ 线达标）；留空表示不启用该项
      </p>
      {lineBlocks().map(({ title, items, keeperItems }) => (
        <div key={title} class="m-lanes">
          <h3 class="settings-subhead">{title}</h3>
          {items.map(row)}
          {keeperItems.length > 0 && <h3 class="settings-subhead">门将专项</h3>}
          {keeperItems.map(row)}
        </div>
      ))}
      <Button look="ghost" disabled={!maySave} onPress={onSave}>
        保存达标线
      </Button>
    </section>
  )
}

function LineRow({ item, draft, editor }: LineProps & { item: SubEvent }) {
  // A key press draws this row again, not all sixty.
  const texts = useComputed(() => entryOf(draft.value.value, item.key) ?? NO_LINES)
  // Both texts are written together: typing '12' as the first pass line stores an empty excellent
  // line beside it. Other items keep their objects, so their rows see no change.
  const type = (line: keyof LineTexts, text: string) =>
    draft.edit((all) => ({ ...all, [item.key]: { ...texts.peek(), [line]: text } }))
  return (
    <div class="settings-line">
      <span class="m-grow">
        {item.custom ? `${item.label}⁺` : item.label}
        <small>{item.higherBetter ? `≥达标（${item.unit}）` : `≤达标（${item.unit}）`}</small>
      </span>
      {LINES.map(([line, name]) => (
        <TextField
          key={line}
          bare
          decimal
          label={`${item.label}${name}`}
          placeholder={name}
          value={texts.value[line]}
          disabled={!editor}
          onType={(text) => type(line, text)}
        />
      ))}
    </div>
  )
}
