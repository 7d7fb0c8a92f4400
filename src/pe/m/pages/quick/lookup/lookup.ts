/*
 * Holds the state of the exam lookup in signals. The city decides the standard, the standard
 * offers the projects, and typing or choosing a project passes the pair to scoreTyped. The typed
 * text is a plain variable, so a change of it reaches the screen only through score(). Changing
 * the city or the sex clears the result but keeps the text.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { Catalogue, NamedRegion } from '../../../../entrance/catalogue/catalogue.ts'
import { CITIES } from '../../../../entrance/catalogue/regions.ts'
import type { EntranceProject, EntranceStandard } from '../../../../entrance/standard.ts'
import { type Scored, scoreTyped } from './score.ts'

const REGION_KEY = 'qk-region'
const FIRST_REGION = '330100'

/** Scores one typed result by a city's entrance exam. Only the city is remembered. */
export interface Lookup {
  /** The cities that have a table this year. */
  readonly regions: readonly NamedRegion[]
  readonly standard: ReadonlySignal<EntranceStandard>
  readonly sex: ReadonlySignal<string>
  /** Stays when the other sex is chosen, until another one is. */
  readonly project: ReadonlySignal<EntranceProject | undefined>
  /**
   * Undefined while nothing is typed, and after a change of city or sex until the next typing or
   * choice of project.
   */
  readonly result: ReadonlySignal<Scored | undefined>
  chooseRegion(code: string): void
  chooseSex(sex: string): void
  chooseProject(project: EntranceProject): void
  type(text: string): void
}

export function createLookup(
  { local, clock }: Pick<Env, 'local' | 'clock'>,
  catalogue: Pick<Catalogue, 'getStandard'>,
): Lookup {
  // Taken once, so a page left open over New Year keeps the tables it began with.
  const year = new Date(clock.now()).getFullYear()
  // Cities without projects are left out, so none can be picked that has nothing to score. The
  // list shows 宁波 for 宁波市; the standard keeps its own full name.
  const regions = CITIES.filter(({ code }) => catalogue.getStandard(code, year).projects.length > 0).map(
    ({ code, name }) => ({ code, name: name.replace('市', '') }),
  )
  const remembered = local.get(REGION_KEY) || FIRST_REGION
  // A remembered city that is no longer offered gives way to the first in the list. Only when no
  // city is offered does the remembered code stand, so that there is always a code to ask the
  // catalogue for.
  const region = signal((regions.find(({ code }) => code === remembered) ?? regions[0])?.code ?? remembered)
  const standard = computed(() => catalogue.getStandard(region.value, year))
  const sex = signal('男')
  const project = signal(standard.value.projects[0])
  const result = signal<Scored | undefined>(undefined)
  let typed = ''

  const score = () => {
    // Empty text gives no result rather than a problem, so a cleared field shows no complaint.
    result.value = project.value && typed ? scoreTyped(project.value, typed) : undefined
  }
  return {
    regions,
    standard,
    sex,
    project,
    result,
    chooseRegion(code) {
      region.value = code
      // Must come after the new region: reading the computed standard here already yields the new
      // city's table. The other way round, the project would come from the old city and be scored
      // by its bands.
      project.value = standard.value.projects[0]
      result.value = undefined
      try {
        local.set(REGION_KEY, code)
      } catch {
        // The next opening shows which city it begins with.
      }
    },
    chooseSex(chosen) {
      sex.value = chosen
      result.value = undefined
    },
    chooseProject(chosen) {
      project.value = chosen
      score()
    },
    type(text) {
      typed = text.trim()
      score()
    },
  }
}
