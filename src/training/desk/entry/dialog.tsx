/*
 * Draws the form for one batch of scores and passes what the teacher does on to `entry`, which
 * holds the state. Typing goes there field by field, and the footer saves, starts over or leaves.
 * Once a save has ended with an unknown outcome, `retained` is set: the fields are locked, and the
 * footer offers to send the same rows again, to give them up, or to look at them in the sync view.
 */
import { useTraining } from '../../use-training.ts'
import { optionWithUnit, scoreWithUnit, subEventName, unitOf } from '../formats.ts'
import { latestScores } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Figure } from '../widgets/cards.tsx'
import { Modal } from '../widgets/modal.tsx'
import { DeskSelect } from '../widgets/select.tsx'
import { Failure } from '../widgets/states.tsx'
import { Person, Table } from '../widgets/table.tsx'

export function EntryDialog() {
  const { entry, team, today, records } = useDesk()
  const { subEvent, inputs, error, retained } = entry.state.value
  // A retry sends the retained rows and does not read the inputs, so a change made meanwhile would
  // be shown but never sent.
  const locked = entry.saving.value || retained !== undefined
  // Until the records have loaded the list is empty, and the column of last scores shows dashes.
  const latest = latestScores(records.value ?? [], subEvent)
  return (
    <Modal
      title="批量录入成绩"
      subtitle={`${team.name || '当前队伍'} · ${subEvent ? subEventName(subEvent) : '选择项目'} · 日期 ${today}`}
      width="900px"
      onClose={entry.close}
      holdsWork
      footer={<Footer />}
    >
      <div class="desk-toolbar">
        <DeskSelect
          label="录入项目"
          value={subEvent}
          options={team.subEvents.map(optionWithUnit)}
          disabled={locked}
          onChange={entry.chooseSubEvent}
        />
        <p class="desk-hint">只填有成绩的队员；空行不提交。提交失败时输入和提交编号都会保留。</p>
      </div>
      <Failure text={error} />
      <Table kind="entry" heads={['队员', '班级', '上次成绩', '本次成绩']}>
        {team.roster.map(({ id, name, className }) => (
          <label key={id}>
            <Person name={name} />
            <span>{className}</span>
            <Figure>{scoreWithUnit(latest.get(id), subEvent)}</Figure>
            <input
              class="m-input"
              inputMode="decimal"
              autocomplete="off"
              aria-label={`${name} 本次成绩`}
              placeholder={subEvent ? `单位：${unitOf(subEvent)}` : '先选项目'}
              value={inputs.get(id) ?? ''}
              disabled={locked}
              onInput={({ currentTarget }) => entry.type(id, currentTarget.value)}
              onKeyDown={moveInColumn}
            />
          </label>
        ))}
      </Table>
    </Modal>
  )
}

function Footer() {
  const { overlays } = useTraining()
  const { entry, team, records, growth, queue, openPage, say } = useDesk()
  const { retained } = entry.state.value
  const saving = entry.saving.value

  async function save(): Promise<void> {
    const saved = await entry.submit(team)
    // Comes before the check of the result, because a failed save can also leave something in the
    // outbox.
    queue.reload()
    // Undefined means that the cloud has confirmed nothing. The dialog then stays open with its
    // inputs, and there are no new records to fetch.
    if (!saved) return
    say(`已保存 ${saved} 条成绩`, 'success')
    await Promise.all([records.reload(), growth.reload()])
  }

  async function startOver(): Promise<void> {
    const content = '重新填写会放弃上次未确认的输入；原待确认提交仍保留在同步中心，需另外核对。继续？'
    if (await overlays.confirm({ title: '重新填写', content })) entry.startOver()
  }

  function leave(): void {
    // Closing only hides the form. The retained rows stay in its state, so the next opening offers
    // the same retry.
    entry.close()
    if (retained) openPage('sync')
  }

  const saveLabel = retained ? '原样重试' : '保存成绩'
  return (
    <>
      {retained && <DeskButton kind="ghost" label="重新填写" disabled={saving} onClick={startOver} />}
      <DeskButton label={retained ? '稍后核对' : '取消'} disabled={saving} onClick={leave} />
      <DeskButton kind="primary" label={saving ? '保存中…' : saveLabel} disabled={saving} onClick={save} />
    </>
  )
}

/** As in a spreadsheet: Enter and the arrows go from one athlete's field to the next. */
function moveInColumn(event: KeyboardEvent & { currentTarget: HTMLInputElement }): void {
  // While an input method is composing, Enter accepts the characters and must not move the focus.
  if (event.isComposing || !['Enter', 'ArrowDown', 'ArrowUp'].includes(event.key)) return
  event.preventDefault()
  // Relies on the markup above: the input is a direct child of its row's label, and the rows are
  // siblings. Where the neighbour is missing or holds no input, the focus stays where it is.
  const row = event.currentTarget.parentElement
  const next = event.key === 'ArrowUp' ? row?.previousElementSibling : row?.nextElementSibling
  next?.querySelector('input')?.focus()
}
