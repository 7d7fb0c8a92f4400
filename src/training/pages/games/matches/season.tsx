/*
 * Shows the season below the matches: `Season` gives one player's totals as a radar and a row of
 * figures, and `LeagueTable` gives the school's record in each league. Both only display what they
 * are handed and render nothing for an empty list, so the page can place them side by side without
 * asking which kind of match is chosen.
 */
import { useState } from 'preact/hooks'
import { entryOf } from '../../../../kit/plain-data.ts'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { LeagueRecord, SeasonPlayer } from '../../../api/endpoints/matches.ts'
import type { SportKey } from '../../../catalogue/sports.ts'
import { Figures } from '../figures.tsx'
import { statLabel } from '../stat-labels.ts'
import { RadarChart } from './radar-chart.tsx'

/**
 * Limits the chips only; players beyond the twelfth cannot be picked here.
 */
const MOST_CHIPS = 12

/**
 * The order is the order of the axes, clockwise from the top. A sport without an entry gets a line
 * of text instead of a radar, and an entry needs at least three keys for `RadarChart` to draw it.
 */
const RADAR_STAT_KEYS: Partial<Record<SportKey, readonly string[]>> = {
  basketball: ['pts2', 'pts3', 'reb', 'ast', 'stl', 'blk'],
  football: ['goal', 'shot', 'sot', 'tackle', 'pass', 'save'],
  volleyball: ['point', 'ace', 'block', 'dig', 'error'],
  table_tennis: ['point', 'ace', 'attack', 'error'],
  tennis: ['point', 'ace', 'winner', 'unforced_error'],
}

export function Season({ sport, players }: { sport: SportKey; players: readonly SeasonPlayer[] }) {
  const [picked, pick] = useState<SeasonPlayer>()
  // The pick is compared by reference, so once the list holds other objects, as after a change of
  // sport, the first player is shown again.
  const player = players.find((one) => one === picked) ?? players[0]
  if (!player) return null
  // A total that is missing counts as 0. No `max` is given, so the shape compares a player's
  // figures with that player's own largest, not with other players.
  const axes = RADAR_STAT_KEYS[sport]?.map((key) => ({
    label: statLabel(key),
    value: entryOf(player.totals, key) ?? 0,
  }))
  // The time on court is told in whole minutes: 1530 seconds are 25.5 minutes and appear as 26'.
  return (
    <section class="m-block">
      <SectionHead title="赛季统计" />
      <ChipRail label="球员">
        {players.slice(0, MOST_CHIPS).map((one) => (
          <Chip key={one.athleteId} chosen={one === player} onPress={() => pick(one)}>
            {one.name}
          </Chip>
        ))}
      </ChipRail>
      {axes ? (
        <RadarChart axes={axes} />
      ) : (
        <p class="m-muted">田径与三跳首发只记录名单和终比分，不生成个人技术雷达。</p>
      )}
      <Figures
        figures={{
          总得分: player.points,
          场均: player.avgPoints,
          场次: player.played,
          总出场: `${Math.round(player.playSeconds / 60)}'`,
        }}
      />
    </section>
  )
}

/**
 * The title states the points rule, but the points are shown as received and are not worked out
 * here.
 */
export function LeagueTable({ leagues }: { leagues: readonly LeagueRecord[] }) {
  if (leagues.length === 0) return null
  return (
    <section class="m-block">
      <SectionHead title="战绩榜（胜3分/平1分）" />
      <div class="m-lanes">
        {leagues.map(({ league, points, played, w, d, l, gf, ga }) => (
          <ListRow key={league} title={league} note={`${played} 场 · ${w}胜 ${d}平 ${l}负 · 进${gf} 失${ga}`}>
            <span>
              <span class="m-num">{points}</span> 分
            </span>
          </ListRow>
        ))}
      </div>
    </section>
  )
}
