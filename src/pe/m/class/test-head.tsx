/*
 * Renders the head of a class test: a fold with the rarely needed settings, and the choice of the
 * test item. Both components read the session's signals and pass changes to `session.settings`,
 * which may refuse them. A refusal changes no signal and so causes no new render, which is why the
 * handlers put the old value back into the field themselves.
 */
import { useEffect, useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../kit/ui/button.tsx'
import { Icon } from '../../../kit/ui/icon.tsx'
import { lessonLabel } from '../shell/lesson-resolution.ts'
import { isCustom, PRESET_GROUP_ORDER, PRESETS } from './items.ts'
import type { ClassTestSession } from './session.ts'

/** For which class, on which day, and under which name: what a test needs once, or never. */
export function TestSettings({ session }: { session: ClassTestSession }) {
  const { place, lesson, settings } = session
  const fold = useRef<HTMLDetailsElement>(null)
  const startNew = async () => {
    // The fold closes only if a new test was really begun. The ref is read after the wait, as the
    // element may be gone by then.
    if ((await settings.startNewTest()) && fold.current) fold.current.open = false
  }
  const { date } = session.test.value
  const item = session.item.value
  return (
    <details class="m-fold class-settings" ref={fold}>
      <summary>
        <span class="m-grow">{lessonLabel(lesson) || place.className || '未选择班级'}</span>
        <small class="class-more">更多设置</small>
        <Icon name="expand_more" />
      </summary>
      <div class="m-block">
        <label>
          登记日期
          <input
            class="m-input"
            type="date"
            aria-label="课堂测试日期"
            value={date}
            readOnly={lesson.ok}
            onChange={(event) => {
              // `date` is the value of this render, so a refused choice returns to the date the
              // test still has.
              if (!settings.chooseDate(event.currentTarget.value)) event.currentTarget.value = date
            }}
          />
        </label>
        <label>
          自定义项目
          <input
            class="m-input"
            aria-label="自定义项目"
            placeholder="输入自定义项目名"
            autocomplete="off"
            enterkeyhint="done"
            value={isCustom(item) ? item.name : ''}
            onChange={(event) => {
              const { currentTarget: field } = event
              // After a refusal the field shows the custom name in force, or nothing if a preset
              // is chosen.
              if (!settings.nameItem(field.value)) field.value = isCustom(item) ? item.name : ''
            }}
          />
        </label>
        <Button look="ghost" onPress={() => void startNew()}>
          开始新一次测试
        </Button>
      </div>
    </details>
  )
}

/**
 * Deliberately no number: picking this option looks up `PRESETS[NaN]`, finds nothing and changes
 * nothing.
 */
const OWN = 'custom'

export function ItemChoice({ session }: { session: ClassTestSession }) {
  const item = session.item.value
  // An option's value is the preset's place in the whole of `PRESETS`, not within its group, so
  // the third preset is "2" wherever it is shown. `indexOf` compares by identity, so the item must
  // hold the very object from that list.
  const chosen = isCustom(item) ? OWN : String(PRESETS.indexOf(item.preset))
  const list = useRef<HTMLSelectElement>(null)
  // What the list shows is decided by the test, also when a change was refused.
  const show = () => {
    if (list.current) list.current.value = chosen
  }
  // Without a dependency list this runs after every render, when the options exist, the custom one
  // included.
  useEffect(show)
  // The module is loaded on the first tap, so the page does not carry it from the start.
  const enterSmartly = async () => (await import('./smart-entry.ts')).enterSmartly(session)
  return (
    <div class="class-item">
      <select
        class="m-input"
        aria-label="随堂测试项目"
        ref={list}
        onChange={(event) => {
          const preset = PRESETS[Number(event.currentTarget.value)]
          // If the change was refused, the select still shows the teacher's pick, and `show` sets
          // it back.
          if (preset) void session.settings.chooseItem(preset).then((done) => done || show())
        }}
      >
        {PRESET_GROUP_ORDER.map((group) => (
          <optgroup key={group} label={group}>
            {PRESETS.map(
              (preset, at) =>
                preset.group === group && (
                  <option key={preset.name} value={String(at)}>
                    {preset.name}
                  </option>
                ),
            )}
          </optgroup>
        ))}
        {isCustom(item) && (
          <optgroup label="自定义">
            <option value={OWN}>自定义：{item.name}</option>
          </optgroup>
        )}
      </select>
      <small>单位：{item.preset.unit}</small>
      <TextButton onPress={() => void enterSmartly()}>智能录入</TextButton>
    </div>
  )
}
