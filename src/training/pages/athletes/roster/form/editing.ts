/*
 * Opens an athlete for editing from a freshly read cloud row and sends back the differences from
 * that row. A save runs through `saveOver`, which checks the fields and builds the patch, and then
 * `send`, which passes it on with the version of the row last seen. A stale answer fills
 * `conflict`; from there the coach either takes the newer row with `adopt` or sends again with
 * `overwrite`. `open` has to succeed before a save, since the patch is measured against `base`.
 */
import { signal } from '@preact/signals'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import { type AthleteDto, type AthletePatch, athleteVersionOf } from '../../../../api/endpoints/athletes.ts'
import type { Current } from '../../../../identity/people.ts'
import { waitWhile } from '../../../../page-kit/changes.ts'
import type { PageServices } from '../../../../page-kit/services.ts'
import { createWriteSlot } from '../../../../page-kit/slots.ts'
import type { Athlete } from '../../../../store/state.ts'
import type { Sitting } from '../sitting.ts'
import type { AthleteForm } from './athlete-form.ts'
import { EMPTY_FIELDS, fieldsOfRow, patchOf, refusalOf } from './rules.ts'

type Deps = Pick<PageServices, 'athletesApi' | 'overlays'>

/** Changes an athlete, and never over another device's change without the coach's word. */
export function createEditing({ athletesApi, overlays }: Deps, sitting: Sitting, form: AthleteForm) {
  const { notices } = sitting
  const opening = createWriteSlot(sitting.current)
  /** The cloud's row that the form was filled from. */
  let base: AthleteDto | undefined
  /** `theirs` is null when the newer row could not be read. */
  const conflict = signal<{ theirs: AthleteDto | null }>()

  function startFrom(row: AthleteDto): void {
    base = row
    conflict.value = undefined
    sitting.error.value = ''
    form.edit(fieldsOfRow(row))
  }

  // Gives undefined when the athlete is not in the cloud's list, and `open` then leaves the coach
  // where they are. A failed read throws instead, so it is not mistaken for a deletion.
  async function readRow(athlete: Athlete): Promise<AthleteDto | undefined> {
    const { success, data } = await athletesApi.list()
    if (!success || !Array.isArray(data)) throw new Error('读取失败')
    const row = data.find(({ id }) => id === athlete.id)
    if (row || !sitting.current()) return row
    // Marked before the reload, so that comparing the new list does not announce the same loss a
    // second time.
    notices.expected.add(athlete.id)
    await notices.explain([athlete])
    await sitting.reload()
    return undefined
  }

  async function open(athlete: Athlete): Promise<void> {
    const outcome = await opening.run(() => overlays.loading('读取最新资料', readRow(athlete)))
    if (outcome?.ok === false) {
      overlays.toast(`读取最新资料失败，暂不能编辑：${failureText(outcome.error, '读取失败')}`)
    } else if (outcome?.value) {
      startFrom(outcome.value)
      sitting.show('edit')
    }
  }

  async function send(
    row: AthleteDto,
    patch: AthletePatch,
    version: number | undefined,
    formStands: Current,
  ) {
    const wait = waitWhile(formStands)
    const sent = form.typed.peek()
    const update = await wait(athletesApi.updateChecked(row.id, patch, version))
    conflict.value = update.status === 'stale' ? { theirs: update.current } : undefined
    if (update.status === 'stale') return
    if (update.status === 'removed') return leaveRemoved(row)
    await wait(sitting.reload())
    overlays.toast('已保存', 'success')
    // Text typed during the save must not be lost: if 13.5 was sent and 13.2 typed meanwhile, the
    // objects differ and the form stays open as it is.
    if (form.typed.peek() !== sent) return
    form.edit(EMPTY_FIELDS)
    sitting.show('list')
  }

  function leaveRemoved({ id, name }: AthleteDto): void {
    notices.expected.add(id)
    notices.add(`${name} 已在云端被删除（不可恢复）。没有自动重建，本机已有的成绩和历史也没有被删除。`)
    sitting.show('list')
    void sitting.reload()
  }

  /** Over the version that was opened, or over a newer one that the coach has seen. */
  async function saveOver(seen: AthleteDto | undefined): Promise<void> {
    // The patch is built from the opened row even when overwriting; `seen` supplies just the
    // version. If the coach changed the score and another device the name, the overwrite sends the
    // score alone and leaves the new name.
    const row = base
    if (!row) return overlays.toast('没有读到这位学员的最新资料，请返回重新打开')
    const refusal = refusalOf(form.typed.peek())
    if (refusal) return overlays.toast(refusal)
    const patch = patchOf(row, form.typed.peek(), sitting.classes.peek())
    if (Object.keys(patch).length === 0) return overlays.toast('没有修改')
    sitting.error.value = ''
    const { write } = sitting.view.peek()
    const outcome = await write.run((formStands) => send(row, patch, athleteVersionOf(seen), formStands))
    if (outcome?.ok === false) form.reportFailure(sitting, outcome.error)
  }

  return { conflict, open, save: () => saveOver(base), overwrite: saveOver, adopt: startFrom }
}
