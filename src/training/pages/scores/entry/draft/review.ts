import { computed, signal } from '@preact/signals'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import type { Current } from '../../../../identity/people.ts'
import { trainingTeamBlocked } from '../../../../widgets/team/team-state.tsx'
import type { EntryPlace, EntryServices } from '../place.ts'
import type { ScoreDraft } from './draft.ts'
import { EMPTY_FORM, packDraft } from './format.ts'

/** Waits for a step of a check, and ends the check when the page has moved on meanwhile. */
export type Step = <T>(work: Promise<T>) => Promise<T>

export type DraftReview = ReturnType<typeof createDraftReview>

/** All that is done to a stored draft beside typing into it: one check at a time. */
export function createDraftReview(services: EntryServices, place: EntryPlace, draft: ScoreDraft) {
  const { vault, store, navigation, overlays } = services
  const running = signal<{ context: unknown }>()
  const checking = computed(() => running.value?.context === draft.context.value)

  /** True afterwards while the coach still looks at the same rows of the same team. */
  function reviewCurrent(): Current {
    const sameContext = draft.watch()
    return () =>
      sameContext() &&
      place.shown() &&
      store.currentTeamId.peek() === place.teamId &&
      !trainingTeamBlocked(place.teamId, store.teamStatus.peek(), navigation.isIntegratedTraining())
  }

  async function check(
    work: (step: Step) => Promise<void>,
    onFailure: (error: unknown) => void,
    allowed: Current = () => true,
  ): Promise<void> {
    const stillHere = reviewCurrent()
    const holds = () => stillHere() && allowed()
    if (checking.peek() || !stillHere()) return
    const own = { context: draft.context.peek() }
    running.value = own
    try {
      await work(async (waited) => {
        const result = await waited
        if (!holds()) throw new Error('The page has moved on')
        return result
      })
    } catch (error) {
      if (holds()) onFailure(error)
    } finally {
      if (running.peek() === own) running.value = undefined
    }
  }

  /** Stores another draft in the place of the one there, and takes it onto the page once it is on the disk. */
  async function replaceDraft(step: Step, text: string, whenChanged: string): Promise<void> {
    if (draft.key) vault.trainingStorage.setItem(draft.key, text)
    await step(navigation.saveTrainingChanges())
    if (draft.storedText() !== text) throw new Error(whenChanged)
    draft.read(text)
  }

  const rereadDraft = (expected?: string) =>
    check(
      async (step) => {
        await step(navigation.saveTrainingChanges())
        const text = draft.storedText()
        if (expected !== undefined && text !== expected) throw new Error('草稿已变化')
        draft.read(text)
      },
      () => {
        draft.notice.value = '保存或读取尚未完成，原文保留；请重试'
      },
    )

  const heading = () => `${store.currentTeam.value?.name ?? '当前学员范围'} · ${place.date}`

  async function startOver(step: Step): Promise<void> {
    const old = draft.underReview.peek()
    if (!old) return
    const { label, unit } = place.item
    const question = overlays.confirm({
      title: '保留旧稿并重新录入',
      content: `${heading()}\n当前项目：${label}，单位：${unit}。旧稿将只读保留，本次从空白开始；旧数值不会自动转换或提交。`,
      confirmText: '确认重录',
    })
    if (!(await step(question))) return
    await step(navigation.saveTrainingChanges())
    if (draft.storedText() !== old.storedRaw) throw new Error('原草稿已变化，请重新读取核对')
    const fresh = { ...EMPTY_FORM, definition: draft.definition, legacyRecovery: old.draft?.legacyRecovery }
    await replaceDraft(
      step,
      packDraft(fresh, [...old.retainedDrafts, old.raw]),
      '保存结果尚未核对，请重新读取',
    )
  }

  return {
    checking,
    heading,
    reviewCurrent,
    check,
    replaceDraft,
    rereadDraft,
    /** Does nothing while the page holds the newest draft already. */
    async load(): Promise<void> {
      if (checking.peek()) return
      if (draft.hasUnsaved()) return draft.saveTyped()
      if (draft.loaded.peek() && !draft.isOutdated()) return
      const unverified = draft.read()
      if (unverified !== undefined) await rereadDraft(unverified)
    },
    keepAndStartOver: () =>
      check(startOver, (error) => {
        draft.notice.value = `${failureText(error, '旧稿保存失败')}。原文保留，新录入尚未开放；请重新读取核对。`
      }),
  }
}
