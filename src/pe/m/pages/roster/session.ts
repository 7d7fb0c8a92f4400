/*
 * Holds the state behind the roster page and the ways out of it. config and asked are the sources;
 * choices, selection and entries are computed from them, so a fresh config or another class
 * reaches the list without further calls. The class is settled before the arrival is read, because
 * a kept place counts only for the class now selected. Leaving for a student keeps the place
 * first, then notes the step in the history, then opens the address.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import {
  type ClassChoice,
  type ClassSelection,
  classChoices,
  selectClass,
} from '../../recording/class/choices.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { pageLink } from '../../score-entry/page-link.ts'
import { type Entry, entriesOf } from './entries.ts'
import { keepFresh } from './freshness.ts'
import { createPhotoFlow, type PhotoDeps, type PhotoFlow } from './photo-flow.ts'
import { keepForHome, keepPlace, nameClassInAddress, type RosterHistory, takeArrival } from './place.ts'

export interface RosterSession {
  readonly config: ReadonlySignal<HubConfig>
  readonly ended: PageLife['ended']
  readonly choices: ReadonlySignal<ClassChoice[]>
  /** The class that was asked for; both empty while there is none. */
  readonly asked: ReadonlySignal<{ name: string; id: string }>
  readonly selection: ReadonlySignal<ClassSelection>
  readonly entries: ReadonlySignal<Entry[]>
  readonly query: ReadonlySignal<string>
  readonly letter: ReadonlySignal<string>
  readonly photos: PhotoFlow
  /** How many classes the phone's own roster holds. */
  ownClasses(): number
  /** The address of another page, for the selected class. */
  link(page: string, more?: Record<string, string>): string
  choose(key: string): void
  search(text: string): void
  chooseLetter(letter: string): void
  /** Call it before the page is left for one that leads back here. */
  keepPlace(): void
  openStudent(key: string): void
  openHome(tab: string): void
}

interface Deps extends Pick<PhotoDeps, 'makePhoto' | 'tell'> {
  env: Env
  hub: MHub
  life: PageLife
  history: RosterHistory
  /** Notes in the history that the page opens another one. */
  forward(address: string): void
}

export function createSession({ env, hub, life, history, forward, makePhoto, tell }: Deps): RosterSession {
  const { className, classId } = readClassAddress(env.page.address())
  const config = signal(life.config)
  const choices = computed(() => classChoices(config.value))
  const asked = signal({ name: className, id: classId })
  // The class that the page opens with by itself stays the teacher's when another one is added before it.
  const askForFirst = () => {
    // Any class already asked for, by name or id, ends this early, so a later config cannot move
    // the page to another class.
    const name = asked.peek().name || asked.peek().id ? undefined : firstName(choices.peek())
    if (name) asked.value = { name, id: '' }
  }
  // Runs before the arrival is compared below; otherwise a page opened without a class would have
  // none to match the kept place against.
  askForFirst()
  const selection = computed(() => selectClass(config.value, asked.value, choices.value))
  const entries = computed(() => entriesOf(selection.value.students))
  const scope = life.binding.formScope
  // Peeks, so callers do not subscribe to the selection, and gives undefined for every state but
  // 'valid'.
  const usableClass = () => (selection.peek().state === 'valid' ? selection.peek().choice : undefined)

  const arrival = takeArrival(env, history)
  const { returned } = arrival
  // The kept search and letter come back only if the address brings no search of its own and both
  // scope and class match. Without a usable class the names cannot match, so the list starts
  // unfiltered.
  const returns =
    !arrival.query &&
    returned?.scope === scope &&
    returned.className === usableClass()?.name &&
    returned.classId === usableClass()?.id
  const query = signal(returns ? returned.query : arrival.query)
  const letter = signal(returns ? returned.letter : '')

  const handOver = createHandOver(env, { hub, life })
  const photos = createPhotoFlow({ hub, life, handOver, config, selection, entries, makePhoto, tell })
  keepFresh(env, { hub, life, config, heard: photos.forgetSent })
  // subscribe runs the callback at once and again on each new config, so a page that opened with
  // no classes gets its first one when the list arrives.
  config.subscribe(askForFirst)

  const open = (address: string) => {
    forward(address)
    env.page.open(address)
  }

  const session: RosterSession = {
    config,
    ended: life.ended,
    choices,
    asked,
    selection,
    entries,
    query,
    letter,
    photos,
    // Rows without a class count together as one class: rows of 一班, 一班 and an empty name give 2.
    ownClasses: () => new Set(hub.localRoster().map((row) => row.className || '未分班')).size,
    link(page, more) {
      // Without a choice the asked name still goes along, but with an empty id.
      const { name, id } = selection.value.choice ?? { name: asked.value.name, id: '' }
      // c, cid and t come after the spread, so more cannot replace them.
      return pageLink(page, { ...more, c: name, cid: id, t: hub.navigationToken() })
    },
    choose(key) {
      const choice = choices.peek().find((each) => each.key === key)
      if (!choice) return
      // Batched so that nobody sees the new class filtered by the old search; search('') clears
      // the letter as well.
      batch(() => {
        asked.value = { name: choice.name, id: choice.id }
        session.search('')
      })
      nameClassInAddress(env, choice)
    },
    search(text) {
      query.value = text
      letter.value = ''
    },
    chooseLetter(next) {
      // Pressing the chosen letter again clears it. The search text stays, whereas a new search
      // drops the letter.
      letter.value = letter.peek() === next ? '' : next
    },
    keepPlace() {
      const choice = usableClass()
      if (!choice) return
      const place = { className: choice.name, classId: choice.id, query: query.peek(), letter: letter.peek() }
      // The bare name is the imported function, not this method, which is reachable only through
      // session; so this is no recursion.
      keepPlace(env, history, { scope, ...place })
    },
    openStudent(uid) {
      // Must precede open, since the place is written onto the history entry that is current now.
      session.keepPlace()
      open(session.link('student', { uid }))
    },
    openHome(tab) {
      // The class reaches the home page through what is kept here; the link itself carries only
      // the token.
      keepForHome(env, tab, usableClass() ?? { name: '', id: '' })
      open(pageLink('index', { t: hub.navigationToken() }))
    },
  }
  return session
}

/** Where two classes share a name, the teacher has to choose. */
function firstName(choices: readonly ClassChoice[]): string | undefined {
  const names = choices.map(({ name }) => name)
  // Names A, A, B make a set of 2 against 3 names, so none is picked. An empty list passes the
  // test, but its first name is undefined too.
  return new Set(names).size === names.length ? names[0] : undefined
}
