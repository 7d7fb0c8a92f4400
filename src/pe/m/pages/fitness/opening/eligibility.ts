import { genderFit, genderScopeOf, sexCode } from '../../../../fitness-task/items.ts'
import type { FitnessProject } from './projects.ts'
import type { Pupil } from './pupils.ts'
import type { PageTask } from './tasks.ts'

interface Test {
  task: PageTask | undefined
  grade: number | null
  pupils: readonly Pupil[]
}

/** The students who do the item: by the national rule, or as the task says. */
export function eligibleStudents({ task, grade, pupils }: Test, { k }: FitnessProject): readonly Pupil[] {
  if (!task) return pupils.filter(({ gender }) => genderFit(k, grade, gender).applies)
  if (!task.__contract) return pupils
  const project = task.__contract.projects.find(({ key }) => key === k)
  if (!project) return []
  const only = sexCode(project['gender'])
  return pupils.filter(({ gender }) => !only || sexCode(gender) === only)
}

/** Says why some students are missing from the lists of an item for one sex; else empty. */
export function genderScopeNote({ task, grade, pupils }: Test, { k }: FitnessProject): string {
  const scope = task ? 0 : genderScopeOf(k, grade)
  if (scope === 0) return ''
  const [who, others] = scope === 1 ? ['男生', '女生'] : ['女生', '男生']
  const missing = pupils.filter(({ gender }) => sexCode(gender) === 0).length
  const more =
    missing > 0 ? `另有 ${missing} 名学生性别缺失，未列入名单，请回电脑端名册补全性别后再登记。` : ''
  return `该项目仅${who}（${others}不参加，不会出现在选人名单）。${more}`
}
