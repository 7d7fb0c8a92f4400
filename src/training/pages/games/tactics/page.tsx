/*
 * Assembles the tactics page around one board object, which the sport chips, the drawing surface,
 * the tools, the save form and the saved list share. The board lives as long as the identity does,
 * while layout effects tell it of a new scope or team. The components below keep no copy of its
 * state: they read its signals and call its methods.
 */
import { useLayoutEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useNewest } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { PageHead } from '../../../widgets/page-head.tsx'
import { SportChips } from '../../../widgets/sport-chips.tsx'
import { Switch } from '../../../widgets/switch.tsx'
import { Library } from './library.tsx'
import { BOARD_SPORTS } from './play.ts'
import { type Board, createBoard } from './session.ts'
import { Surface } from './surface.tsx'
import '../../../../kit/ui/controls/field.css'
import './tactics.css'

/**
 * The literal keys let a picked option be assigned straight to the editor's tool signal.
 */
const TOOLS = [
  { key: 'move', label: '移动' },
  { key: 'arrow', label: '箭头' },
  { key: 'erase', label: '擦除' },
] as const

export function TacticsBoard() {
  useRequireAuth()
  const services = useTraining()
  const scope = useSchoolScope()
  const team = services.store.currentTeam.value
  // What is drawn belongs to the coach and the school, and outlasts their token.
  const newest = useNewest(scope)
  // Depends on the identity alone, so a new scope for the same identity keeps the drawing. The
  // guard looks up the newest scope at each call; holding the scope of the first render would make
  // the board refuse work once that one is replaced.
  const board = useUntilReplaced(
    (inUse) => createBoard(services, () => inUse() && newest.current.current()),
    [scope.identity],
  )
  // When the scope changes, a save begun under the former one is let go and the button is freed.
  // The drawing and the saved id stay.
  useLayoutEffect(board.forgetSave, [board, scope])
  // A new board starts with basketball, so the run after mounting is what gives it the team's
  // sport.
  useLayoutEffect(() => board.followTeam(team?.sport), [board, team?.id, team?.sport])

  return (
    <div class="m-main tactics">
      <PageHead label="TACTICS" title="战术板">
        <SportChips sports={BOARD_SPORTS} chosen={board.sport.value} onChoose={board.pickSport} />
      </PageHead>
      <Surface board={board} />
      <Tools board={board} />
      <SaveCard board={board} />
      <Library scope={scope} board={board} />
    </div>
  )
}

function Tools({ board }: { board: Board }) {
  const { editor } = board
  const { tool, dashed } = editor
  // Each label is both the button's text and its key, so labels must differ. The buttons appear in
  // the order written here.
  const actions = {
    本队: () => editor.addPlayer('A'),
    对手: () => editor.addPlayer('B'),
    删选中: editor.removeSelected,
    清箭头: editor.clearArrows,
    // The sport is read at the press, so the formation is that of the board as it is then.
    预设阵型: () => editor.setFormation(board.sport.peek()),
    清空: board.clear,
  }
  return (
    <>
      <div class="tactics-row">
        <Switch options={TOOLS} chosen={tool.value} onChoose={(picked) => (tool.value = picked)} />
        <Chip chosen={dashed.value} onPress={() => (dashed.value = !dashed.value)}>
          {dashed.value ? '虚线' : '实线'}
        </Chip>
      </div>
      <div class="tactics-actions">
        {Object.entries(actions).map(([label, act]) => (
          <Button key={label} look="small ghost" onPress={act}>
            {label}
          </Button>
        ))}
      </div>
    </>
  )
}

function SaveCard({ board: { name, savedId, saving, save } }: { board: Board }) {
  // The saved id alone decides the wording: without one a save creates a tactic, with one it
  // replaces that tactic. While a save runs, its own label takes precedence over both.
  const overwrites = savedId.value !== undefined
  return (
    <section class="m-block">
      <input
        class="m-input"
        aria-label="战术名"
        placeholder="战术名（如：底线球战术 / 右路进攻）"
        maxLength={60}
        value={name.value}
        onInput={(event) => (name.value = event.currentTarget.value)}
      />
      <Button busy={saving.value} onPress={save}>
        {saving.value ? '保存中' : overwrites ? '覆盖保存' : '保存'}
      </Button>
      <p class="m-muted">
        {overwrites
          ? '当前编辑已保存的战术（覆盖保存）'
          : '移动=拖球员布位；箭头=拖一条战术线（实线跑动/虚线掩护）；擦除=点线删除'}
      </p>
    </section>
  )
}
