import { batch, computed, signal } from '@preact/signals'
import { isBlank } from '../../../../../kit/plain-data.ts'
import type { Current } from '../../../../identity/people.ts'
import type { Changes } from '../../../../vault/contents.ts'
import { withTyped } from '../../sent-form.ts'
import type { EntryPlace, EntryServices } from '../place.ts'
import {
  athleteField,
  type DraftForm,
  type DraftReviewItem,
  draftDefinition,
  EMPTY_FORM,
  type LegacyRecoveryMark,
  packDraft,
  readStoredDraft,
  type ScoreEntryDraft,
  withoutPending,
} from './format.ts'

const NOT_SAVED = '草稿尚未保存，原输入保留，请重试'

export type ScoreDraft = ReturnType<typeof createScoreDraft>

/** The draft of one place: what is typed, and its copy in the vault. Only a draft that is `loaded` is written. */
export function createScoreDraft(services: EntryServices, place: EntryPlace) {
  const { vault, navigation, createScoreAttempts } = services
  const name = JSON.stringify([place.teamId, place.item.key, place.date, place.teamOnly])
  const key = navigation.trainingScopedKey('draft', name)
  const definition = draftDefinition(place.item)

  const form = signal(EMPTY_FORM)
  const field = <Name extends keyof DraftForm>(member: Name) => computed(() => form.value[member])
  const pasteMode = field('pasteMode')
  const filterClass = field('filterClass')
  const filterEvent = field('filterEvent')
  /** Another object whenever the coach has changed whom or how they are recording. */
  const context = computed(() => [pasteMode.value, filterClass.value, filterEvent.value])

  const loaded = signal(false)
  const notice = signal('')
  const underReview = signal<DraftReviewItem>()
  const retained = signal<readonly string[]>([])
  let attempts = createScoreAttempts()
  let mark: LegacyRecoveryMark | undefined
  /** The stored text as this page last read or wrote it, and the form that went with it. */
  let known: string | null = null
  let knownForm = EMPTY_FORM

  const storedText = () => (key ? vault.trainingStorage.getItem(key) : null)

  function whyNotWritable(): string {
    if (!key || !place.current()) return '账号或学校已改变，草稿原输入仍在本页，请恢复身份后保存'
    return loaded.peek() && vault.trainingStorageReady() ? '' : '当前草稿尚未可靠读取或保存，原输入保留'
  }

  /** Writes what stands on the page, but for `change`; `extra` goes into the same write. Fails rather than lose input. */
  function saveDraft(change: Partial<ScoreEntryDraft> = {}, extra: Changes = {}): void {
    const draft = {
      ...form.peek(),
      definition,
      attempts: attempts.snapshot(),
      legacyRecovery: mark,
      ...change,
    }
    const refusal = whyNotWritable()
    if (refusal && hasContent(draft)) throw new Error(refusal)
    if (refusal || !key) return
    const text = packDraft(draft, retained.peek())
    vault.trainingStorage.setItems({ ...extra, [key]: text })
    known = text
    knownForm = form.peek()
  }

  function edit(change: Partial<DraftForm>): void {
    form.value = { ...form.peek(), ...change }
    if (whyNotWritable()) return
    try {
      saveDraft()
      if (notice.peek() === NOT_SAVED) notice.value = ''
    } catch {
      notice.value = NOT_SAVED
    }
  }

  const isOutdated = () => vault.trainingStorageReady() && storedText() !== known

  /** Writes what could not be written before, over whatever has become of the stored draft since. */
  function saveTyped(): void {
    const { inputs, pasteText } = form.peek()
    const stored = isOutdated() ? readStoredDraft(storedText())?.draft : undefined
    // Rows that have left the stored draft may still stand in a pasted list, and need the ids that this page has.
    if (stored && isBlank(pasteText)) {
      const own = { inputs, attempts: attempts.snapshot() }
      const kept = { inputs: stored.inputs, attempts: stored.attempts ?? [] }
      const merged = withTyped(kept, own, knownForm.inputs, athleteField)
      attempts = createScoreAttempts(merged.attempts)
      mark = stored.legacyRecovery
      edit({ inputs: merged.inputs })
    } else edit({})
  }

  function unload(why = ''): void {
    batch(() => {
      loaded.value = false
      form.value = EMPTY_FORM
      underReview.value = undefined
      retained.value = []
      notice.value = why
    })
  }

  /**
   * Takes the stored draft onto the page, or puts it under review. One that carries older drafts is taken only
   * as the `verified` text, which is known to have reached the disk: otherwise its text is given back.
   */
  function read(verified?: string | null): string | undefined {
    if (!key || !vault.trainingStorageReady()) return undefined
    unload()
    try {
      known = storedText()
    } catch {
      notice.value = '原草稿读取失败，原资料保留；请重新读取后再录入'
      return undefined
    }
    const stored = readStoredDraft(known)
    retained.value = stored?.retainedDrafts ?? []
    if (stored && stored.draft?.definition !== definition) {
      underReview.value = stored
      notice.value = whyUnderReview(stored)
      return undefined
    }
    const carriesOlder = stored && (stored.retainedDrafts.length > 0 || stored.draft?.legacyRecovery)
    if (carriesOlder && stored.storedRaw !== verified) {
      notice.value = '正在核对保留旧稿的保存结果…'
      return stored.storedRaw
    }
    apply(stored?.draft ?? { ...EMPTY_FORM, definition })
    return undefined
  }

  function apply({ attempts: sent, legacyRecovery, definition: _, ...typed }: ScoreEntryDraft): void {
    attempts = createScoreAttempts(sent)
    mark = legacyRecovery
    form.value = typed
    knownForm = typed
    loaded.value = true
    if (hasContent(typed)) notice.value = '已恢复本队本项目草稿，请核对后保存'
    else if (retained.peek().length > 0) notice.value = '旧稿已保留，请按当前项目和单位重新录入'
  }

  return {
    key,
    definition,
    /** All that stands on the page. */
    form: () => form.peek(),
    inputs: field('inputs'),
    pasteText: field('pasteText'),
    pasteMode,
    filterClass,
    filterEvent,
    context,
    loaded,
    notice,
    underReview,
    retained,
    attempts: () => attempts,
    recoveryMark: () => mark,
    storedText,
    saveDraft,
    edit,
    read,
    unload,
    /** Sets the inputs of these athletes, and leaves the others. */
    fill: (texts: DraftForm['inputs']) => edit({ inputs: { ...form.peek().inputs, ...texts } }),
    /** Another page has written this draft since. */
    isOutdated,
    hasContent: () => hasContent(form.peek()),
    /** Something on the page is not in the stored draft. */
    hasUnsaved: () => loaded.peek() && form.peek() !== knownForm,
    saveTyped,
    markSent(athleteIds: readonly string[]): void {
      mark = withoutPending(mark, athleteIds)
    },
    /** Take it before a wait: true afterwards while place, filters and mode are those of this moment. */
    watch(): Current {
      const before = context.peek()
      return () => place.current() && context.peek() === before
    },
  }
}

function hasContent({ inputs, pasteText }: DraftForm): boolean {
  return pasteText !== '' || Object.values(inputs).some((text) => text !== '')
}

function whyUnderReview({ draft }: DraftReviewItem): string {
  if (!draft) return '原草稿格式无法核对，原文保留；可核对原文后重新录入'
  return draft.definition
    ? '原草稿的项目或单位已变化，原文保留，核对后才能恢复'
    : '原草稿尚未标明项目和单位，原文保留，核对后才能恢复'
}
