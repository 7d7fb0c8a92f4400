/*
 * Draws the desk around the chosen view. `choices.view` selects the heading from `VIEWS` and the
 * components from `CONTENT`, while the desk from `useNewDesk` is provided through `DeskContext` to
 * everything drawn inside.
 */
import type { ComponentType } from 'preact'
import type { DeskChoices } from '../choices.ts'
import { EntryDialog } from '../entry/dialog.tsx'
import { GrowthActions, GrowthView } from '../growth/view.tsx'
import { LedgerActions, LedgerView } from '../ledger/view.tsx'
import { OverviewView } from '../overview/view.tsx'
import { SyncActions, SyncView } from '../sync/view.tsx'
import { TeamsActions, TeamsView } from '../teams/view.tsx'
import { DeskContext, useNewDesk } from '../use-desk.ts'
import { Navigation } from './navigation.tsx'
import { TopBar } from './top-bar.tsx'
import { VIEWS, type ViewKey } from './views.ts'

/**
 * The `Record` type makes a view key without content a type error. `Actions` go beside the heading
 * and may be left out.
 */
const CONTENT: Record<ViewKey, { View: ComponentType; Actions?: ComponentType }> = {
  overview: { View: OverviewView },
  ledger: { View: LedgerView, Actions: LedgerActions },
  teams: { View: TeamsView, Actions: TeamsActions },
  growth: { View: GrowthView, Actions: GrowthActions },
  sync: { View: SyncView, Actions: SyncActions },
}

export function DeskFrame({ choices }: { choices: DeskChoices }) {
  const desk = useNewDesk(choices)
  // The view is part of the key of `main`, so changing it unmounts the old view along with its
  // local state. What has to outlast that belongs in `choices` or the desk.
  const view = choices.view.value
  const { title, subtitle, needsTeam } = VIEWS[view]
  const { View, Actions } = CONTENT[view]
  // The entry dialog stands outside `main`, so a change of view does not unmount it.
  return (
    <DeskContext.Provider value={desk}>
      <div class="desk">
        <Navigation />
        <TopBar />
        {/* An open dialog of one school's view must not stand over another school. */}
        <main key={`${view} ${desk.scope.identity}`}>
          <header class="desk-head">
            <div class="m-grow">
              <h1>{title}</h1>
              <small>{subtitle}</small>
            </div>
            {Actions && <Actions />}
          </header>
          {needsTeam && !desk.team.ready && (
            <p class="m-strip warn">请先在右上角选择队伍；桌面总览、台账和成长只统计当前队伍。</p>
          )}
          <View />
        </main>
        {desk.entry.state.value.open && <EntryDialog />}
      </div>
    </DeskContext.Provider>
  )
}
