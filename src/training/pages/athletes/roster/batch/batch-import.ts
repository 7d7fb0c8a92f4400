/*
 * Turns a pasted list of names into new athletes. The form signal holds the text with the training
 * group and class; a run parses a snapshot of it, asks the coach, sends the rows through the
 * view's write and then interprets the count that comes back. Undefined means that nothing was
 * sent, 0 that the cloud did not confirm, and a larger number is a success.
 */
import { signal } from '@preact/signals'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import type { NewAthlete } from '../../../../api/endpoints/athletes.ts'
import { eventLabel } from '../../../../catalogue/sub-events.ts'
import type { Current } from '../../../../identity/people.ts'
import type { PageServices } from '../../../../page-kit/services.ts'
import { keepBatchPrefs, readBatchPrefs, type Sitting } from '../sitting.ts'
import { importQuestion, parseRoster } from './pasted-lines.ts'

type Deps = Pick<PageServices, 'store' | 'identity' | 'overlays'>

/** A batch has no operation id: sent again after a lost reply, it would be there twice. */
const UNCONFIRMED =
  '导入没有得到云端确认，输入已保留。请先点“刷新名单”核对是否已有这批人，再决定是否重新导入。'

export function createBatchImport({ store, identity, overlays }: Deps, sitting: Sitting) {
  // Group and class start from the stored preferences, the text is empty at first.
  const form = signal({ ...readBatchPrefs(identity.appStorage), text: '' })

  function edit(change: Partial<typeof form.value>): void {
    form.value = { ...form.peek(), ...change }
  }

  /** How many the cloud has created; nothing when the coach did not confirm. */
  async function send(rows: readonly NewAthlete[], screenStands: Current): Promise<number | undefined> {
    const content = importQuestion(rows, store.athletes.peek())
    const agreed = await overlays.confirm({ title: '导入确认', content, confirmText: '确认导入' })
    // The dialog may outlast the screen, so the screen is checked again before anything is sent.
    if (!agreed || !screenStands()) return undefined
    sitting.error.value = ''
    return store.batchAddAthletes(rows)
  }

  async function run(): Promise<void> {
    // All later steps use this snapshot, since the form can be edited while the import runs.
    const sent = form.peek()
    if (!sent.text.trim()) return overlays.toast('请输入数据')
    const rows = parseRoster(sent.text, sent)
    if (rows.length === 0) return overlays.toast('未识别到有效数据')
    const outcome = await sitting.view.peek().write.run((screenStands) => send(rows, screenStands))
    if (outcome?.ok === false) return overlays.toast(failureText(outcome.error, '导入失败'))
    const count = outcome?.value
    // A strict 0, because undefined also arrives here when the coach declined and must not raise
    // the warning.
    if (count === 0) sitting.error.value = UNCONFIRMED
    if (!count) return
    keepBatchPrefs(identity.appStorage, sent)
    // Text typed during the import is kept, and the screen stays open for it. Only an unchanged
    // text is cleared.
    if (form.peek().text === sent.text) {
      edit({ text: '' })
      sitting.show('list')
    }
    overlays.toast(`成功导入 ${count} 名${eventLabel(sent.event)}学生`, 'success')
  }

  return { form, edit, run }
}
