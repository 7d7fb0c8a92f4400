import type { Editor } from './editor.ts'

interface Props {
  editor: Editor
  /** The teacher has left the field with another name in it. */
  onNamed?(): void
}

/** The class of a typed list, and of a file that names none. */
export const ClassNameField = ({ editor, onNamed }: Props) => (
  <label class="editor-field">
    班级名称
    <input
      class="m-input"
      maxLength={50}
      placeholder="例如：五（3）班"
      autocomplete="off"
      value={editor.className.value}
      onInput={({ currentTarget }) => {
        editor.className.value = currentTarget.value
      }}
      onChange={onNamed}
    />
  </label>
)
