/*
 * Stores the training plans of a school's teams and lists them, whole or from a given day on. A
 * batch replaces the plans of the teams it names and leaves other teams alone. replacePlans checks
 * the whole batch for size and repeated sessions before it removes anything. The start data goes
 * through the same function, so it obeys the same rules as a plan that is sent in.
 */
import * as v from 'valibot'
import { cloudDay, DAY_MS } from '../../../src/kit/time/cloud-days.ts'
import { Refusal } from '../../common/refusal.ts'
import { defaultOwner } from '../../owners.ts'
import { teacher } from '../accounts/guards.ts'
import { day, id, text } from '../ground/fields.ts'
import { type Family, route, type World } from '../ground/route.ts'
import { type SchoolDb, schoolDb } from '../ground/school-rows.ts'
import { table } from '../ground/store.ts'
import { startTeams } from './start-data.ts'
import { requireTeam } from './teams.ts'

const MOST_PLANS = 20
const MOST_SESSIONS = 400

const note = v.optional(v.pipe(v.string(), v.maxLength(500)))
const notes = v.optional(v.array(text(500)))
/**
 * Whole numbers from 0 up; used for sequence and week numbers as well as for amounts.
 */
const count = v.pipe(v.number(), v.safeInteger(), v.minValue(0))
const time = v.pipe(v.string(), v.isoTime())

const planSession = v.strictObject({
  seq: count,
  date: day,
  timeStart: time,
  timeEnd: time,
  venue: note,
  sessionType: note,
  planFocus: note,
  groupName: note,
  status: note,
  weekNo: v.optional(count),
  content: v.optional(
    v.strictObject({
      objectives: note,
      warmup: note,
      mainItems: notes,
      cooldown: note,
      equipmentNeeds: notes,
    }),
  ),
})

const microcycle = v.strictObject({
  weekNo: count,
  focus: note,
  volume: v.optional(count),
  intensity: v.optional(count),
})

const newPlan = v.strictObject({
  teamId: id,
  name: text(60),
  periodType: note,
  startDate: v.optional(day),
  endDate: v.optional(day),
  goal: note,
  coach: note,
  microcycles: v.optional(v.array(microcycle)),
  sessions: v.array(planSession),
})
type NewPlan = v.InferOutput<typeof newPlan>

/**
 * Limits the plans in one batch. The limit on sessions counts across all its plans, so
 * replacePlans checks that.
 */
const batch = v.strictObject({ plans: v.pipe(v.array(newPlan), v.maxLength(MOST_PLANS)) })

export const plans = table<NewPlan & { id: string; schoolId: string; ref: string; teamName: string }>('plan')

export const planFamily: Family = {
  name: 'plans',
  routes: [
    route(
      'GET /plans',
      { who: teacher, query: v.strictObject({ from: v.optional(day) }) },
      ({ school, query }) => {
        const { from } = query
        // Without a day, plans come back as stored, even those with no sessions.
        if (!from) return { data: school(plans).all() }
        // Each plan is copied with its sessions cut down to that day or later, and the stored plan
        // keeps them all. Plans left with no session are then dropped: one whose last session is
        // on the 9th is missing when from is the 10th.
        const ahead = school(plans)
          .all()
          .map((plan) => ({ ...plan, sessions: plan.sessions.filter(({ date }) => date >= from) }))
        return { data: ahead.filter(({ sessions }) => sessions.length > 0) }
      },
    ),

    route('POST /plans/batch', { who: teacher, body: batch, operationId: 'required' }, ({ school, body }) => {
      replacePlans(school, body.plans)
      return { count: body.plans.length }
    }),
  ],
  startData,
}

/** The teams that are named have these plans from now on, and no others. */
function replacePlans(school: SchoolDb, wishes: NewPlan[]): void {
  // One entry for each session in the batch, made of team and seq. Two plans for the same team
  // that both hold seq 1 collide, while seq 1 in two different teams does not.
  const places = wishes.flatMap(({ teamId, sessions }) => sessions.map(({ seq }) => `${teamId} ${seq}`))
  if (places.length > MOST_SESSIONS)
    throw new Refusal(422, 'INPUT_INVALID', `一次最多 ${MOST_SESSIONS} 个课次`)
  // A set drops repeats, so being smaller than the list means that some team and seq occur twice.
  // As ref is the team's id, such sessions could not be told apart.
  if (new Set(places).size < places.length)
    throw new Refusal(422, 'INPUT_INVALID', '同一训练队的课次序号重复')
  // All old plans go before the first new one is added. Removing inside the loop would delete a
  // plan just added when the batch holds two for one team. An empty batch names no team and
  // changes nothing.
  school(plans).removeWhere((plan) => wishes.some(({ teamId }) => teamId === plan.teamId))
  for (const wish of wishes) {
    // A session is known by `ref` and `seq`, and stays the same one when its plan is sent anew.
    school(plans).add({ ...wish, ref: wish.teamId, teamName: requireTeam(school, wish.teamId).name })
  }
}

function startData({ db, now }: World): void {
  // Sessions fall on every second day: at runs from 0 to 3, giving seq 1 to 4 on today and 2, 4
  // and 6 days later. The last one is the plan's endDate below.
  const sessions = ['起跑与加速', '途中跑技术', '速度耐力', '队内测验'].map((sessionType, at) => ({
    seq: at + 1,
    date: cloudDay(now + 2 * at * DAY_MS),
    timeStart: '16:30',
    timeEnd: '17:45',
    venue: '田径场',
    sessionType,
    weekNo: 1,
    content: {
      warmup: '慢跑 800 米，动态拉伸',
      mainItems: [sessionType, '60 米放松跑 4 组'],
      cooldown: '慢走，静态拉伸',
      equipmentNeeds: ['起跑器', '标志桶'],
    },
  }))
  const plan = {
    teamId: startTeams.track,
    name: '校运会备战',
    goal: '百米人人提高 0.3 秒',
    coach: defaultOwner.teacherName,
    startDate: cloudDay(now),
    endDate: cloudDay(now + 6 * DAY_MS),
    microcycles: [{ weekNo: 1, focus: '速度', volume: 3, intensity: 4 }],
    sessions,
  }
  // The track team must already be stored, because replacePlans looks up its name.
  replacePlans(schoolDb(db, defaultOwner.workspaceId), [plan])
}
