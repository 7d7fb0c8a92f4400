/** One step of a page's tour. All texts are shown as they are, never as markup. */
export interface TourStep {
  /** The card's title. */
  t: string
  /** What there is to say. */
  d: string
  /** Selects the element that is pointed at. Without it the card stands in the middle of a dark page. */
  sel?: string
  /** The side of the element that the card stands on; below it when nothing is said. */
  place?: 'top' | 'bottom' | 'left' | 'right'
  /** The teacher goes on by clicking the element itself. */
  kind?: 'click'
  /** What must be there first, what to do, and what to look at afterwards. */
  before?: string
  action?: string
  result?: string
}

export interface TourDefinition {
  /** Names the page above every step. */
  title: string
  steps: readonly TourStep[]
}

/** The tours of all pages, by page key. */
export type TourTable = Readonly<Record<string, TourDefinition>>
