import { batch, effect, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { IdentityLease } from '../../../analysis/lease.ts'
import { PE_M_ANALYSIS } from '../../../analysis/rules/pe-m-analysis.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { type AnalysisKind, takeAnalysisRoute } from '../../score-page/analysis-route.ts'
import type { ComputerReader } from './computer/computer.ts'
import type { Picks } from './filters.ts'
import type { IdentityClient } from './identity/identity.ts'
import { createFramedReport } from './reports/framed-report.ts'
import { createHistory } from './reports/history.ts'
import type { SavedReports } from './saved/saved-reports.ts'
import { type Shown, show } from './shown.ts'
import { createSources } from './sources/sources.ts'

export type Session = ReturnType<typeof createSession>

interface Deps {
  env: Pick<Env, 'page' | 'session' | 'clock'>
  hub: Pick<MHub, 'verifyNativeAccount' | 'computerAddress'>
  identity: IdentityClient
  computer: ComputerReader
  savedReports: SavedReports
  /** Somebody else is signed in: nothing of this page is theirs. */
  onOtherTeacher(): void
}

export function createSession({ env, hub, identity, computer, savedReports, onOtherTeacher }: Deps) {
  const route = takeAnalysisRoute(env)
  const query = env.page.address().searchParams
  const hinted = { id: route?.classId ?? '', name: route?.className || query.get('c') || '' }
  const business = signal<AnalysisKind>(route?.kind ?? 'fitness')
  const picks = signal<Picks>(hinted.id || hinted.name ? { class: hinted } : {})
  const shown = signal<Shown>()
  const teacher = signal<'checking' | 'known' | 'none'>('checking')
  /** The latest; it may have ended, and still says whose page this is. */
  let lease: IdentityLease | undefined
  let resuming = false

  const history = createHistory(savedReports, () => lease)
  const detailed = createFramedReport((asked) => shown.value === asked && (lease?.check() ?? true))
  const sources = createSources({
    identity,
    computer,
    visible: () => env.page.visible(),
    onChosen: ({ madeFor, feed }) =>
      batch(() => {
        if (madeFor) business.value = madeFor
        // No real class is among fictional ones.
        if (feed.source.kind === 'synthetic') picks.value = {}
      }),
  })

  const requests = PE_M_ANALYSIS.createRequestScope()
  let drawing: Promise<void> | undefined
  effect(() => {
    const asked = { selection: sources.selection.value, business: business.value, picks: picks.value }
    drawing = requests
      .run(() => asked.selection && show(asked.selection, asked.business, asked.picks))
      .then((latest) => {
        if (latest !== null) shown.value = latest
      })
  })

  async function confirmTeacher(): Promise<void> {
    try {
      const fresh = await identity.run((given) => given)
      if (lease && lease.key !== fresh.key) return onOtherTeacher()
      lease = fresh
      teacher.value = 'known'
    } catch {
      if (!lease) teacher.value = 'none'
    }
  }

  /** Whatever belongs to the teacher is read under a new lease. All of it shares one question to the app. */
  async function resume(): Promise<void> {
    if (resuming) return
    resuming = true
    // The hub masks the page from now on whenever the teacher may have changed.
    hub.verifyNativeAccount().catch(() => undefined)
    const readings = Promise.all([sources.renew(), history.list()])
    await confirmTeacher()
    resuming = false
    await readings
    // The way to sign in says it better.
    if (!lease) sources.failure.value = ''
    await drawing
  }

  identity.onChange((now) => {
    if (now) void resume()
  })

  return {
    business,
    shown,
    detailed,
    teacher,
    history,
    sources,
    computer,
    cameFrom: route?.from,
    wantsHistory: query.get('history') === '1',
    resume,

    pick(chosen: Picks): void {
      picks.value = { ...picks.value, ...chosen }
    },

    /** Of the computer that the phone is paired with; empty without one. */
    computerAddress(): string {
      try {
        return hub.computerAddress()
      } catch {
        return ''
      }
    },

    /** Asks the app whether the page is still that of the teacher who is signed in. */
    async sameTeacher(): Promise<boolean> {
      const owner = lease?.key
      return !owner || identity.run(({ key }) => key === owner).catch(() => false)
    },
  }
}
