/*
 * Draws the repeating week from the config, one section for each column that weekColumns gives,
 * with a dash where a column has no lessons. Pressing a lesson lays a hub sheet with its details
 * over this one. The timetable is read on each render and is not changed here.
 */
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { type TimetableEntry, timetableOf, weekColumns } from '../../../shell/schedule/days.ts'
import { DOW_CN } from '../../../shell/schedule/times.ts'
import type { HomeContext } from '../context.ts'
import { lessonDetail } from './rows.ts'

/** The timetable as it is every week, without what is moved or cancelled on a day. */
export function WeekSheet({ home, onClose }: { home: HomeContext; onClose: () => void }) {
  const { hub, config } = home
  const tell = (lesson: TimetableEntry) => {
    const { className, weekday, period } = lesson
    // A weekday without a name in DOW_CN adds nothing, and an empty period drops its part. With no
    // class name and period 3, the title reads 课程, the day, then 第3节.
    const title = `${className || '课程'} · ${DOW_CN[Number(weekday)] ?? ''}${period ? ` 第${period}节` : ''}`
    // The sheet has one choice, which merely acknowledges, so its answer is not awaited.
    void hub.sheet(title, [{ k: 'known', label: '知道了', hint: lessonDetail(lesson) }])
  }
  return (
    <Sheet title="常规课表" cancel="关闭" onClose={onClose}>
      <p class="m-muted">
        每周循环模板 · 与电脑端课表同步（约 1 分钟内更新）· 单次调课/停课在「今日课表」体现
      </p>
      <div class="lesson-week">
        {weekColumns(timetableOf(config).schedule).map(({ dow, label, lessons }) => (
          <section key={dow} class="m-lanes">
            <h3>{label}</h3>
            {lessons.map((lesson) => (
              <button key={String(lesson.id)} type="button" onClick={() => tell(lesson)}>
                <b>{lesson.className || '—'}</b>
                <small>
                  {[lesson.startTime || `第${lesson.period || '—'}节`, lesson.room]
                    .filter(Boolean)
                    .join(' · ')}
                </small>
              </button>
            ))}
            {lessons.length === 0 && <p>—</p>}
          </section>
        ))}
      </div>
    </Sheet>
  )
}
