import { classLabelsOf } from '../../catalogue/class-labels.ts'
import { useTrainingStore } from '../../use-training.ts'
import { ChipChoice, plainOptions } from './chip-choice.tsx'

/** The classes of the school's athletes to filter by; `all` stands for all of them. */
export function ClassChips({ chosen, onChoose }: { chosen: string; onChoose: (className: string) => void }) {
  const classes = plainOptions(classLabelsOf(useTrainingStore().athletes.value))
  const options = [{ value: 'all', label: '全部班级' }, ...classes]
  return <ChipChoice label="班级" layout="rail" options={options} chosen={chosen} onChoose={onChoose} />
}
