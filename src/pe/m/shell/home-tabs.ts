import type { Tab } from '../../../kit/ui/layout/tab-bar.tsx'

/** Under it this browser tab keeps the panel that the home page opens with. */
export const TAB_KEY = 'pe-m-tab'

/** The bar at the foot of the home page, and of the pages that count as part of it. */
export const HOME_TABS = [
  { id: 'workbench', panel: 'home', label: '工作台', icon: 'home' },
  { id: 'class', panel: 'register', label: '课堂', icon: 'event' },
  { id: 'training', panel: 'training', label: '训练', icon: 'fitness_center' },
  { id: 'records', panel: 'records', label: '记录', icon: 'bar_chart' },
  { id: 'me', panel: 'me', label: '我的', icon: 'person' },
] as const satisfies readonly (Tab & { panel: string })[]
