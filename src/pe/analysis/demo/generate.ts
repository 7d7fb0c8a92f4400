import type { Clock } from '../../../kit/env/env.ts'
import { entryOf } from '../../../kit/plain-data.ts'
import { pause } from '../../../kit/time/pause.ts'
import { emptyFeed } from '../feed/empty-feed.ts'
import type { AnalysisFeed, FeedKind, FeedSource } from '../feed/feed.ts'
import { drawsOf } from './draws.ts'
import { type EntranceDemoOptions, genEntrance } from './entrance.ts'
import { genFinal } from './final.ts'
import { genFitnessClass, genFitnessSchool } from './fitness.ts'
import { genTeam } from './team.ts'

export interface DemoOptions extends EntranceDemoOptions {
  seed?: string
  classSize?: number
  className?: string
  emptyRatio?: number
  /** Asked by `generate` after each class of the school, and once before any other kind. False stops it. */
  onChunk?(chunk: string): unknown
  /** Asked by `generateAsync` before each step of the school. True stops it. */
  isCancelled?(): unknown
}

const DEMO_LABELS = {
  'fitness-class-60': '合成演示·单班约 60 人',
  'fitness-school-1000': '合成演示·多班约 1000 条',
  final: '合成演示·期末成绩',
  entrance: '合成演示·体育中考',
  team: '合成演示·训练队',
}

const SCHOOL = 'fitness-school-1000'

type Timer = Pick<Clock, 'after'>

const platformTimer: Timer = {
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
}

/** An empty feed that is marked as fictional. Its time is fixed, so that one seed always gives the same feed. */
export function emptyDemoFeed(kind: FeedKind, source?: Partial<FeedSource>, now = Date.now()): AnalysisFeed {
  const feed = emptyFeed(kind, kind === 'synthetic' ? { at: '2026-01-01T00:00:00Z', ...source } : source, now)
  feed.identity.workspace = 'synthetic'
  feed.entrance.settings = { region: '330100', cohort: new Date(now).getFullYear() }
  return feed
}

/** The demo feed of a kind in one go; null when `onChunk` stops it. */
export function generate(kind: string, options: DemoOptions = {}): AnalysisFeed | null {
  if (kind !== SCHOOL && options.onChunk?.(kind) === false) return null
  const steps = build(kind, options)
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value
    if (options.onChunk?.(`class:${step.value}`) === false) return null
  }
}

/** The same feed, the school class by class so that the phone stays responsive; null when it is cancelled. */
export async function generateAsync(
  kind: string,
  options: DemoOptions = {},
  clock = platformTimer,
): Promise<AnalysisFeed | null> {
  if (kind !== SCHOOL) return pause(clock, 10).then(() => generate(kind, options))
  const steps = build(kind, options)
  for (;;) {
    await pause(clock, 16)
    if (options.isCancelled?.() === true) return null
    const step = steps.next()
    if (step.done) return step.value
  }
}

function* build(kind: string, options: DemoOptions): Generator<string, AnalysisFeed> {
  const label = entryOf(DEMO_LABELS, kind)
  if (!label) throw new Error(`未知合成类型：${kind}`)
  const seed = options.seed || `z13-${kind}`
  const size = options.classSize || 60
  const draw = drawsOf(`${kind}|${seed}`)
  const feed = emptyDemoFeed('synthetic', { label, seed })
  if (kind === SCHOOL) feed.fitness.batches = yield* genFitnessSchool(draw, seed)
  else if (kind === 'final') feed.final.batches = [genFinal(draw, seed, size)]
  else if (kind === 'entrance') feed.entrance = genEntrance(draw, seed, size, options)
  else if (kind === 'team') feed.team = genTeam(draw)
  else {
    const { className = '五(3)班', emptyRatio = 0 } = options
    feed.fitness.batches = [genFitnessClass(draw, seed, { size, className, emptyRatio })]
  }
  return feed
}
