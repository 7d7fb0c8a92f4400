/*
 * Makes up one batch of final grades, with a score for most items of each student. The draws run
 * student by student, name first and then the items in order, so reordering `ITEMS` changes the
 * result of a seed.
 */
import type { FeedFinalBatch, FeedFinalStudent } from '../feed/feed.ts'
import { type Draw, demoId, drawName, tagOf, times } from './draws.ts'

/**
 * The weights add up to 100.
 */
const ITEMS = [
  { name: '50米', unit: '秒', weight: 30 },
  { name: '立定跳远', unit: '厘米', weight: 30 },
  { name: '技能-排球垫球', unit: '次', weight: 20 },
  { name: '课堂表现', unit: '分', weight: 20 },
]

export function genFinal(draw: Draw, seed: string, size: number): FeedFinalBatch {
  return {
    id: `syn-final-${tagOf(seed)}`,
    name: '合成·2026 春季期末',
    date: '2026-06-30',
    items: ITEMS.map((item) => ({ ...item, maxScore: 100, criterion: '' })),
    source_qids: [],
    students: times(size, (position) => drawStudent(draw, demoId('f', position + 1))),
  }
}

function drawStudent(draw: Draw, uid: string): FeedFinalStudent {
  const student: FeedFinalStudent = {
    student_uid: uid,
    name: drawName(draw),
    className: '五(3)班',
    raws: {},
    scores: {},
  }
  for (const { name } of ITEMS) {
    // About one item in twenty is left out of both `raws` and `scores`, rather than set to 0.
    if (draw() < 0.05) continue
    // From 40 to 100: a draw of 0.5 gives 70.
    const score = Math.round(40 + 60 * draw())
    student.raws[name] = String(score)
    student.scores[name] = score
  }
  return student
}
