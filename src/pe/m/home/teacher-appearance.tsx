import man from '../../../kit/ui/art/teacher-m.svg'
import type { HomePiece } from './home-context.ts'

/** The teacher's picture, as chosen in 我的. */
export const TeacherArt: HomePiece = () => <img class="home-teacher" src={man} alt="" />
