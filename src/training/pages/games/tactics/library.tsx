/*
 * Shows a button that opens a sheet of saved tactics, where one can be loaded onto the board or
 * deleted. Opening the sheet starts a load into a slot, and the list shown is what the slot holds,
 * less the tactics deleted here. Both actions go through the board, which may refuse them.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import type { TacticsBoard } from '../../../api/endpoints/tactics.ts'
import { SPORT_LABELS } from '../../../catalogue/sports.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import { type Scope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { createLoadSlot } from '../../../page-kit/slots.ts'
import { useTraining } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import type { Board } from './session.ts'

/** The saved tactics of the board's sport, read whenever their sheet opens. */
export function Library({ scope, board }: { scope: Scope; board: Board }) {
  const { tacticsApi } = useTraining()
  const sport = board.sport.value
  const [open, setOpen] = useState(false)
  const [removed, setRemoved] = useState<readonly TacticsBoard[]>([])
  // Keyed by scope and sport, so a list asked for under one sport is not shown under another.
  const slot = useUntilReplaced(
    (inUse) => createLoadSlot<readonly TacticsBoard[]>(() => inUse() && scope.current()),
    [scope, sport],
  )
  // Only show() starts a load, so a sheet left open over a new slot would have nothing requested
  // for it.
  useLayoutEffect(() => setOpen(false), [slot])
  const { value = [], loading, error } = slot.state.value
  // Deleted ids are filtered out of whatever the slot holds, so a deletion needs no second load to
  // disappear.
  const tactics = value.filter(({ id }) => !removed.some((gone) => gone.id === id))

  function show(): void {
    // Also the retry action, where the sheet is open already and this changes nothing.
    setOpen(true)
    void slot.load(async () => listOf(succeeded(await tacticsApi.list(sport), '战术列表暂未取得').data))
  }

  function take(tactic: TacticsBoard): void {
    // The board ignores a tactic of another sport or a call that is no longer current; the sheet
    // closes either way.
    board.open(tactic)
    setOpen(false)
  }

  async function remove(tactic: TacticsBoard): Promise<void> {
    // Appending to the previous list keeps both entries when two deletions finish close together.
    if (await board.remove(tactic)) setRemoved((before) => [...before, tactic])
  }

  return (
    <>
      <Button look="ghost" onPress={show}>{`我的战术（${tactics.length || ''}）`}</Button>
      {open && (
        <Sheet title={`我的${SPORT_LABELS[sport]}战术`} cancel="关闭" onClose={() => setOpen(false)}>
          {loading && <Wait>加载战术中…</Wait>}
          {error && (
            <RetryStrip onPress={show}>{`${failureText(error, '战术列表加载失败')} · 点此重试`}</RetryStrip>
          )}
          {!loading && !error && tactics.length === 0 && <p class="m-sheet-hint">还没有保存的战术</p>}
          <ul class="m-lanes tactics-list">
            {tactics.map((tactic) => (
              <li key={tactic.id}>
                <button type="button" class="m-row m-grow" onClick={() => take(tactic)}>
                  <span class="m-grow">
                    {tactic.name}
                    <small>{sizeOf(tactic)}</small>
                  </span>
                  <span class="m-btn small ghost">载入</span>
                </button>
                <button type="button" aria-label={`删除${tactic.name}`} onClick={() => remove(tactic)}>
                  <Icon name="close" />
                </button>
              </li>
            ))}
          </ul>
        </Sheet>
      )}
    </>
  )
}

function sizeOf({ data }: TacticsBoard): string {
  // Counts the stored entries unchecked, while readPlay drops those it cannot draw: five players
  // of whom one has no x read as 5 here and appear as 4 on the board.
  const { players, arrows } = fieldsOf(data)
  return `${listOf(players).length} 人 · ${listOf(arrows).length} 条战术线`
}
