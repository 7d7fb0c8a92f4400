/*
 * Lets one motion piece at a time be picked by chip and tried out. The choice lives in `Page`: two
 * names have components of their own, and the names from `exhibits` go to `Scene`. The pieces are
 * mounted outside Preact's own rendering, so effects hand them an element through a ref, and the
 * buttons reach them through a handle or through `PE_MOTION`.
 */
import { render } from 'preact'
import { useEffect, useRef, useState } from 'preact/hooks'
import '../../../../../src/kit/ui/page.css'
import { Button } from '../../../../../src/kit/ui/button.tsx'
import { Chip, ChipRail } from '../../../../../src/kit/ui/chip.tsx'
import { PageHeader } from '../../../../../src/kit/ui/page-header.tsx'
import { PE_MOTION } from '../../../../../src/pe/m/timing/motion/motion.ts'
import type { MotionHandle } from '../../../../../src/pe/m/timing/motion/mount.ts'
import { PE_SW } from '../../../../../src/pe/m/timing/stopwatch/stopwatch.ts'
import { type Exhibit, exhibits } from './exhibits.ts'

/** Opens on the bubble, which needs no 3-D, and shows one scene at a time. */
function Page() {
  const [chosen, choose] = useState('积分')
  // Undefined for 积分 and 秒表, which have no entry in `exhibits`, so no scene is rendered for them.
  const exhibit = exhibits[chosen]
  return (
    <>
      <PageHeader title="三维画面零件" back={{ href: './kit.html', label: '返回' }} />
      <main class="m-main">
        <ChipRail label="画面">
          {['积分', '秒表', ...Object.keys(exhibits)].map((name) => (
            <Chip key={name} chosen={name === chosen} onPress={() => choose(name)}>
              {name}
            </Chip>
          ))}
        </ChipRail>
        {chosen === '积分' && <Bubbles />}
        {chosen === '秒表' && <Stopwatch />}
        {exhibit && <Scene key={chosen} exhibit={exhibit} />}
      </main>
    </>
  )
}

/**
 * `Page` keys this by name, so another choice makes a new component with an empty count map and a
 * newly mounted scene.
 */
function Scene({ exhibit }: { exhibit: Exhibit }) {
  const place = useRef<HTMLDivElement>(null)
  const [scene, setScene] = useState<MotionHandle>()
  // Changed in place, without a render, since the counts aren't shown.
  const [presses] = useState(() => new Map<string, number>())
  useEffect(() => {
    const mounted = PE_MOTION.mount(place.current, exhibit.options)
    setScene(mounted)
    // Passed as a bare function, so `dispose` is called without its object and must not rely on
    // `this`. `exhibit` is a module constant, so the render after `setScene` doesn't mount the
    // scene again.
    return mounted.dispose
  }, [exhibit])
  const press = (name: string) => {
    const count = (presses.get(name) ?? 0) + 1
    presses.set(name, count)
    if (scene) exhibit.actions[name]?.(scene, count)
  }
  return (
    <>
      <div ref={place} style={{ blockSize: '340px' }} />
      <Actions names={Object.keys(exhibit.actions)} onPress={press} />
    </>
  )
}

function Stopwatch() {
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (panel.current) PE_SW.mount(panel.current, { label: '100米', key: 'workshop', motion: true })
  }, [])
  return <div ref={panel} />
}

function Bubbles() {
  const tile = useRef<HTMLLIElement>(null)
  // '+2' becomes 2 and '-2' becomes -2. 撤销 turns into NaN, and the third argument marks that case.
  const give = (name: string) => PE_MOTION.feedback(tile.current, Number(name), name === '撤销')
  return (
    <>
      <ul class="m-lanes">
        <li ref={tile} style={{ position: 'relative' }}>
          安子墨
        </li>
      </ul>
      <Actions names={['+2', '0', '-2', '撤销']} onPress={give} />
    </>
  )
}

function Actions({ names, onPress }: { names: string[]; onPress: (name: string) => void }) {
  return (
    <div class="m-row">
      {names.map((name) => (
        <Button key={name} look="small ghost" onPress={() => onPress(name)}>
          {name}
        </Button>
      ))}
    </div>
  )
}

render(<Page />, document.getElementById('page') ?? document.body)
