/*
 * Lists the first places of the growth ranking as buttons; a click stores the athlete's id in
 * growthAthlete, from which the growth view picks the row to show. The rows must arrive sorted,
 * since the place number is simply the position in the list.
 */
import { scoreWithUnit } from '../formats.ts'
import { useDesk } from '../use-desk.ts'
import { Card } from '../widgets/cards.tsx'
import { Standby } from '../widgets/states.tsx'
import { type GrowthRow, improvementText } from './rows.ts'

const PLACES = 9

/**
 * The pressed button is found by object identity, so shown has to come from the same rows array.
 * An athlete chosen beyond the ninth place leaves no button pressed.
 */
export function RankingCard({ rows, shown }: { rows: readonly GrowthRow[]; shown: GrowthRow | undefined }) {
  const { growth, growthAthlete } = useDesk()
  return (
    <Card title="进步榜" note="按进步率排序；方向未知的单项不冒充进步">
      {rows.length === 0 && <Standby>{growth.value ? '当前项目暂无成长数据' : '正在读取…'}</Standby>}
      <div class="desk-lanes desk-ranking">
        {rows.slice(0, PLACES).map((row, at) => (
          <button
            key={row.athleteId}
            type="button"
            aria-pressed={row === shown}
            onClick={() => {
              growthAthlete.value = row.athleteId
            }}
          >
            <span class="m-num">{at + 1}</span>
            <span class="m-grow">
              <b>{row.name}</b>
              <small>
                {row.className} · {scoreWithUnit(row.last, row.event)}
              </small>
            </span>
            <span class={`m-num ${courseOf(row)}`}>{improvementText(row.improvementPct)}</span>
          </button>
        ))}
      </div>
    </Card>
  )
}

/**
 * Gives the style class for the figure's course. Null is kept apart from zero: no comparison is
 * unknown, while a change of exactly 0 counts as rising.
 */
function courseOf({ improvementPct }: GrowthRow): string {
  if (improvementPct === null) return 'unknown'
  return improvementPct < 0 ? 'falling' : 'rising'
}
