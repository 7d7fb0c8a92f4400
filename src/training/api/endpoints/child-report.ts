import type { AttendanceRecord, AttendanceStatus } from './attendance.ts'

export interface ScorePoint {
  date: number
  score: number
}

export interface ChildSeason {
  sport: string
  played: number
  avgPoints: number
  playSeconds: number
  totals: { key: string; label: string; value: number }[]
}

export interface ChildMatch {
  id: string
  /** `W`, `D` or `L`, for the child's side. */
  result: string
  mySide: 'A' | 'B'
  teamAName: string
  teamBName: string
  date: string
  league?: string
  scoreA: number
  scoreB: number
  myPoints: number
}

export interface BallStats {
  season?: ChildSeason[]
  shots?: { made: number; att: number; pct: number | null }
  recentMatches?: ChildMatch[]
}

/** What the cloud tells a parent of one child. Points and marks come oldest first. */
export interface ChildGrowthReport {
  athlete: { name: string; event?: string; petLevel: number }
  scoreStats: { points: ScorePoint[]; first?: number | null; count: number; improvement: number }
  monthStats: Record<'rate' | 'total' | AttendanceStatus, number>
  topPercent?: number | null | undefined
  ballStats?: BallStats | undefined
  badges?: { key: string; name: string; cn?: string }[] | undefined
  attendance?: Omit<AttendanceRecord, 'athleteId'>[] | undefined
}
