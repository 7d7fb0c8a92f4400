/*
 * Shows the settings that fit the timer's mode: a hint for the stopwatch, otherwise a form for a
 * countdown or for intervals. The forms hold no settings of their own. Each input is turned into a
 * value by `fields`, handed up as a whole new config through `counting.set`, and comes back as
 * props. The surrounding fieldset disables all controls at once while `locked` is set.
 */
import type { TargetedInputEvent } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import type { Counting } from './counting.ts'
import { fields, type TimerConfig } from './timer-config.ts'
import '../../../../kit/ui/controls/field.css'

/**
 * Minutes and seconds, in that order.
 */
const quick = { '30 秒': [0, 30], '1 分钟': [1, 0], '3 分钟': [3, 0] } as const

/** How long the timer goes. Nothing of it can be changed while it runs. */
export function ConfigPanel({ counting, locked }: { counting: Counting; locked: boolean }) {
  if (counting.mode.value === 'stopwatch') {
    return <p class="m-muted">开始后可逐次记录用时；体测成绩请进入「体质健康」登记。</p>
  }
  const config = counting.config.value
  return (
    <fieldset class="timer-config" disabled={locked}>
      {config.mode === 'countdown' ? (
        <Countdown config={config} onChange={counting.set} />
      ) : (
        <Interval config={config} onChange={counting.set} />
      )}
    </fieldset>
  )
}

/**
 * `Extract` narrows the config to one mode, so each part can read only the fields that its mode
 * has.
 */
interface PartProps<Mode extends TimerConfig['mode']> {
  config: Extract<TimerConfig, { mode: Mode }>
  onChange: (config: TimerConfig) => void
}

/**
 * Whether a chip is chosen follows from the values alone: typing 1 minute and 0 seconds marks the
 * same chip as pressing it. The slider and the seconds field share one value.
 */
function Countdown({ config, onChange }: PartProps<'countdown'>) {
  const { minutes, seconds } = config
  return (
    <>
      <p class="m-muted">选择常用时长，或直接填写分钟和秒数。</p>
      <div class="m-row">
        {Object.entries(quick).map(([label, [min, sec]]) => (
          <Chip
            key={label}
            chosen={minutes === min && seconds === sec}
            onPress={() => onChange({ mode: 'countdown', minutes: min, seconds: sec })}
          >
            {label}
          </Chip>
        ))}
      </div>
      <div class="m-row">
        <NumberField
          label="分钟"
          value={minutes}
          range={[0, 999]}
          onInput={(text) => onChange({ ...config, minutes: fields.minutes(text) })}
        />
        <NumberField
          label="秒数"
          value={seconds}
          range={[0, 59]}
          onInput={(text) => onChange({ ...config, seconds: fields.seconds(text) })}
        />
      </div>
      <label>
        快速调整秒数：{seconds} 秒
        <input
          type="range"
          min={0}
          max={59}
          value={seconds}
          onInput={({ currentTarget }: TargetedInputEvent<HTMLInputElement>) =>
            onChange({ ...config, seconds: fields.seconds(currentTarget.value) })
          }
        />
      </label>
    </>
  )
}

/**
 * Every group counts as one stretch of work and one of rest, the last group included: 5 groups
 * make 10 segments, 5 of each.
 */
function Interval({ config, onChange }: PartProps<'interval'>) {
  const { work, rest, groups } = config
  return (
    <>
      <div class="m-row">
        <NumberField
          label="运动（秒）"
          value={work}
          range={[1]}
          onInput={(text) => onChange({ ...config, work: fields.work(text) })}
        />
        <NumberField
          label="休息（秒）"
          value={rest}
          range={[1]}
          onInput={(text) => onChange({ ...config, rest: fields.rest(text) })}
        />
        <NumberField
          label="总组数"
          value={groups}
          range={[1, 30]}
          onInput={(text) => onChange({ ...config, groups: fields.groups(text) })}
        />
      </div>
      <p class="m-muted">
        {groups} 组 = {2 * groups} 段，运动与休息各 {groups} 段。
      </p>
    </>
  )
}

interface NumberFieldProps {
  label: string
  value: number
  /**
   * Without a highest number the input has no upper limit of its own. The limits do not stop
   * anyone from typing past them; the text still goes to `onInput`.
   */
  range: readonly [lowest: number, highest?: number]
  onInput: (text: string) => void
}

/**
 * The input is given no `value` prop, so rendering does not overwrite what is being typed. The
 * number reaches it in two ways only: by the effect when `value` changes while the field is not
 * focused, and on leaving the field.
 */
function NumberField({ label, value, range: [min, max], onInput }: NumberFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  // Whoever is typing has the field: an empty one must not fill itself under the finger.
  useLayoutEffect(() => {
    if (field.current && field.current !== document.activeElement) field.current.value = String(value)
  }, [value])
  return (
    <label class="m-grow">
      {label}
      <input
        class="m-input m-num"
        ref={field}
        type="number"
        inputMode="numeric"
        min={min}
        max={max}
        onInput={(event) => onInput(event.currentTarget.value)}
        onBlur={(event) => {
          // The effect skips a focused field and does not run again just because focus is lost.
          // Without this line, a text that differs from the number in use would stay visible.
          event.currentTarget.value = String(value)
        }}
      />
    </label>
  )
}
