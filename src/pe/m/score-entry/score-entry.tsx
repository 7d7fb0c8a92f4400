/*
 * Publishes what pages need to choose a class and project before scores are entered. The same
 * components serve two kinds of page: the functions ending in Html turn them into text for pages
 * that put markup together, while SelectionBar renders them directly. Both kinds share one set of
 * bars, made once when the module loads. Links get their token through tokenFor, which looks for
 * the hub at each call, so a hub published later is still found.
 */
import { useLayoutEffect } from 'preact/hooks'
import { browserEnv } from '../../../kit/env/browser-env.ts'
import { publish, published } from '../../../kit/publish.ts'
import { markup } from '../../../kit/ui/markup.ts'
import type { MHub } from '../hub/mhub-api.ts'
import { classUrl, connectionUrl, homeUrl } from './class-scope/links.ts'
import {
  blockedKind,
  type CurrentClass,
  classEntries,
  findClass,
  isPrimaryClassName,
  sameClass,
} from './class-scope/score-classes.ts'
import {
  ClassChooser,
  type ProjectChip,
  ProjectChipButton,
  ProjectRail,
  type ProjectRailSpec,
  type SelectionBarOptions,
  SelectionBarView,
  type Step,
  Steps,
  stepFor,
} from './selection/bar.tsx'
import { type BlockedSpecOptions, blockedSpec, type EmptyStateSpec } from './selection/blocked.ts'
import { EmptyStateCard } from './selection/card.tsx'
import { createMirror } from './selection/mirror.tsx'
import { createBars, type SelectionBarMountOptions } from './selection/mount.ts'

const TITLES: Readonly<Record<string, string>> = {
  fitness: '体质健康',
  final: '期末成绩',
  entrance: '体育中考',
}

/** Without the hub the page is a plain one, and its links carry the token that they are given. */
const tokenFor = (given = '') =>
  published<Pick<MHub, 'navigationToken'>>('MHUB')?.navigationToken(given) ?? given

/**
 * Gets the function and not a token, since the hub may not be there yet when this runs.
 */
const bars = createBars(browserEnv(), tokenFor)

/** What stands before every score entry: class, project, and what to do when one is missing. */
export const PE_SCORE_ENTRY = publish('PE_SCORE_ENTRY', {
  version: '1.0.0',
  // Asks for own keys only: 'constructor' would otherwise find an inherited member. Unknown
  // domains get the general title.
  titleOf: (domain: string) => (Object.hasOwn(TITLES, domain) && TITLES[domain]) || '成绩登记',
  // Null and undefined become empty text, while 0 and false are still written out.
  esc: (value: unknown) => markup(String(value ?? '')),
  isPrimaryClassName,
  classEntries,
  findClass,
  sameClass,
  classUrl: (address: string, entry: CurrentClass, base?: string) => classUrl(address, entry, tokenFor, base),
  // Here the token is settled first and handed over as text, whereas classUrl receives tokenFor
  // itself.
  homeUrl: (current?: Partial<CurrentClass> | null, token?: string) => homeUrl(current, tokenFor(token)),
  connectionUrl: (token?: string) => connectionUrl(tokenFor(token)),
  stepFor,
  stepsHtml: (step?: Step) => markup(<Steps step={step} />),
  chipHtml: (chip: ProjectChip) => markup(<ProjectChipButton {...chip} />),
  classPickerHtml: (options: Omit<SelectionBarOptions, 'domain'>) => markup(<ClassChooser {...options} />),
  projectsHtml: (projects: ProjectRailSpec) => markup(<ProjectRail {...projects} />),
  barHtml: (options: SelectionBarOptions) => markup(<SelectionBarView {...options} />),
  emptyHtml: (spec: EmptyStateSpec) => markup(<EmptyStateCard {...spec} />),
  blockedSpec: (kind: string, options: BlockedSpecOptions = {}) =>
    blockedSpec(kind, { ...options, token: tokenFor(options.token) }),
  blockedKind,
  ...bars,
  mirror: createMirror(browserEnv().clock),
})

/** The bar on a page that is drawn by components. It also serves the blocked states of that page. */
export function SelectionBar({
  guard,
  navigate,
  href,
  ...bar
}: SelectionBarOptions & Omit<SelectionBarMountOptions, 'entries' | 'current'>) {
  const { entries, current } = bar
  // Has no dependency list, so it runs after every render and mount gets the entries and class
  // just drawn, before the browser paints.
  useLayoutEffect(() => {
    bars.mount(document.body, { entries, current, guard, navigate, href })
  })
  return <SelectionBarView {...bar} />
}
