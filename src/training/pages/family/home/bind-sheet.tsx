/*
 * A sheet for binding another child, by invitation code or, unfolded on request, by name and
 * class. The typed text lives in this component, which returns nothing while closed, so its parent
 * has to keep it mounted for the text to stay. Both ways send through actions, and only a truthy
 * answer clears the input and closes the sheet.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import { CodeField } from './code-field.tsx'
import type { FamilyActions } from './session.ts'

interface BindSheetProps {
  /** What was typed stays while it is closed. */
  open: boolean
  busy: boolean
  actions: FamilyActions
  onClose: () => void
}

const NO_NAME = { className: '', name: '' }

export function BindSheet({ open, busy, actions, onClose }: BindSheetProps) {
  const [code, setCode] = useState('')
  const [form, setForm] = useState(NO_NAME)
  const [byName, setByName] = useState(false)
  // Folds the part for names whenever the sheet opens or closes, before the browser paints. It
  // stands above the early return because hooks must run in the same order on each render.
  useLayoutEffect(() => setByName(false), [open])
  if (!open) return null

  async function sendCode(): Promise<void> {
    if (!(await actions.addChildByCode(code))) return
    // Clears only the code that was sent; one typed while the request was on its way stays.
    setCode((now) => (now === code ? '' : now))
    onClose()
  }

  async function sendName(): Promise<void> {
    if (!(await actions.doBindByName(form.name, form.className))) return
    // Compares objects, not texts. Each input event makes a new form, so any typing during the
    // request keeps the form.
    setForm((now) => (now === form ? NO_NAME : now))
    onClose()
  }

  // Called as a function rather than used as a component. A component defined in here would be a
  // new one on each render, and its input would lose focus while typing.
  const field = (member: keyof typeof form, label: string) => (
    <input
      class="m-input"
      aria-label={label}
      placeholder={label}
      value={form[member]}
      onInput={({ currentTarget }) => setForm({ ...form, [member]: currentTarget.value })}
    />
  )

  return (
    <Sheet title="绑定其他孩子" onClose={onClose}>
      <div class="m-block parent-sheet">
        <p class="m-muted">输入教练给的 6 位邀请码，一码对应一个孩子</p>
        <CodeField code={code} onType={setCode} />
        <Button busy={busy} disabled={busy} onPress={sendCode}>
          绑定
        </Button>
        <button type="button" class="parent-words" aria-expanded={byName} onClick={() => setByName(!byName)}>
          {`${byName ? '▾' : '▸'} 没有邀请码？按孩子姓名绑定（需教练审批）`}
        </button>
        {byName && (
          <>
            {field('className', '班级（选填，如 初一(1)班）')}
            {field('name', '孩子姓名')}
            <Button look="ghost" disabled={busy} onPress={sendName}>
              提交（等待教练审批）
            </Button>
          </>
        )}
      </div>
    </Sheet>
  )
}
