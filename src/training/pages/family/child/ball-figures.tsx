/*
 * Shows how a child did in ball games: a block for each season, then the recent matches.
 * BallFigures decides what appears and hands each season to Season and each match to MatchRow,
 * which gets its names and score from ownTeamFirst. Codes for sports and results are looked up in
 * small tables, with a fallback for those not listed.
 */
import { entryOf, listOf } from '../../../../kit/plain-data.ts'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge, type BadgeProps } from '../../../../kit/ui/status/badge.tsx'
import type { BallStats, ChildMatch, ChildSeason } from '../../../api/endpoints/child-report.ts'
import { Counts } from '../../../widgets/counts.tsx'
import { ownTeamFirst } from './figures.ts'

/**
 * A sport missing here is headed by its raw code instead.
 */
const BALL_SPORTS = { basketball: '篮球', football: '足球' }
/**
 * Also the fallback for results: whatever is neither W nor L is shown as a draw.
 */
const DRAW: BadgeProps = { children: '平', tone: 'neutral' }
const RESULTS: Record<string, BadgeProps> = { W: { children: '胜' }, L: { children: '负', tone: 'bad' } }

/** Nothing for a child who has not played this season. */
export function BallFigures({ stats }: { stats: BallStats }) {
  const [seasons, matches] = [listOf(stats.season), listOf(stats.recentMatches)]
  // Checked before the matches, so without a season the recent matches are not shown either.
  if (seasons.length === 0) return null
  return (
    <>
      {seasons.map((season) => (
        <Season
          key={season.sport}
          season={season}
          shots={season.sport === 'basketball' ? stats.shots : undefined}
        />
      ))}
      {matches.length > 0 && (
        <section class="m-block">
          <SectionHead title="最近比赛" />
          <div class="m-lanes">
            {matches.map((match) => (
              <MatchRow key={match.id} match={match} />
            ))}
          </div>
        </section>
      )}
    </>
  )
}

/**
 * Shots are passed in for basketball only, and the row needs at least one attempt, so 0/0 is not
 * shown. A missing percentage is left out, but a percentage of 0 is still printed. Playing time is
 * rounded to whole minutes: 1530 seconds are 25.5 minutes and read 26.
 */
const Season = ({ season, shots }: { season: ChildSeason; shots: BallStats['shots'] }) => (
  <section class="m-block">
    <SectionHead title={`${entryOf(BALL_SPORTS, season.sport) ?? season.sport}赛季数据`} />
    <Counts
      counts={[
        { label: '出场', value: season.played },
        { label: '场均得分', value: season.avgPoints },
        { label: '出场分钟', value: Math.round(season.playSeconds / 60) },
      ]}
    />
    <p class="m-row child-totals">
      {season.totals.map(({ key, label, value }) => (
        <Badge key={key} tone="neutral">{`${label} ${value}`}</Badge>
      ))}
    </p>
    {shots && shots.att > 0 && (
      <div class="m-lanes">
        <ListRow icon="sports_basketball" title="投篮热区">
          <b>{`${shots.made}/${shots.att} 命中${shots.pct == null ? '' : ` ${shots.pct}%`}`}</b>
        </ListRow>
      </div>
    )}
  </section>
)

function MatchRow({ match }: { match: ChildMatch }) {
  const { result, date, league, myPoints } = match
  // Names and score come from one call so that both start with the child's own side. Reordering
  // one alone would credit the points to the wrong team.
  const { teams, score } = ownTeamFirst(match)
  return (
    <div>
      <Badge {...(entryOf(RESULTS, result) ?? DRAW)} />
      <span class="m-grow">
        {teams}
        <small>{league ? `${date} · ${league}` : date}</small>
      </span>
      <span class="m-num">{score}</span>
      {myPoints > 0 && <small>{`得${myPoints}`}</small>}
    </div>
  )
}
