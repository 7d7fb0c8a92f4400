/*
 * Draws the cards of the score analysis page: the honour board, the athletes who improved most,
 * and one card for each athlete and item. The figures come in as props or from the helpers in
 * figures.ts; what is decided here is how a value reads and when a card is left out. The one piece
 * of state is how many series cards are shown.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { classLabel } from '../../../catalogue/class-labels.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { EVENT_UNITS } from '../../../catalogue/sports.ts'
import { eventLabel } from '../../../catalogue/sub-events.ts'
import { directionPendingLabel, isDirectionUnknown, type ScoreSeries } from '../../../records/records-api.ts'
import type { Athlete } from '../../../store/state.ts'
import { TrendColumns } from '../../../widgets/charts/trend-columns.tsx'
import { Icon } from '../../../widgets/icon.tsx'
import { itemWords, progressStars } from './figures.ts'
import type { HonourBoard } from './session.ts'

const CARDS_A_PAGE = 30

/**
 * Takes the key of a main event. Series rows carry an item key instead and get their unit from
 * itemWords.
 */
const unitOf = (event: string) => EVENT_UNITS[event] ?? ''
/**
 * The loose comparison catches null and undefined but lets 0 through, so a result of 0 is
 * formatted as a score and not shown as missing.
 */
const scoreText = (score: number | null | undefined, unit: string, missing = '--') =>
  score == null ? missing : formatScore(score, unit)

/**
 * With both lists empty the card is left out altogether. Runners keep the order they arrive in;
 * the position gives the rank, and the first gets the highlighted trophy.
 */
export function HonourCard({ board: { topRunners, comboRunners } }: { board: HonourBoard }) {
  if (topRunners.length + comboRunners.length === 0) return null
  return (
    <Card title="光荣榜" icon="workspace_premium">
      {topRunners.map(({ name, event, pb }, at) => (
        <div key={at} class="m-row">
          <span class="m-num">{at + 1}</span>
          <Icon name="emoji_events" color={at === 0 ? 'var(--warn-fill)' : 'var(--edge)'} />
          <span class="m-grow">
            <b>{name}</b>
            <small>{eventLabel(event)}</small>
          </span>
          <Badge>{scoreText(pb, unitOf(event))}</Badge>
        </div>
      ))}
      {comboRunners.length > 0 && (
        <ul class="score-analysis-combos">
          {comboRunners.map(({ name, combo }, at) => (
            <li key={at} class="m-row">
              <Icon name="local_fire_department" size={18} color="currentColor" />
              {`${name} ${combo} 连击`}
            </li>
          ))}
        </ul>
      )}
    </Card>
  )
}

export function StarsCard({ athletes }: { athletes: readonly Athlete[] }) {
  // The list is already sorted and cut by progressStars, so the position is the rank. Each gain
  // there is above zero, which is why the badge can put a plus sign in front without checking.
  const stars = progressStars(athletes)
  if (stars.length === 0) return null
  return (
    <Card title="进步之星" icon="trending_up">
      {stars.map(({ athlete: { id, name, event, initialScore, pb }, gain }, at) => (
        <div key={id} class="m-row">
          <span class="m-num">{at + 1}</span>
          <span class="m-grow">
            <b>{name}</b>
            <small>{`${scoreText(initialScore, unitOf(event))}→${scoreText(pb, unitOf(event))}`}</small>
          </span>
          <Badge tone="good">{`+${gain}${unitOf(event)}`}</Badge>
        </div>
      ))}
    </Card>
  )
}

/** One card an athlete and item, thirty at a time. */
export function SeriesCards({ rows }: { rows: readonly ScoreSeries[] }) {
  // Grows by a page at each press and never shrinks while mounted. With 70 rows, 30 are shown and
  // the button says 40 remain; the next press shows 60 with 10 remaining, and the one after shows
  // all and removes the button. A parent that wants to start again at 30 has to change this
  // component's key.
  const [shown, setShown] = useState(CARDS_A_PAGE)
  return (
    <>
      {rows.slice(0, shown).map((row) => (
        <SeriesCard key={`${row.athleteId} ${row.event}`} row={row} />
      ))}
      {rows.length > shown && (
        <Button look="ghost" onPress={() => setShown(shown + CARDS_A_PAGE)}>
          {`加载更多（还有 ${rows.length - shown} 项）`}
        </Button>
      )}
    </>
  )
}

/**
 * Chooses between a trend and a plain sentence by the number of tests. The sentence speaks of
 * exactly one test, which relies on the rows having been filtered to a count above zero, as
 * readSeries does.
 */
function SeriesCard({ row }: { row: ScoreSeries }) {
  const { name, count = 0, best, last, points = [] } = row
  const { label, unit } = itemWords(row.event)
  // Without a known direction, nobody can say whether the smallest or the largest result is the
  // best, so the pending label takes the place of the figure.
  const aside = (
    <span class="score-analysis-best">
      <small class="m-muted">最好成绩</small>
      {isDirectionUnknown(row) ? directionPendingLabel : <b class="m-num">{scoreText(best, unit, '暂无')}</b>}
    </span>
  )
  // A trend needs two points. With a single test the last result is given in words instead.
  return (
    <Card title={name} note={`${classLabel(row)} · ${label} · ${count} 次测试`} aside={aside}>
      {count >= 2 ? (
        <TrendColumns
          points={points.map(({ score }) => score)}
          formatValue={(score) => formatScore(score, unit)}
        />
      ) : (
        <p class="m-muted">{`仅 1 次测试 · ${scoreText(last, unit)}（需≥2 次才显示趋势）`}</p>
      )}
    </Card>
  )
}
