/*
 * Shows a school's training days with their cutoff times, its score lines and its custom test
 * items. The timetable and the lines are drafts in one session: controls edit the draft, and
 * nothing is sent until a save button is pressed. Fields open only to a manager and only once the
 * settings have been read; if that read is incomplete, a strip offers to repeat it.
 */
import { useLayoutEffect } from 'preact/hooks'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { isSessionActive, SESSION_LABELS, WEEKDAY_LABELS } from '../../../catalogue/attendance-schedule.ts'
import { isManager, useSchoolRole } from '../../../page-kit/role.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { DatePicker } from '../../../runtime/device/pickers.tsx'
import { Heading } from '../../../widgets/form/heading.tsx'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { CustomItemsCard } from './custom-items-card.tsx'
import { LinesCard } from './lines-card.tsx'
import { FIRST_CUTOFFS, SESSIONS, toggleDay, withCutoff } from './schedule.ts'
import { createSettingsSession, type SettingsSession } from './session.ts'
import '../school.css'

export function Settings() {
  useRequireAuth()
  const settings = useSession(useSchoolScope(), [], createSettingsSession)
  // The role alone opens the custom items card: its changes are sent one by one and never pass
  // through the drafts, so they need not wait for the load.
  const editor = isManager(useSchoolRole())
  // Depends on the session, so a new session is loaded as well, not only the first.
  useLayoutEffect(() => void settings.load(), [settings])

  const saving = settings.saving.value
  // A draft begun before the settings are read would keep the defaults, and save them over the school's.
  const mayEdit = editor && settings.state.value === 'loaded'
  // Only the buttons wait for a running save; the fields stay open, and the draft notices edits
  // made in the meantime.
  const maySave = mayEdit && !saving
  return (
    <div class="m-main">
      {!editor && <Notice>当前身份仅可查看设置，修改需总教练或主教练。</Notice>}
      {settings.state.value === 'incomplete' && (
        <RetryStrip onPress={settings.load}>设置未加载完整，点击重试</RetryStrip>
      )}
      <Heading caption="设置" title="训练时间表" note="设置上午/下午各星期的签到截止时间" />
      {SESSIONS.map((session) => (
        <SessionDays key={session} session={session} draft={settings.schedule} editor={mayEdit} />
      ))}
      <LinesCard draft={settings.lines} editor={mayEdit} maySave={maySave} onSave={settings.saveLines} />
      {editor && <CustomItemsCard items={settings.items} />}
      <div class="m-foot">
        <Button disabled={!maySave} onPress={settings.saveAll}>
          {saving ? '保存中...' : '保存时间表'}
        </Button>
      </div>
    </div>
  )
}

/**
 * `editor` is the page's `mayEdit` here, so it is also false for a manager until the settings are
 * loaded.
 */
interface SessionDaysProps {
  session: HalfDay
  draft: SettingsSession['schedule']
  editor: boolean
}

function SessionDays({ session, draft, editor }: SessionDaysProps) {
  const schedule = draft.value.value
  return (
    <section class="m-block">
      <SectionHead title={`${SESSION_LABELS[session]}训练`} />
      <ul class="m-lanes">
        {WEEKDAY_LABELS.map((label, at) => {
          // Days count from 1 while the labels count from 0: the label at index 2 belongs to day
          // 3. `checkedSchedule` relies on the same shift when it names a day.
          const day = at + 1
          const trains = isSessionActive(schedule, session, day)
          return (
            <li key={label} class="settings-day">
              <Chip
                chosen={trains}
                disabled={!editor}
                onPress={() => draft.edit((now) => toggleDay(now, session, day))}
              >
                {label}
              </Chip>
              <span class="m-muted">{trains ? '截止' : '不训练'}</span>
              {trains && (
                <DatePicker
                  kind="time"
                  label={`${SESSION_LABELS[session]}${label}截止时间`}
                  value={schedule[session].cutoffs?.[day] || FIRST_CUTOFFS.morning}
                  disabled={!editor}
                  onPick={(time) => draft.edit((now) => withCutoff(now, session, day, time))}
                />
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
