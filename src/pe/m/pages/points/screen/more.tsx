/*
 * Draws the fold of further actions: a chip for each group that gives it points, a button that
 * spins the wheel, and one that opens the honour board. Group taps and spins go straight to the
 * session, and their effect comes back through its signals. Whether the board is open is the only
 * state kept here.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import type { BoardRow } from '../class/roster.ts'
import type { PointsSession } from '../session.ts'
import { signed } from '../words.ts'

/** Points for a group, the wheel and the honour board. */
export function More({ session }: { session: PointsSession }) {
  const { roster, wheel } = session
  // The board's rows are read only while this is true, so new totals do not redraw the fold while
  // the board is closed.
  const [boardOpen, setBoardOpen] = useState(false)
  // A running wheel disables the group chips and makes its own button busy; the honour board can
  // still be opened.
  const spinning = wheel.spinning.value
  // An empty `group_id` is ruled out before the comparison, or such a group would look chosen
  // whenever `awarded` is empty too.
  return (
    <details class="m-fold">
      <summary>
        <span>
          更多操作<small>（小组加分、抽人、光荣榜）</small>
        </span>
        <Icon name="expand_more" />
      </summary>
      <div class="m-block points-more">
        <h3>小组加分</h3>
        <p class="m-muted">
          {roster.groups.length > 0
            ? '每组按当前规则记一笔，与人数无关；组员个人积分不变。'
            : '这个班还没分组：在电脑「宠物积分 → 经典版 → 小组」里分好组，这里就能给小组加分。'}
        </p>
        <div class="points-groups">
          {roster.groups.map((group) => (
            <Chip
              key={group.group_id}
              chosen={group.group_id !== '' && session.awarded.value === group.group_id}
              disabled={spinning}
              onPress={() => session.assignGroup(group)}
            >
              {group.name || '组'}
            </Chip>
          ))}
        </div>
        <div class="m-row">
          <Button look="ghost" icon="casino" busy={spinning} onPress={wheel.spin}>
            抽人
          </Button>
          <Button look="ghost" icon="emoji_events" onPress={() => setBoardOpen(true)}>
            光荣榜
          </Button>
        </div>
      </div>
      {boardOpen && <Board rows={roster.board.value} onClose={() => setBoardOpen(false)} />}
    </details>
  )
}

/**
 * Neither sorts nor cuts: the rows must arrive in order and already limited to the ten that the
 * title names. The rank is the position plus one, so two rows with equal totals still get
 * successive ranks.
 */
function Board({ rows, onClose }: { rows: readonly BoardRow[]; onClose(): void }) {
  // Rows carry no id and hold no state of their own, so their position serves as key.
  return (
    <Sheet title="光荣榜 · 累计净分前 10" cancel="关闭" onClose={onClose}>
      {rows.length === 0 && <EmptyState icon="emoji_events" title="电脑端这个班还没有积分流水" />}
      <ol class="m-lanes points-board">
        {rows.map(({ name, n, total }, at) => (
          <li key={at}>
            <span class="m-muted">第 {at + 1} 名</span>
            <span class="m-grow">
              <b>{name}</b>
              <small>被记 {n} 次</small>
            </span>
            <span class="m-num">{signed(total)}</span>
          </li>
        ))}
      </ol>
    </Sheet>
  )
}
