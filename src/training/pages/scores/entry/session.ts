import { createScoreDraft, type ScoreDraft } from './draft/draft.ts'
import { createDraftReview, type DraftReview } from './draft/review.ts'
import type { EntryPlace, EntryServices } from './place.ts'
import { createRoster, type EntryRoster } from './roster.ts'
import { createSaving, type Saving } from './saving.ts'

/** What every mode and tool of score entry works on. */
export interface Entry {
  services: EntryServices
  place: EntryPlace
  draft: ScoreDraft
  review: DraftReview
  roster: EntryRoster
  saving: Saving
  /** Takes up what has become of the stored draft meanwhile. Once it is empty, no failure is left either. */
  takeUp(): Promise<void>
}

/** An ordinary draft is on the page at once; `review.load()` does whatever takes a wait. */
export function createEntry(services: EntryServices, place: EntryPlace): Entry {
  const draft = createScoreDraft(services, place)
  const review = createDraftReview(services, place, draft)
  const saving = createSaving(services, place, draft)
  draft.read()
  return {
    services,
    place,
    draft,
    review,
    roster: createRoster(services.store, place, draft),
    saving,
    async takeUp() {
      await review.load()
      if (draft.loaded.peek() && !draft.hasContent()) saving.failure.value = undefined
    },
  }
}
