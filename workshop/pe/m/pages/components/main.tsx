/*
 * Puts the sections of the component kit on one page between a header and a tab bar, and takes
 * over the browser's back step. The sections get no props from here. Selecting a tab moves the
 * mark on the bar and leaves the sections as they are.
 */
import { render } from 'preact'
import { useState } from 'preact/hooks'
import '../../../../../src/kit/ui/page.ts'
import { closeTopLayer } from '../../../../../src/kit/ui/layers/open-layers.ts'
import { PageHeader, StatePill } from '../../../../../src/kit/ui/layout/page-header.tsx'
import { TabBar } from '../../../../../src/kit/ui/layout/tab-bar.tsx'
import { Actions } from './actions.tsx'
import { Choices } from './choices.tsx'
import { Layers } from './layers.tsx'
import { Messages } from './messages.tsx'
import { Records } from './records.tsx'
import { ResultEntry } from './result-entry.tsx'
import { Shapes } from './shapes.tsx'

/**
 * `as const` keeps each icon name a literal type instead of widening it to string.
 */
const tabs = [
  { id: 'workbench', label: '工作台', icon: 'home' },
  { id: 'class', label: '课堂', icon: 'event' },
  { id: 'training', label: '训练', icon: 'fitness_center' },
  { id: 'records', label: '记录', icon: 'bar_chart' },
  { id: 'me', label: '我的', icon: 'person' },
] as const

function KitPage() {
  const [tab, setTab] = useState('class')
  return (
    <>
      <PageHeader title="零件" back={{ href: './index.html', label: '返回工作台' }}>
        <StatePill tone="bad">请重新配对</StatePill>
      </PageHeader>
      <main class="m-main">
        <Actions />
        <Messages />
        <Choices />
        <ResultEntry />
        <Records />
        <Layers />
        <Shapes />
      </main>
      <TabBar label="主导航" tabs={tabs} current={tab} onSelect={setTab} />
    </>
  )
}

// The phone's way back closes what lies on top before it leaves the page.
history.pushState(null, '')
// The entry pushed at load lets the first back step fire this inside the page. If a layer was
// closed, a new entry is pushed to catch the next step. Otherwise the extra entry is already used
// up, and a second step back goes to what came before the page.
addEventListener('popstate', () => (closeTopLayer() ? history.pushState(null, '') : history.back()))

const page = document.getElementById('page')
if (page) render(<KitPage />, page)
