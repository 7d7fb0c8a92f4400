/*
 * Keeps the state of one board in signals around an editor, and saves and deletes tactics through
 * the API. The saved id links the drawing to a stored tactic. Whenever the board comes to stand
 * for something else a generation number rises, and a save compares it with the number it began
 * with before it touches the state. The caller's current() check stops work for an identity that
 * has passed.
 */
import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { TacticsBoard } from '../../../api/endpoints/tactics.ts'
import type { Training } from '../../../create-training.ts'
import type { Current } from '../../../identity/people.ts'
import type { Overlays } from '../../../runtime/overlays/overlays.ts'
import { toldCalls } from '../calls.ts'
import { createEditor, type Editor } from './editor.ts'
import { BOARD_SPORTS, type BoardSport, EMPTY_PLAY, readPlay } from './play.ts'

/** One coach's board, and which saved tactic it stands for. */
export interface Board {
  editor: Editor
  sport: ReadonlySignal<BoardSport>
  name: Signal<string>
  /** The tactic that a save overwrites. */
  savedId: ReadonlySignal<string | undefined>
  saving: ReadonlySignal<boolean>
  pickSport(sport: BoardSport): void
  /** Takes the current team's sport unless the coach has picked one. What is drawn stays. */
  followTeam(teamSport: string | undefined): void
  clear(): void
  open(tactic: TacticsBoard): void
  save(): Promise<void>
  /** The reply to a save under way will be dropped. */
  forgetSave(): void
  /** Whether it is gone from the cloud. */
  remove(tactic: TacticsBoard): Promise<boolean>
}

interface Services extends Pick<Training, 'env' | 'tacticsApi'> {
  overlays: Pick<Overlays, 'toast' | 'confirm'>
}

export function createBoard({ env, tacticsApi, overlays }: Services, current: Current): Board {
  const editor = createEditor(env.clock, overlays)
  const sport = signal<BoardSport>('basketball')
  const name = signal('')
  const savedId = signal<string>()
  const saving = signal(false)
  // Never reset: after one pick by hand, a change of team no longer moves this board's sport.
  let pickedByHand = false
  let generation = 0

  /** From now on the board stands for this tactic, and a save under way has nothing to say about it. */
  function standFor(id: string | undefined): void {
    generation++
    // The save let go will not reset this itself, since its generation no longer matches.
    saving.value = false
    savedId.value = id
  }

  function clear(): void {
    standFor(undefined)
    editor.replace(EMPTY_PLAY)
    name.value = ''
  }

  return {
    editor,
    sport,
    name,
    savedId,
    saving,
    clear,
    // Keeps the id and only raises the generation.
    forgetSave: () => standFor(savedId.peek()),
    pickSport(picked) {
      // Choosing the sport already shown neither clears the board nor counts as a pick by hand.
      if (picked === sport.peek()) return
      pickedByHand = true
      sport.value = picked
      clear()
    },
    followTeam(teamSport) {
      // A team whose sport has no board finds no match, and the board stays as it is.
      const next = BOARD_SPORTS.find((one) => one === teamSport)
      if (pickedByHand || !next || next === sport.peek()) return
      sport.value = next
      // The drawing stays but loses its id, so the next save creates a tactic under the new sport
      // instead of overwriting one of the old.
      standFor(undefined)
    },
    open(tactic) {
      if (!current() || tactic.sport !== sport.peek()) return
      standFor(tactic.id)
      editor.replace(readPlay(tactic.data))
      name.value = tactic.name
    },
    async save() {
      // A second press during a save does nothing.
      if (saving.peek() || !current()) return
      // What is sent is fixed here, before the wait. The name is kept untrimmed, so that
      // surrounding spaces do not look like an edit in the comparison after the reply.
      const [typed, data, id, began] = [name.peek(), editor.play.peek(), savedId.peek(), generation]
      if (typed.trim() === '') return overlays.toast('请给战术起个名字')
      const { send } = toldCalls(overlays, () => current() && generation === began)
      saving.value = true
      const reply = await send(
        tacticsApi.save({ id, sport: sport.peek(), name: typed.trim(), data }),
        '保存未完成，请重试',
      )
      // With a newer generation the flag may belong to another save, which this one must not mark
      // as finished.
      if (generation === began) saving.value = false
      if (!reply) return
      savedId.value = reply.data?.id
      // The play is compared by identity, which works because edits replace it rather than alter
      // it.
      if (name.peek() !== typed || editor.play.peek() !== data)
        overlays.toast('已保存提交时内容，当前修改还未保存')
      else overlays.toast(id ? '已覆盖保存' : '已保存', 'success')
    },
    async remove({ id = '', name: title }) {
      const agreed = await overlays.confirm({
        title: '删除战术',
        content: `确定删除「${title}」吗？`,
        bad: true,
      })
      // The dialog may stay open for long, so the identity is checked again after it and before
      // the request.
      if (
        !agreed ||
        !current() ||
        !(await toldCalls(overlays, current).send(tacticsApi.remove(id), '删除失败'))
      ) {
        return false
      }
      // The drawing stays on the board, and saving it now creates a new tactic.
      if (savedId.peek() === id) savedId.value = undefined
      return true
    },
  }
}
