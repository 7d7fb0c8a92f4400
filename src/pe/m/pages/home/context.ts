import type { ReadonlySignal, Signal } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { MHub, StablePair } from '../../hub/mhub-api.ts'
import type { AccountIdentity, Connection, HubConfig, StudentRow } from '../../hub/records.ts'
import type { ClassScope } from '../../score-entry/class-scope/resolve.ts'
import type { AnalysisKind } from '../../score-page/analysis-route.ts'
import type { LessonContext } from '../../shell/lessons/resolution.ts'
import type { ScenePreferences } from './scenes/preferences.ts'

/** The panels of the home page by the names that stand in `data-panel`. `register` is 课堂, `class` is 班级. */
export type HomePanel = 'home' | 'register' | 'class' | 'tools' | 'training' | 'records' | 'me'

/** One class that the teacher can work with. */
export interface HomeClassEntry {
  /** The roster class; empty when the class's students carry none. */
  id: string
  name: string
  students: readonly StudentRow[]
}

/** Who and what the page was opened for. */
export interface HomeStart {
  /** The teacher whom the app confirmed; nothing in a plain browser. */
  account: AccountIdentity | undefined
  /** The hub's `draftScope` and `stablePairBinding` right after the teacher was confirmed. */
  destination: string
  pairBinding: StablePair | null
  /** What the page is drawn from. A newer configuration reaches it by a reload alone. */
  config: HubConfig
  /** It is the phone's own copy: the computer has yet to be asked. */
  fromCopy: boolean
  /** Served from the app's own local address. */
  inApp: boolean
  /** The app around the page is the Android one. */
  android: boolean
}

/** Everything that the pieces of the home page share. Made once for each drawing, and handed to every piece. */
export interface HomeContext extends HomeStart {
  env: Env
  hub: MHub
  /** False once another teacher, school or computer has taken over: show nothing of theirs then. */
  sameTeacher(): boolean

  /** How the teacher is called; the school is empty where the phone does not know it. */
  names: ReadonlySignal<{ teacher: string; school: string }>
  connection: ReadonlySignal<Connection>
  /** Records that still wait to be sent. */
  queueCount: ReadonlySignal<number>

  panel: ReadonlySignal<HomePanel>
  /** Takes any tab name that addresses and buttons know (`workbench`, `class`, `me`, ...). */
  setTab(tab: string): void
  /** Told after each change of the panel; `fromHistory` when the teacher went back or forward to it. */
  onTab(listener: (panel: HomePanel, fromHistory: boolean) => void): Stop
  /** One step back, as with the back key. */
  back(): void
  /** Leaves for another page so that the way back leads here. */
  openPage(address: string): void
  /** Addresses with what they need outside the app. */
  connectionPage(): string
  todoListPage(): string

  classes: readonly HomeClassEntry[]
  selected: ReadonlySignal<HomeClassEntry | undefined>
  /** The one class that name and id mean beyond doubt. */
  findClass(name: string, id: string): HomeClassEntry | undefined
  selectClass(entry: HomeClassEntry): void
  /** Whether the selected class is one of the computer's PE classes. */
  peScope(): ClassScope
  /** Name and id, joined by `|`, of a remembered class that the configuration does not hold; else empty. */
  unresolvedClass: string
  /** Shows 课堂 with its list of classes open. */
  chooseClass(): void
  /** Whether that list is open. */
  classListOpen: Signal<boolean>
  /** What is searched for in 课堂. */
  classSearch: Signal<string>

  /** The lesson that the teacher entered; roll call, tests and points carry it on. */
  lesson: ReadonlySignal<LessonContext | undefined>
  /** Also keeps it for the next visit; without a lesson the kept one is dropped. */
  takeLesson(lesson: LessonContext | undefined): void
  /** Drops the lesson if it is over. To be called before anything is opened for it. */
  checkLesson(): void

  /** Opens an entry such as `go-rollcall` for the selected class, or says why that cannot be. */
  openScene(id: string): void
  openAnalysis(kind: AnalysisKind, from: 'class' | 'records'): void
  scenes: ScenePreferences

  /** What opening took, in words for the settings; empty until the page stands. */
  startupNote: ReadonlySignal<string>
  /** A newer configuration may be at hand: reloads the page for it as soon as that disturbs nobody. */
  checkConfig(): void
  /** Opens the page anew, on the same panel and for the same class and lesson, whatever its address once asked for. */
  reload(): void
}

/** A panel, or a section of one. It starts its timers and listeners in effects, which end with the drawing. */
export type HomePiece = (props: { home: HomeContext }) => ComponentChildren
