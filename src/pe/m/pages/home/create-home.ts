/*
 * Builds the state behind the home page and joins it into one context for its panels and scenes.
 * Scroll places, tabs, class selection and the entered lesson each keep their own state; the
 * context hands out their signals and adds the rules between them, such as dropping a lesson when
 * another class is chosen. Listeners are set during createHome itself, so stop is due even if open
 * was never called. Recovery exists only from follow onwards, and a request to check the
 * configuration before that does nothing.
 */
import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { ComponentChild } from 'preact'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { pageLink } from '../../score-entry/page-link.ts'
import { followHub } from '../../shell/hub-signals.ts'
import type { Navigation } from '../../shell/navigation/navigation.ts'
import { createClassSelection } from './classes/selection.ts'
import type { HomeContext, HomeStart } from './context.ts'
import { createTabScroll, type Scroller } from './frame/tab-scroll.ts'
import { createTabs, tabOf } from './frame/tabs.ts'
import { createActiveLesson, keptLesson } from './lessons/active.ts'
import { openAnalysis, openScene } from './scenes/opening.tsx'
import { createScenePreferences } from './scenes/preferences.ts'
import { type Recovery, startRecovery } from './start/recovery.ts'
import { followNames } from './teacher/names.ts'

export interface HomeParts {
  env: Env
  hub: MHub
  nav: Navigation | undefined
  scroller: Scroller
}

/** One drawing of the home page, before anything of it is on the screen. */
export interface Home {
  context: HomeContext
  /** The sheet that lies over the page. */
  layer: ReadonlySignal<ComponentChild>
  startupNote: Signal<string>
  /** Chooses the panel that is shown first. */
  open(): void
  /** To be called once the page is drawn: looks out for a newer configuration from now on. */
  follow(): void
  stop: Stop
}

export function createHome({ env, hub, nav, scroller }: HomeParts, start: HomeStart): Home {
  const { account, config } = start
  const { names, stop: stopNames } = followNames(env, account)
  const { connection, queueCount, stop: stopHub } = followHub(env.page, hub)
  // Scroll and tabs need each other, so the panel is asked for through a function. It may only be
  // called once the next line has run, which holds because scroll calls it from its event
  // listeners alone.
  const scroll = createTabScroll(env, scroller, () => tabs.panel.peek())
  const tabs = createTabs({ env, nav, scroll, trainingApp: env.bridge('peAccount') !== undefined })
  // Read once, before createActiveLesson, which may remove the stored lesson when it no longer
  // holds. Selection and lesson thus begin from the same answer.
  const kept = keptLesson({ env, hub })
  const selection = createClassSelection(env, config, kept)
  const { selected } = selection
  // Works out the scope anew at each call, so it follows the selected class, and peeks so that a
  // component calling it is not subscribed to the selection.
  const peScope = () => {
    const { id, name } = selected.peek() ?? {}
    return resolveScope(config, { rosterClassId: id, className: name })
  }
  // The scope is a snapshot of the class selected at the start. Later changes of class reach the
  // lesson through selectClass below.
  const activeLesson = createActiveLesson({
    env,
    hub,
    config,
    kept,
    scope: { classId: selected.peek()?.id, className: selected.peek()?.name, peClassId: peScope().peClassId },
  })
  const { lesson } = activeLesson
  // 课堂 names the lesson, also to a teacher who comes back to the page hours later.
  const lessonStops = [
    tabs.onTab(activeLesson.check),
    env.page.on('visibilitychange', activeLesson.check),
    env.page.on('pageshow', activeLesson.check),
  ]
  const layer = signal<ComponentChild>(null)
  const startupNote = signal('')
  const classListOpen = signal(false)
  const classSearch = signal('')
  let recovery: Recovery | undefined
  /** The page began without the computer's classes, but they have come since. */
  const mayFindClasses = () => {
    // Without Android or an account there is no copy to ask for, and a copy that is itself marked
    // __local does not count as classes having come.
    const copy = start.android && account ? hub.cachedConfig() : null
    return copy !== null && !copy.__local
  }

  // The order of the spreads matters: selection brings a selectClass of its own, and the one
  // defined further down must replace it, or a change of class would leave the old lesson
  // standing.
  const context: HomeContext = {
    ...start,
    ...selection,
    env,
    hub,
    names,
    connection,
    queueCount,
    sameTeacher: () => isSameTeacher(hub, start),

    panel: tabs.panel,
    setTab: tabs.setTab,
    onTab: tabs.onTab,
    back() {
      if (nav) nav.back()
      else tabs.setTab('workbench')
    },
    openPage(address) {
      nav?.forward(address)
      env.page.open(address)
    },
    connectionPage: () => pageLink('connection', { t: hub.navigationToken() }),
    todoListPage: () => `${pageLink('todo', { t: hub.navigationToken() })}#list`,

    selectClass(entry) {
      const entered = lesson.peek()
      const other = entered && (entered.rosterClassId !== entry.id || entered.className !== entry.name)
      // Goes before the selection, so that the new class is not paired with the old lesson. With a
      // lesson of class 7 entered, choosing 8 drops it from page, storage and address, while
      // choosing 7 again under the same name keeps it.
      if (other) activeLesson.take(undefined)
      selection.selectClass(entry)
    },
    peScope,
    classListOpen,
    classSearch,
    chooseClass() {
      if (tabs.panel.peek() !== 'register') {
        scroll.forget('register')
        tabs.setTab('register')
      }
      classSearch.value = ''
      // An empty list is still opened if the configuration is not local. A local one without
      // classes first looks for a newer configuration, and leads to the roster page only if the
      // hub has none to offer.
      if (selection.classes.length > 0 || !config.__local) classListOpen.value = true
      else if (mayFindClasses()) recovery?.check()
      else context.openPage('local-roster.html')
    },

    lesson,
    takeLesson(entered) {
      if (entered) {
        scroll.forget('register')
        classListOpen.value = false
      }
      activeLesson.take(entered)
    },
    checkLesson: activeLesson.check,

    openScene: (id) => openScene(context, id, layer),
    openAnalysis: (kind, from) => openAnalysis(context, kind, from),
    scenes: createScenePreferences(env),

    startupNote,
    checkConfig: () => recovery?.check(),
    reload() {
      const { name: c, id: cid } = selected.peek() ?? {}
      // The tab goes through tabOf because the panel `class` is called `classroom` in addresses,
      // where `class` would open `register`.
      const address = pageLink('index', { c, cid, tab: tabOf(tabs.panel.peek()), t: hub.navigationToken() })
      env.page.open(address, 'replace')
    },
  }

  return {
    context,
    layer,
    startupNote,
    open: tabs.open,
    follow() {
      recovery = startRecovery(context)
    },
    stop() {
      // The first entry is undefined if follow was never called, hence the optional call in the
      // loop.
      const stops = [recovery?.stop, ...lessonStops, tabs.stop, scroll.stop, stopHub, stopNames]
      for (const stop of stops) stop?.()
    },
  }
}

/** Whether teacher, school and computer are still those that the page was opened for. */
export function isSameTeacher(hub: MHub, { account, destination }: HomeStart): boolean {
  // A page opened without an account has no owner to compare, so it counts as unchanged.
  if (!account) return true
  try {
    const { accountId, workspaceId } = hub.verifiedOwner()
    const same = accountId === account.accountId && workspaceId === account.workspaceId
    return same && hub.draftScope() === destination
  } catch {
    // An owner or scope that the hub cannot name, and throws for, counts as a different one.
    return false
  }
}
