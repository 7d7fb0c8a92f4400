/*
 * Lists the tools by group as a grid of buttons, each of which opens its scene through `home`.
 * Hidden entries are taken out first, then the search narrows the rest. The search text is the
 * component's own state, so it is gone once the panel is taken away.
 */
import { useState } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { IconName } from '../../../../../kit/ui/icon-names.ts'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { HomePiece } from '../context.ts'
import { PanelSearch } from '../frame/panel-search.tsx'
import { matchesScene, scenesIn, toolGroups } from './entries.ts'

/** Here the entries stand side by side, and two of them would look alike. */
const ownIcons: Readonly<Record<string, IconName>> = {
  'go-fitness-analysis': 'insights',
  'go-queue': 'group',
}

/**
 * Must agree with the columns the grid really has, because the filler after the last tool is
 * worked out from it. Six tools leave 6 % 4 = 2 in the last row, so the filler spans 2; eight
 * leave none and need no filler.
 */
const IN_A_ROW = 4

/** 所有工具: everything the phone can do, to be found by its name. */
export const ToolsPanel: HomePiece = ({ home }) => {
  const [search, setSearch] = useState('')
  // Groups without a match are dropped, so an empty list here means that nothing was found.
  const groups = toolGroups.flatMap((group) => {
    const scenes = scenesIn(group, home.scenes.hidden.value).filter((scene) => matchesScene(scene, search))
    return scenes.length > 0 ? [{ ...group, scenes }] : []
  })
  return (
    <>
      <header class="m-row">
        <button type="button" class="m-back" aria-label="返回工作台" onClick={home.back}>
          <Icon name="chevron_left" />
        </button>
        <h1 class="m-title">所有工具</h1>
      </header>
      <PanelSearch label="搜索教学工具" value={search} onSearch={setSearch} empty={groups.length === 0} />
      {groups.map(({ title, scenes }) => (
        <section key={title} class="m-block">
          <SectionHead title={title} />
          <div class="m-lanes home-tools">
            {scenes.map((scene) => (
              <button key={scene.id} type="button" onClick={() => home.openScene(scene.id)}>
                <Icon name={ownIcons[scene.id] ?? scene.icon} />
                {scene.title}
              </button>
            ))}
            {scenes.length % IN_A_ROW > 0 && (
              <span style={{ gridColumn: `span ${IN_A_ROW - (scenes.length % IN_A_ROW)}` }} />
            )}
          </div>
        </section>
      ))}
      <p class="m-muted home-close">电脑管资料，手机管现场</p>
    </>
  )
}
