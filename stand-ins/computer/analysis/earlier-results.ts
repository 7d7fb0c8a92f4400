/*
 * Makes up the past of a school: a fitness test, two entrance practice tests and four weeks of
 * team training. Values follow from a student's place in the list and not from chance, so the same
 * roster and day give the same results. Both kinds of test draw their values from `resultsOf`,
 * while training computes its own. Dates are counted back from `now`.
 */
import { createCatalogue } from '../../../src/pe/entrance/catalogue/catalogue.ts'
import { standardFingerprint, standardSnapshotKey } from '../../../src/pe/entrance/scoring/identity.ts'
import { bindStandardSnapshot, type Snapshots } from '../../../src/pe/entrance/scoring/snapshots.ts'
import { localDate, termOf } from '../school/calendar.ts'
import { ninthGrade, type Student, seventhGrade } from '../school/roster.ts'
import type { School } from '../school/school.ts'

/** From the weakest result of a class to its best. */
type Ranges = Record<string, [weakest: number, best: number]>

/**
 * The first number is the weaker one, not the smaller, so times run downwards. Whether it is whole
 * also decides the rounding in `resultsOf`.
 */
const FITNESS: Record<'all' | '男' | '女', Ranges> = {
  all: {
    height_cm: [150, 168],
    weight_kg: [42, 56],
    vital_capacity_ml: [1600, 3400],
    sit_and_reach_cm: [2, 19],
  },
  男: {
    run_50m_s: [10.4, 7.7],
    standing_long_jump_cm: [150, 222],
    pull_up: [2, 12],
    run_1000m_ms: [325_000, 238_000],
  },
  女: {
    run_50m_s: [10.9, 8.2],
    standing_long_jump_cm: [138, 195],
    situps_1min: [20, 50],
    run_800m_ms: [300_000, 218_000],
  },
}

const TAIZHOU: Record<'all' | '男' | '女', Ranges> = {
  all: { tz_rope: [130, 195], tz_volleyball: [24, 50] },
  男: { tz_m_1000m: [280, 215], tz_m_pullup: [3, 11] },
  女: { tz_f_800m: [265, 200], tz_f_situp: [28, 52] },
}

/** The seventh grade's complete test at the start of the term. */
export function earlierFitness(school: School) {
  return membersOf(school, seventhGrade.id).flatMap((student, place) =>
    Object.entries(resultsOf(student, place, FITNESS)).map(([project, raw]) => ({
      batchId: 'fit-trial',
      student_uid: student.student_uid,
      project,
      raw,
    })),
  )
}

/** Two complete practice tests of the ninth grade under Taizhou's standard, which it binds in `snapshots`. */
export function earlierEntrance(school: School, snapshots: Snapshots, now: Date) {
  const standard = createCatalogue().getStandard('331000', 2026)
  // The standard is bound before the records below refer to it by fingerprint and key.
  bindStandardSnapshot(snapshots, standard, Date)
  const { region_code, region_name, cohort_year, standard_id, verification_status } = standard
  const binding = {
    region_code,
    region_name,
    cohort_year,
    standard_id,
    verification_status,
    standard_fingerprint: standardFingerprint(standard),
    standard_snapshot_key: standardSnapshotKey(standard),
  }
  // Round 0 falls 45 days before `now` and round 1 falls 15 days before.
  return ['第一次模拟', '第二次模拟'].flatMap((batch, round) =>
    membersOf(school, ninthGrade.id).map((student, place) => ({
      ...student,
      ...binding,
      record_id: `earlier-${round}-${place}`,
      raw: resultsOf(student, place, TAIZHOU, round),
      batch,
      schoolYear: termOf(now).school_year,
      test_date: localDate(now, 30 * round - 45),
      source: '电脑录入',
    })),
  )
}

/** Four weeks of the teams' 100 m times and attendance. */
export function earlierTraining(school: School, now: Date) {
  // One entry for each membership and week, 28, 21, 14 and 7 days back. Results and attendance are
  // both built from it, so their dates agree.
  const days = school.teams.members.flatMap(({ team_id, member_id }, place) =>
    [0, 1, 2, 3].map((week) => ({
      place,
      week,
      row: { team_id, member_id, date: localDate(now, 7 * week - 28) },
    })),
  )
  // Of every 13 index values 0 means leave, 1 means late and the rest fall back to on time. Place
  // 5 in week 1 gives 26, remainder 0, so leave.
  const unusual = [{ status: 'leave', reason: '感冒发烧' }, { status: 'late' }]
  return {
    records: days.map(({ place, week, row }) => ({
      ...row,
      record_id: `result-${place}-${week}`,
      event: '100m',
      raw_value: 13_400 + place * 170 - week * 60,
      unit: 'ms',
    })),
    attendance: days.map(({ place, week, row }) => ({
      ...row,
      attend_id: `attend-${place}-${week}`,
      ...(unusual[(place * 5 + week) % 13] ?? { status: 'on_time' }),
    })),
  }
}

const membersOf = (school: School, classId: string) =>
  school.students.filter((one) => one.classId === classId)

function resultsOf(
  { gender }: Student,
  place: number,
  ranges: typeof FITNESS,
  round = 0,
): Record<string, number> {
  // The common items come first, which fixes each item's index. A student without a gender gets
  // the boys' items.
  const results = Object.entries({ ...ranges.all, ...ranges[gender || '男'] }).map(
    ([key, [weakest, best]], item) => {
      // The share of the way from weakest to best. The first two terms reach at most 0.7 and 0.3,
      // and the cap holds the later round's extra 0.1 within the range. Place 1, item 0, round 0
      // gives 0.35 + 0.05 = 0.4, so a range of 130 to 195 yields 156.
      const form = Math.min(1, ((place * 7) % 15) / 20 + ((place + item * 3) % 7) / 20 + round / 10)
      // A whole weakest value gives whole results, any other gives one decimal.
      return [key, Number((weakest + (best - weakest) * form).toFixed(Number.isInteger(weakest) ? 0 : 1))]
    },
  )
  return Object.fromEntries(results)
}
