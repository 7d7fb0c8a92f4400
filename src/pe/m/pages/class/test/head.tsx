/*
 * Draws the foldable settings of a class test and the drop-down that chooses its item. Both work
 * on the shared session: they read its item while drawing and hand each request to its settings,
 * which may refuse. The fold closes once its form reports a new test, and the drop-down is put
 * back whenever the test's item did not follow the choice.
 */
import { useEffect, useRef } from 'preact/hooks'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { lessonLabel } from '../../../shell/lessons/resolution.ts'
import { enterSmartly } from '../entry/smart-entry.ts'
import type { ClassTestSession } from '../session.ts'
import { isCustom, PRESET_GROUP_ORDER, PRESETS } from './items.ts'
import { SettingsForm } from './settings-form.tsx'

/** For which class, on which day, and under which name: what a test needs once, or never. */
export function TestSettings({ session }: { session: ClassTestSession }) {
  const { place, lesson } = session
  const fold = useRef<HTMLDetailsElement>(null)
  const close = () => {
    if (fold.current) fold.current.open = false
  }
  return (
    <details class="m-fold class-settings" ref={fold}>
      <summary>
        <span class="m-grow">{lessonLabel(lesson) || place.className || '未选择班级'}</span>
        <small class="class-more">更多设置</small>
        <Icon name="expand_more" />
      </summary>
      <SettingsForm session={session} onStarted={close} />
    </details>
  )
}

/**
 * Not a number on purpose: Number('custom') is NaN, so PRESETS has no entry for it and picking
 * this option changes nothing.
 */
const OWN = 'custom'

export function ItemChoice({ session }: { session: ClassTestSession }) {
  const item = session.item.value
  // A preset's value is its index in PRESETS, so 50米跑 gives '4'. The lookup goes by identity, so
  // item.preset must be the very object from PRESETS; a copy would give '-1'. A custom item has a
  // preset too, hence the earlier check.
  const chosen = isCustom(item) ? OWN : String(PRESETS.indexOf(item.preset))
  const list = useRef<HTMLSelectElement>(null)
  // What the list shows is decided by the test, also when a change was refused.
  const show = () => {
    if (list.current) list.current.value = chosen
  }
  // Without a dependency list this runs after every drawing, when the options, including the
  // custom one, are already in the list.
  useEffect(show)
  return (
    <div class="class-item">
      <select
        class="m-input"
        aria-label="随堂测试项目"
        ref={list}
        onChange={(event) => {
          const preset = PRESETS[Number(event.currentTarget.value)]
          // A refusal leaves the item as it was, so no new drawing corrects the list; show() does
          // it by hand.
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
      <TextButton onPress={() => enterSmartly(session)}>智能录入</TextButton>
    </div>
  )
}
