import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { ChipChoice, plainOptions } from '../../../widgets/form/chip-choice.tsx'
import { TextField } from '../../../widgets/form/text-field.tsx'
import type { Sitting } from './sitting.ts'

interface ClassFieldProps {
  roster: Sitting
  label: string
  value: string
  onType: (className: string) => void
}

/** Any class may be typed; those that the school has agreed on are one tap away. */
export function ClassField({ roster, ...field }: ClassFieldProps) {
  const options = plainOptions(roster.classes.value.map(({ name }) => name))
  return (
    <div class="m-block">
      <TextField {...field} placeholder="例如：初一(1)班" />
      {options.length > 0 && (
        <ChipChoice
          label="本校班级"
          layout="rail"
          options={options}
          chosen={field.value}
          onChoose={field.onType}
        />
      )}
    </div>
  )
}

export function PageError({ roster: { error } }: { roster: Sitting }) {
  if (!error.value) return null
  return (
    <div ref={bringIntoView}>
      <Notice tone="bad" action={<TextButton onPress={() => (error.value = '')}>知道了</TextButton>}>
        {error.value}
      </Notice>
    </div>
  )
}

/** The buttons stand at the foot of the screen, and what they answer may lie below it. */
export function bringIntoView(element: Element | null): void {
  element?.scrollIntoView({ block: 'center' })
}
