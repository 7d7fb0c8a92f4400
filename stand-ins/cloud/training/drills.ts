/*
 * Answers a teacher's request for sample drills of one sport, grouped by category. The samples are
 * compact tuples in a constant, and the route turns each into an object with named fields, reading
 * no school data. Categories and drills come out in the order they are written, and a sport
 * without samples gives an empty list rather than a refusal.
 */
import * as v from 'valibot'
import { SPORTS, type SportKey } from '../../../src/training/catalogue/sports.ts'
import { teacher } from '../accounts/guards.ts'
import { type Family, route } from '../ground/route.ts'

/**
 * The order matters: the route unpacks these by position, and as name, points and group are all
 * text, swapping two would pass the type check.
 */
type Row = [key: string, name: string, points: string, minutes: number, intensity: number, group: string]

/** Samples, by category. */
const DRILLS: Partial<Record<SportKey, Record<string, Row[]>>> = {
  basketball: {
    热身: [
      ['bb_ball_wraps', '绕体交接球', '抬头，手指控球，由慢到快', 5, 1, '每人一球，散点站位'],
      ['bb_slide_mirror', '镜面滑步', '重心压低，两脚不并拢', 6, 2, '两人一组'],
    ],
    运球与上篮: [
      ['bb_cone_crossover', '绕桩体前变向', '变向时球低于膝，过桩后加速', 10, 2, '四路纵队'],
      ['bb_two_line_layup', '两列行进间上篮', '一大二小三高跳，擦板入筐', 12, 2, '两列轮换'],
    ],
    对抗: [['bb_half_three', '半场三对三', '传球后切入，出手前至少传三次', 15, 3, '三人一队，失分下场']],
  },
  football: {
    热身: [['fb_toe_taps', '踩球与脚内侧拨球', '前脚掌轻触球，保持节奏', 5, 1, '每人一球']],
    传接球: [
      ['fb_gate_passes', '过门传球', '支撑脚对准目标，脚踝绷紧', 10, 2, '两人一组，相距八米'],
      ['fb_keep_away', '四对二抢圈', '接球前先观察，两脚内出球', 12, 3, '六人一圈'],
    ],
  },
}

export const drillFamily: Family = {
  name: 'drills',
  routes: [
    route(
      'GET /sports/drills',
      { who: teacher, query: v.strictObject({ sport: v.picklist(SPORTS) }) },
      (call) => ({
        data: Object.entries(DRILLS[call.query.sport] ?? {}).map(([category, rows]) => ({
          category,
          drills: rows.map(([key, name, points, minutes, intensity, group]) => ({
            key,
            name,
            points,
            minutes,
            intensity,
            group,
          })),
        })),
      }),
    ),
  ],
}
