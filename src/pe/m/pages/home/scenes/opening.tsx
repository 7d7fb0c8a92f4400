/*
 * Carries out what a press on an entry leads to. `openScene` gathers the facts, lets `openingOf`
 * decide, and then shows a sheet, changes the tab, or opens the analysis or a page. A page of an
 * entry marked `lesson` also gets the active lesson in its address, if that lesson still fits the
 * class.
 */
import type { Signal } from '@preact/signals'
import type { ComponentChild } from 'preact'
import { type AnalysisKind, analysisAddress, leaveAnalysisRoute } from '../../../score-page/analysis-route.ts'
import { withLesson } from '../../../shell/lessons/resolution.ts'
import { ScopeSheet } from '../classes/scope-sheet.tsx'
import type { HomeContext } from '../context.ts'
import { stillHolds } from '../lessons/active.ts'
import { openingOf, sceneOf } from './entries.ts'

/** Opens an entry for the selected class; a sheet on `layer` says why when its records could not be booked. */
export function openScene(home: HomeContext, id: string, layer: Signal<ComponentChild>): void {
  // An unknown id does nothing.
  const entry = sceneOf(id)
  if (!entry) return
  const { selected, config, inApp, hub } = home
  const opening = openingOf(entry, {
    selected: selected.peek(),
    peScope: home.peScope(),
    local: config.__local === true,
    inApp,
    token: hub.navigationToken(),
  })
  if (opening.to === 'refusal') {
    const close = () => {
      layer.value = null
    }
    // The key gives each entry a fresh sheet. Returning here means that a refused press is not
    // counted as a use.
    layer.value = <ScopeSheet key={id} home={home} scene={entry} onClose={close} />
    return
  }
  if (!('uncounted' in opening)) home.scenes.countUse(id)
  if (opening.to === 'tab') home.setTab(opening.tab)
  else if (opening.to === 'analysis') openAnalysis(home, opening.kind, opening.from)
  else home.openPage(entry.lesson ? withActiveLesson(home, opening.address) : opening.address)
}

/** Opens the analysis page, which reads from the kept record what it is to show. */
export function openAnalysis(home: HomeContext, kind: AnalysisKind, from: 'class' | 'records'): void {
  const { name = '', id = '' } = home.selected.peek() ?? {}
  // Left before the page is opened, as the page reads it. Without a class, name and id are empty
  // strings.
  leaveAnalysisRoute(home.env, { kind, from, className: name, classId: id })
  home.openPage(analysisAddress(name))
}

function withActiveLesson(home: HomeContext, address: string): string {
  // Comes before the lesson is read, so that the lesson is seen as this call leaves it.
  home.checkLesson()
  const lesson = home.lesson.peek()
  if (!lesson) return address
  const { id, name } = home.selected.peek() ?? {}
  const scope = { classId: id, className: name, peClassId: home.peScope().peClassId }
  if (stillHolds(home.config, lesson, scope)) return withLesson(address, lesson)
  // A lesson that no longer fits the selected class is dropped for the whole home page, and this
  // page opens without one.
  home.takeLesson(undefined)
  return address
}
