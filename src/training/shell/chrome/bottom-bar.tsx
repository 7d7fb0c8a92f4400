/*
 * Draws the phone app's tab bar with training fixed as the current tab, and turns a tap into a
 * move within the application or out of it.
 */
import { type Tab, TabBar } from '../../../kit/ui/layout/tab-bar.tsx'
import { FIRST_ROUTE } from '../../routes/routes.ts'
import { useTraining } from '../../use-training.ts'
import type { Moves } from './moves.ts'
import type { Place } from './place.ts'

const TABS: readonly Tab[] = [
  { id: 'home', icon: 'home', label: '工作台' },
  { id: 'class', icon: 'event', label: '课堂' },
  { id: 'training', icon: 'fitness_center', label: '训练' },
  { id: 'records', icon: 'bar_chart', label: '记录' },
  { id: 'me', icon: 'person', label: '我的' },
]

/** The phone app's own five tabs, of which this application is one. */
export function BottomBar({ place, moves }: { place: Place; moves: Moves }) {
  const { device } = useTraining()
  // Another tab leaves the application and names itself as the one to open. The training tab goes
  // to the first page; if that is already shown, or the place is not active, it scrolls to the top
  // instead, unless the page is being left.
  function select(tab: string): void {
    if (tab !== 'training') void moves.leave(tab)
    else if (place.active.value && place.path.value !== FIRST_ROUTE) void moves.go(FIRST_ROUTE)
    else if (!moves.leaving.value) device.scrollTo(0, 'smooth')
  }
  return (
    <TabBar
      label="澜跃主导航"
      mark="pe-workbench-main-nav"
      tabs={TABS}
      current="training"
      onSelect={select}
    />
  )
}
