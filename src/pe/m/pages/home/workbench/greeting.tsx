/*
 * Greets the teacher by name and hour, and shows the connection state as a button that leads to
 * its page. Name and connection are signals and redraw the section when they change; the hour has
 * to be read again from the clock.
 */
import { useEffect, useState } from 'preact/hooks'
import { StatePill } from '../../../../../kit/ui/layout/page-header.tsx'
import type { HomePiece } from '../context.ts'
import { greeting } from '../teacher/names.ts'
import { TeacherArt } from '../teacher/picture.tsx'

/** A word to the teacher, and how the phone stands with the computer. */
export const Greeting: HomePiece = ({ home }) => {
  const { env, names, connection } = home
  const [hour, setHour] = useState(() => new Date(env.clock.now()).getHours())
  // A page left at 11:50 and seen again at 14:05 goes from hour 11 to 14.
  useEffect(() => env.page.on('visibilitychange', () => setHour(new Date(env.clock.now()).getHours())), [env])
  const { mode, label } = connection.value
  return (
    <section class="m-row home-greet">
      <div class="m-grow">
        <h2>{greeting(names.value.teacher, hour)}</h2>
        <small>今天的课，从容安排。</small>
        <button
          type="button"
          class="m-link"
          aria-label={`查看电脑连接状态：${label}`}
          onClick={() => home.openPage(home.connectionPage())}
        >
          <StatePill tone={mode === 'connected' ? 'ok' : undefined}>{label}</StatePill>
        </button>
      </div>
      <TeacherArt home={home} />
    </section>
  )
}
