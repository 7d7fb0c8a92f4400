import { textOf } from '../../../shell/schedule/days.ts'
import { lessonsOf, type UnitLesson, type UnitPlanState } from '../../../shell/schedule/units.ts'

export interface LessonText {
  heading: string
  text: string
}

/** Where the class stands in the unit, and what may be missing on the phone. */
export function unitNote({ completed, next }: UnitPlanState): string {
  const stand = completed
    ? '本单元已完成，可选择历史课时查看。'
    : next
      ? `按老师已确认进度，下一课建议为第 ${next.no} 课时。`
      : '当前进度没有可对应的下一课正文，请到电脑核对。'
  return `${stand}导入或查看不会自动记为已上。手机显示纯文本，完整提取文本和原 Word 请在电脑核对。`
}

/** The unit's lessons to choose from. */
export function lessonChoices({ progress }: UnitPlanState): { no: string; label: string }[] {
  return lessonsOf(progress).map((lesson) => ({
    no: textOf(lesson.no),
    label: `第${textOf(lesson.no)}课时 · ${textOf(lesson.content).slice(0, 28)}`,
  }))
}

/** The text of the lesson with this number; of none, when the unit leaves open which it is. */
export function lessonText(unit: UnitPlanState, no: string): LessonText {
  const [lesson, another] = lessonsOf(unit.progress).filter((row) => no !== '' && textOf(row.no) === no)
  if (lesson && !another) {
    return { heading: `第 ${no} 课时 · ${lesson.content || '教学内容待核对'}`, text: bodyOf(lesson) }
  }
  return unit.completed
    ? { heading: '本单元已完成', text: '请选择历史课时查看教学内容。' }
    : { heading: '下一课正文待核对', text: '本班没有可对应的下一课正文；请在电脑核对进度与教案。' }
}

function bodyOf({ detail, content, goals, keyQuestion, slysd }: UnitLesson): string {
  const parts = [content, goals, keyQuestion, slysd].map(textOf).filter(Boolean)
  return textOf(detail) || parts.join('\n') || '原导入只保存了课时骨架，请在电脑重新导入 Word。'
}
