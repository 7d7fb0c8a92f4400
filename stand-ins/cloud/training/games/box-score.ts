/*
 * Works out match figures from stored rows whenever they are asked for, keeping no totals of its
 * own. playersOf joins a match's members to its events and turns stat keys into counts and points;
 * boxScore adds these up by side, seasonPlayers by athlete. leagueTable builds on boxScore, taking
 * its displayed scores and result. STATS decides both which keys a sport offers and what they are
 * worth, so a change there also changes the figures of past matches.
 */
import { sumOf } from '../../../../src/kit/numbers.ts'
import { matchCapability } from '../../../../src/training/catalogue/match-capability.ts'
import type { SportKey } from '../../../../src/training/catalogue/sports.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { athletes } from '../tables.ts'
import { type Match, matchEvents, matches, matchMembers } from './tables.ts'

type Counts = Record<string, number>

/** Sample rules: the keys of each sport in the order of its buttons, and the points that each is worth. */
const STATS: Partial<Record<SportKey, Counts>> = {
  basketball: { pts2: 2, pts3: 3, ft: 1, reb: 0, ast: 0, stl: 0, blk: 0, to: 0 },
  football: { goal: 1, shot: 0, sot: 0, tackle: 0, pass: 0, save: 0 },
  volleyball: { point: 1, ace: 1, block: 1, dig: 0, error: 0 },
  table_tennis: { point: 1, ace: 1, attack: 0, error: 0 },
  tennis: { point: 1, ace: 1, winner: 0, unforced_error: 0 },
}

/**
 * A sport without team stats, or with none listed, gives an empty list, and the events route then
 * refuses every key.
 */
export const statKeysOf = (sport: SportKey): string[] =>
  matchCapability(sport).teamStats ? Object.keys(STATS[sport] ?? {}) : []

/** The match with its players and every figure that follows from its events. */
export function boxScore(school: SchoolDb, match: Match) {
  const members = playersOf(school, match)
  const scoreOf = (side: string) =>
    sumOf(members.filter((one) => one.side === side).map(({ points }) => points))
  const [scoreA, scoreB] = [scoreOf('A'), scoreOf('B')]
  // An entered final score wins over the summed points, even when it is 0: with 12 points summed
  // and a final 0, scoreA is 12 and displayScoreA 0. The result follows the displayed pair.
  const displayScoreA = match.finalScoreA ?? scoreA
  const displayScoreB = match.finalScoreB ?? scoreB
  const lead = displayScoreA - displayScoreB
  return {
    ...match,
    scoreA,
    scoreB,
    displayScoreA,
    displayScoreB,
    result: lead === 0 ? 'D' : lead > 0 ? 'W' : 'L',
    memberCount: members.length,
    statKeys: statKeysOf(match.sport),
    members,
  }
}

/** Everybody who played a scrimmage of the sport, the best scorer first. */
export function seasonPlayers(school: SchoolDb, sport: string) {
  const outings = school(matches)
    .where((match) => match.sport === sport && match.kind === 'scrimmage')
    .flatMap((match) => playersOf(school, match))
  // A group holds at least one outing, so the average never divides by zero: 25 points in 3
  // matches give 8.3.
  return [...groupedBy(outings, ({ athleteId }) => athleteId)]
    .map(([athleteId, own]) => {
      const totals: Counts = {}
      for (const [key, count] of own.flatMap(({ stats }) => Object.entries(stats))) {
        totals[key] = (totals[key] ?? 0) + count
      }
      const points = sumOf(own.map((outing) => outing.points))
      return {
        athleteId,
        name: own[0]?.name,
        totals,
        points,
        avgPoints: Number((points / own.length).toFixed(1)),
        played: own.length,
        playSeconds: sumOf(own.map(({ playSeconds }) => playSeconds)),
      }
    })
    .sort((one, other) => other.points - one.points)
}

/** Only an official match with its final score counts. */
export function leagueTable(school: SchoolDb) {
  // Testing side A is enough, as the score route writes both sides together.
  const decided = school(matches)
    .where((match) => match.kind === 'official' && match.finalScoreA !== null)
    .map((match) => boxScore(school, match))
  return [...groupedBy(decided, ({ league }) => league || '友谊赛')]
    .map(([league, own]) => {
      // Seen from side A. Two wins, a draw and a loss give 3 * 2 + 1 = 7 points.
      const count = (result: string) => own.filter((match) => match.result === result).length
      return {
        league,
        points: 3 * count('W') + count('D'),
        played: own.length,
        w: count('W'),
        d: count('D'),
        l: count('L'),
        gf: sumOf(own.map(({ displayScoreA }) => displayScoreA)),
        ga: sumOf(own.map(({ displayScoreB }) => displayScoreB)),
      }
    })
    .sort((one, other) => other.points - one.points)
}

function playersOf(school: SchoolDb, match: Match) {
  const events = school(matchEvents).where(({ matchId }) => matchId === match.id)
  return school(matchMembers)
    .where(({ matchId }) => matchId === match.id)
    .map(({ athleteId, side, playSeconds }) => {
      const athlete = school(athletes).get(athleteId)
      // Members without events stay in with 0 points, and events of anyone off the list are left
      // out.
      const own = events.filter((event) => event.athleteId === athleteId)
      const stats: Counts = {}
      // One row is one action: pts2 twice and ft once give counts of 2 and 1, and 2 + 2 + 1 = 5
      // points.
      for (const { statKey } of own) stats[statKey] = (stats[statKey] ?? 0) + 1
      return {
        athleteId,
        name: athlete?.name ?? '已删除的学员',
        mainEvent: athlete?.event,
        side,
        points: sumOf(own.map(({ statKey }) => STATS[match.sport]?.[statKey] ?? 0)),
        playSeconds,
        stats,
      }
    })
}

function groupedBy<Row>(rows: Row[], keyOf: (row: Row) => string): Map<string, Row[]> {
  // Keys repeat here, but a Map keeps each once, at its first place.
  return new Map(rows.map(keyOf).map((key) => [key, rows.filter((row) => keyOf(row) === key)]))
}
