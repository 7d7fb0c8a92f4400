/*
 * Shows five tabs on one page and keeps them in step with the navigation module. A tab press goes
 * through `show`, which reports the panel and sets the signal; `Home` reads the signal while
 * rendering, so it renders again. The panels all stay in the document, and those not chosen are
 * hidden by attribute.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import '../../../../../src/kit/ui/page.css'
import { TabBar } from '../../../../../src/kit/ui/tab-bar.tsx'
import { PE_M_NAV } from '../../../../../src/pe/m/shell/navigation/navigation.ts'

const tabs = [
  { id: 'home', label: '工作台', icon: 'home' },
  { id: 'register', label: '课堂', icon: 'event' },
  { id: 'training', label: '训练', icon: 'fitness_center' },
  { id: 'records', label: '记录', icon: 'bar_chart' },
  { id: 'me', label: '我的', icon: 'person' },
] as const

const shown = signal('home')

/**
 * With `fromHistory` set the panel is shown but not reported, so a change that comes from the
 * navigation isn't sent back to it as a new one.
 */
function show(panel: string, fromHistory?: boolean) {
  if (!fromHistory) PE_M_NAV?.tab(panel)
  shown.value = panel
}

/** The tabs of the home page, with as much in them as it takes to go from one to another. */
function Home() {
  const current = shown.value
  const before = useRef('')
  // Runs when the new panel is already in the document but not yet painted. `before` starts empty,
  // so the first call goes from '' to 'home'.
  useLayoutEffect(() => {
    PE_M_NAV?.transition(before.current, current)
    before.current = current
  }, [current])
  return (
    <>
      <main class="m-main">
        {tabs.map(({ id, label }) => (
          <section key={id} class="m-block" data-panel={id} hidden={id !== current}>
            <h1 class="m-bigtitle">{label}</h1>
            <ul class="m-lanes">
              {['class', 'todo'].map((page) => (
                <li key={page}>
                  <a class="m-grow" href={`${page}.html?c=${encodeURIComponent('初一(3)班')}`}>
                    {page}
                  </a>
                </li>
              ))}
            </ul>
            <p data-no-swipe="">这里不换页</p>
            <div style={{ blockSize: '120vh' }} />
          </section>
        ))}
      </main>
      <TabBar label="主导航" tabs={tabs} current={current} onSelect={show} />
    </>
  )
}

render(<Home />, document.getElementById('page') ?? document.body)
// Follows the render, so the panels exist by then. With `?tab=register` in the address it passes
// on 'register'.
PE_M_NAV?.home(show, new URLSearchParams(location.search).get('tab') ?? 'home')
