/*
 * Draws the home page from the panel signal: a section for each panel, the tab bar below and
 * whatever layer is open on top. Changing the signal redraws the frame, hides one section and
 * reveals another, so a panel keeps its fields and state while it is out of sight.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { TabBar } from '../../../../../kit/ui/layout/tab-bar.tsx'
import { HOME_TABS } from '../../../shell/home-tabs.ts'
import { PE_M_NAV } from '../../../shell/navigation/navigation.ts'
import { ClassPanel } from '../classes/panel.tsx'
import type { HomeContext, HomePanel, HomePiece } from '../context.ts'
import type { Home } from '../create-home.ts'
import { MePanel } from '../me/panel.tsx'
import { QueuePlace } from '../queue/place.tsx'
import { RecordsPanel } from '../records/panel.tsx'
import { RegisterPanel } from '../scenes/register-panel.tsx'
import { ToolsPanel } from '../scenes/tools-panel.tsx'
import { TrainingPanel } from '../scenes/training-panel.tsx'
import { Workbench } from '../workbench/workbench.tsx'
import '../home.css'

/**
 * The Record type demands an entry for every HomePanel, and the order here is the order of the
 * sections in the page.
 */
const panels: Readonly<Record<HomePanel, HomePiece>> = {
  home: Workbench,
  register: RegisterPanel,
  class: ClassPanel,
  tools: ToolsPanel,
  training: TrainingPanel,
  records: RecordsPanel,
  me: MePanel,
}
const panelNames = Object.keys(panels) as HomePanel[]

/** The bar at the foot with its five tabs. */
export const HomeTabBar = ({ shown, onSelect }: { shown: HomePanel; onSelect?: (tab: string) => void }) => (
  <TabBar
    label="手机登记主导航"
    tabs={HOME_TABS}
    current={HOME_TABS.find(({ panel }) => panel === shown)?.id ?? ''}
    onSelect={onSelect}
  />
)

export function HomeFrame({ home: { context: home, layer } }: { home: Home }) {
  const shown = home.panel.value
  const before = useRef('')
  // A layout effect runs before the browser paints, so the attribute on the body changes together
  // with the panel. From workbench to register it sets `register` and reports transition('home',
  // 'register'); the very first report comes from an empty name.
  useLayoutEffect(() => {
    document.body.dataset['homeTab'] = shown === 'home' ? 'workbench' : shown
    PE_M_NAV?.transition(before.current, shown)
    before.current = shown
  }, [shown])
  return (
    <>
      <main class="m-main">
        {shown !== 'home' && <QueuePlace home={home} />}
        {panelNames.map((name) => (
          <Panel key={name} home={home} name={name} />
        ))}
      </main>
      <HomeTabBar shown={shown} onSelect={home.setTab} />
      {layer.value}
    </>
  )
}

/** A panel is drawn when it is first shown, and stays as it is while others are. */
function Panel({ home, name }: { home: HomeContext; name: HomePanel }) {
  const Piece = panels[name]
  const shown = home.panel.value === name
  const drawn = useRef(false)
  // Once true it stays true while the page is mounted: a panel never visited costs an empty
  // section only, and one visited before is hidden, not unmounted.
  drawn.current ||= shown
  return (
    <section class="home-panel" data-panel={name} hidden={!shown}>
      {drawn.current && <Piece home={home} />}
    </section>
  )
}
