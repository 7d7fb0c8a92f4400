/*
 * Gives the operator the pool of shared exam standards: the whole pool in groups, one entry by id,
 * and three actions that change an entry. Each action comes from the same builder and differs only
 * in the fields it replaces. The start data holds entries in different states, so that the actions
 * have something to work on.
 */
import * as v from 'valibot'
import { cloudDay, DAY_MS } from '../../../src/kit/time/cloud-days.ts'
import { id } from '../ground/fields.ts'
import { type Family, found, type Route, route, type World } from '../ground/route.ts'
import { numberedTable } from '../ground/store.ts'
import { operator } from './guard.ts'

interface Project {
  name: string
  gender: string
  unit: string
  max_score: number
  /** Pairs of a result and its points. */
  thresholds: [number, number][]
}

/** An entrance-exam standard that a teacher has shared. */
interface PoolEntry {
  id: number
  region_code: string
  region_name: string
  cohort_year: number
  county: string
  title: string
  scheme: string
  max_score: number
  status: 'active' | 'suspect' | 'removed'
  confirm_count: number
  wrong_count: number
  download_count: number
  contributor: string
  nickname: string
  promoted: boolean
  created_at: string
  payload: { projects: Project[] }
}

const pool = numberedTable<PoolEntry>('standard')

const NO_ENTRY = '没有这个标准'

export const standardFamily: Family = {
  name: 'standards',
  routes: [
    route('GET /standards/admin/pool', { who: operator }, ({ db }) => {
      // Entries of every status are listed and counted, `removed` ones too.
      const entries = db(pool).all()
      return { total: entries.length, groups: grouped(entries) }
    }),
    route('GET /standards/:id', { who: operator }, ({ db, params }) => ({
      standard: found(db(pool).get(params.id), NO_ENTRY),
    })),
    action('promote', () => ({ promoted: true })),
    action('revoke', () => ({ promoted: false })),
    action('clear-suspect', ({ status }) => (status === 'suspect' ? { status: 'active' } : {})),
  ],
  startData,
}

/**
 * Builds one POST route. `change` sees the stored entry and returns only the fields to replace;
 * they are laid over a copy, since `put` swaps the whole row. An empty object leaves the entry as
 * it was, which is how `clear-suspect` passes over an entry that is not suspect.
 */
function action(name: string, change: (entry: PoolEntry) => Partial<PoolEntry>): Route {
  const choice = v.strictObject({ entry_id: id })
  return route(`POST /standards/admin/${name}`, { who: operator, body: choice }, ({ db, body }) => {
    const entry = found(db(pool).get(body.entry_id), NO_ENTRY)
    db(pool).put({ ...entry, ...change(entry) })
    return {}
  })
}

/**
 * One group for each region and cohort year, in the order in which their first entries appear.
 */
function grouped(entries: PoolEntry[]): object[] {
  const groups = new Map<string, { items: PoolEntry[] }>()
  for (const entry of entries) {
    const { region_code, region_name, cohort_year } = entry
    const key = `${region_code} ${cohort_year}`
    // The group is rebuilt for each entry, so its `region_name` is that of the latest one. Setting
    // an existing key again keeps its place in the map.
    const group = { region_code, region_name, cohort_year, items: [...(groups.get(key)?.items ?? []), entry] }
    groups.set(key, group)
  }
  return [...groups.values()]
}

/** Made up, and named so: nobody may score an exam by these. */
function startData({ db, now }: World): void {
  // The sign of `step` says which way results get worse. The run starts at 220 with step 10: 220
  // gives 20 points, 230 gives 18, down to 270 for 10. Rope skipping starts at 180 with step -10
  // and ends at 130 for 10.
  const project = (name: string, gender: string, unit: string, best: number, step: number): Project => ({
    name,
    gender,
    unit,
    max_score: 20,
    thresholds: Array.from({ length: 6 }, (_, at) => [best + at * step, 20 - 2 * at]),
  })
  // What the three entries share; each spreads it and overrides its own part. The cohort year is
  // the one after the current cloud day's year.
  const sample: Omit<PoolEntry, 'id' | 'title'> = {
    region_code: 'sample-a',
    region_name: '示例甲市',
    cohort_year: Number(cloudDay(now).slice(0, 4)) + 1,
    county: '',
    scheme: '示例方案，非真实标准',
    max_score: 40,
    status: 'active',
    confirm_count: 6,
    wrong_count: 0,
    download_count: 41,
    contributor: 'sample',
    nickname: '示例老师',
    promoted: false,
    created_at: new Date(now - 10 * DAY_MS).toISOString(),
    payload: {
      projects: [project('1000米跑', '男', '秒', 220, 10), project('跳绳', '不限', '次', 180, -10)],
    },
  }
  // This entry and the next share region and year and so fall into one group; the third has a
  // region of its own.
  db(pool).add({ ...sample, title: '【示例】甲市体育中考标准' })
  db(pool).add({
    ...sample,
    title: '【示例】甲市东区标准',
    county: '东区',
    status: 'suspect',
    wrong_count: 3,
  })
  db(pool).add({
    ...sample,
    title: '【示例】乙市体育中考标准',
    region_code: 'sample-b',
    region_name: '示例乙市',
    promoted: true,
    payload: { projects: [] },
  })
}
