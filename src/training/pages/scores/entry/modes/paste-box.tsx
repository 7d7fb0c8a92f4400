/*
 * Edits the pasted list as plain text in the draft, where the import and the search for unsaved
 * scores find it; nothing is parsed or sent while the coach types.
 */
import type { Entry } from '../session.ts'

export function PasteBox({ entry: { place, draft } }: { entry: Entry }) {
  const { label, unit, inputType } = place.item
  return (
    <label class="m-block">
      <span class="m-muted">
        {`每行「姓名 成绩」，${label}单位=${unit}${inputType === 'time' ? '（1分05秒 填 65）' : ''}`}
      </span>
      <textarea
        class="m-input"
        rows={8}
        placeholder={'王小明 13.5\n赵小刚 14.2\n李华 12.9'}
        value={draft.pasteText.value}
        onInput={({ currentTarget }) => draft.edit({ pasteText: currentTarget.value })}
      />
    </label>
  )
}
