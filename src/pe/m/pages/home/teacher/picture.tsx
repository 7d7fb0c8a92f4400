import { useEffect } from 'preact/hooks'
import woman from '../../../../../kit/ui/art/teacher-f.svg'
import man from '../../../../../kit/ui/art/teacher-m.svg'
import { watchTeacherContext } from '../../../hub/hub-entry.ts'
import type { HomePiece } from '../context.ts'
import { appearanceOf } from './appearance.ts'
import './picture.css'

/** The teacher's picture, as chosen in 我的. */
export const TeacherArt: HomePiece = ({ home }) => {
  const { now, refresh } = appearanceOf(home)
  // While the teacher was away, another page may have changed it.
  useEffect(() => {
    const stops = [watchTeacherContext({ returned: refresh }).stop, home.env.page.on('pageshow', refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [home, refresh])
  const { character, motion } = now.value
  return (
    <img
      class={motion ? 'home-teacher moving' : 'home-teacher'}
      src={character === 'female' ? woman : man}
      alt=""
    />
  )
}
