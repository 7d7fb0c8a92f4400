/*
 * Draws the form for a test's date, its custom item name and the start of a new test. The
 * session's settings decide on each change; when they return false, the handler writes the value
 * still in force back into the field, as nothing else would redraw it.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import type { ClassTestSession } from '../session.ts'
import { isCustom } from './items.ts'

interface Props {
  session: ClassTestSession
  /** A new test has begun. */
  onStarted(): void
}

/** The day of the test and a name of the teacher's own, and the way to the next test. */
export function SettingsForm({ session, onStarted }: Props) {
  const { lesson, settings } = session
  const startNew = async () => {
    // After a refusal onStarted is not called, so the caller does not treat the test as new.
    if (await settings.startNewTest()) onStarted()
  }
  const { date } = session.test.value
  const item = session.item.value
  return (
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
            // Clearing the field gives an empty date, which is refused like any other, and the old
            // date returns.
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
            // An empty name is no refusal: the item goes back to its preset's name. Typing the
            // name of a preset switches to that preset instead of making a custom item.
            if (!settings.nameItem(field.value)) field.value = isCustom(item) ? item.name : ''
          }}
        />
      </label>
      <Button look="ghost" onPress={() => void startNew()}>
        开始新一次测试
      </Button>
    </div>
  )
}
