/*
 * Runs the recovery in two stages, a scan that reports candidates and a confirmed restore that
 * replaces the page's draft with one of them. Both go through `review.check` and share the report
 * signal. The restore trusts nothing from the scan: it reads the roster again, validates the draft
 * again and compares the stored texts. Because each wait gives the page time to change, the
 * conditions are asserted again after it.
 */
import { computed, signal } from '@preact/signals'
import { isBlank } from '../../../../../kit/plain-data.ts'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import { trainingRoleAllowed } from '../../../../shell/old-drafts/scan.ts'
import { EMPTY_FORM, packDraft } from '../draft/format.ts'
import type { Step } from '../draft/review.ts'
import type { Entry } from '../session.ts'
import {
  findLegacyScoreCandidates,
  type LegacyScoreCandidate,
  validateLegacyScoreCandidate,
} from './candidate.ts'
import {
  checkLegacyCloudRecords,
  checkLegacyNames,
  type RosterNames,
  readLegacyRoster,
} from './cloud-checks.ts'

interface LegacyScanResult {
  /** The page's own draft at the time of the scan. */
  storedText: string | null
  candidates: readonly LegacyScoreCandidate[]
  names: RosterNames
}

interface Report {
  notice: string
  scan?: LegacyScanResult | undefined
}

export type LegacyRecovery = ReturnType<typeof createLegacyRecovery>

/** Takes unsent scores of the phone's team page over as inputs. The old draft is only ever read. */
export function createLegacyRecovery({ services, place, draft, review, saving }: Entry) {
  const { env, store, vault, outbox, navigation, overlays } = services
  const told = signal<Report & { context: unknown }>()
  // A report counts only in the draft context in which it was told; once the context changes it
  // disappears without being cleared.
  const report = computed(() => (told.value?.context === draft.context.value ? told.value : undefined))

  function tell(notice: string, scan?: LegacyScanResult): void {
    told.value = { notice, scan, context: draft.context.peek() }
  }

  const legacyAllowed = () =>
    navigation.isIntegratedTraining() &&
    place.current() &&
    vault.trainingStorageReady() &&
    place.teamId !== null &&
    place.teamOnly &&
    trainingRoleAllowed(env.local)

  function assertLegacyTargetEmpty(): void {
    if (!legacyAllowed() || !draft.loaded.peek()) throw new Error('请先核对教师账号并选择原队伍')
    if (draft.recoveryMark() || draft.retained.peek().length > 0) {
      throw new Error('本项目已有恢复或保留的旧稿，请先核对现有记录，不能重复恢复')
    }
    // Pasted text counts as input too, so one filled field or a paste is enough to refuse.
    const typed = ![...Object.values(draft.inputs.peek()), draft.pasteText.peek()].every(isBlank)
    if (typed || draft.attempts().pending() > 0 || saving.busy.peek()) {
      throw new Error('当前已有输入或待确认成绩，请先处理，旧稿不会覆盖它们')
    }
    if (outbox.pendingRecordIntents().length > 0)
      throw new Error('请先到“待确认提交”核对原记录，再恢复旧成绩')
  }

  // Changes to the training are saved before the roster is read. The target is checked again
  // afterwards, since the coach may have typed during either wait.
  async function freshRoster(step: Step) {
    await step(navigation.saveTrainingChanges())
    const roster = await step(readLegacyRoster(services, place))
    assertLegacyTargetEmpty()
    return roster
  }

  async function scan(step: Step): Promise<void> {
    tell('正在核对旧成绩和当前名单…')
    assertLegacyTargetEmpty()
    const { context, names } = await freshRoster(step)
    const { candidates, blocked } = findLegacyScoreCandidates(env.local, context)
    // A name that differs stops the whole scan, whereas a draft that fails validation is merely
    // counted as blocked.
    for (const candidate of candidates) checkLegacyNames(candidate, names)
    const found =
      candidates.length > 0
        ? '请逐人核对完整姓名、日期、项目和数值，再恢复输入。'
        : '当前日期和项目没有可安全恢复的旧成绩。请选择原日期、项目后重试。'
    const more = blocked > 0 ? ` 另有 ${blocked} 份旧稿的范围、格式或提交状态未能确认，原件继续保留。` : ''
    tell(found + more, { storedText: draft.storedText(), candidates, names })
  }

  async function restore(step: Step, { key, raw }: LegacyScoreCandidate, scanned: LegacyScanResult) {
    function assertAsScanned(): void {
      assertLegacyTargetEmpty()
      // Both texts must be as scanned: the old draft, and the page's own draft that is about to be
      // replaced.
      if (env.local.get(key) !== raw || draft.storedText() !== scanned.storedText) {
        throw new Error('原草稿或当前输入已变化，请重新核对')
      }
    }

    assertLegacyTargetEmpty()
    const question = overlays.confirm({
      title: '核对旧成绩',
      content: `${store.currentTeam.peek()?.name ?? '当前队伍'} · ${place.date} · ${place.item.label}\n请确认这些原成绩尚未提交。本次只恢复待核对输入，之后仍须点击保存成绩。已提交或结果不明时请取消并查看历史。`,
      confirmText: '确认恢复',
    })
    // Declining ends the restore without an error, and the report stays as it was.
    if (!(await step(question))) return
    const { context, names } = await freshRoster(step)
    assertAsScanned()
    // Validated against the fresh roster and time, because members may have changed or a score may
    // have passed the age limit since the scan. The inputs stored below come from this result, not
    // from the scan.
    const candidate = validateLegacyScoreCandidate(key, raw, context)
    checkLegacyNames(candidate, names)
    const { inputs } = candidate
    const pendingIds = Object.keys(inputs)
    await step(checkLegacyCloudRecords(services, place, pendingIds))
    // The cloud read was another wait, so this is the last check before the draft is unloaded.
    assertAsScanned()

    // Unloaded, the page cannot write its empty form over the scores that are being stored.
    draft.unload('正在保存恢复的输入…')
    told.value = undefined
    // Everything besides the inputs and the definition starts empty. The old key, text and athlete
    // ids are stored with the inputs, so the draft records where they came from.
    const restored = {
      ...EMPTY_FORM,
      inputs,
      definition: draft.definition,
      legacyRecovery: { key, raw, pendingIds },
    }
    await review.replaceDraft(step, packDraft(restored, []), '恢复结果已变化，请重新读取核对')
  }

  return {
    report,
    checking: review.checking,
    legacyAllowed,
    scanLegacyScores: () =>
      review.check(scan, (error) => tell(failureText(error, '旧成绩核对失败，原件继续保留')), legacyAllowed),
    restore: (candidate: LegacyScoreCandidate, scanned: LegacyScanResult) =>
      review.check(
        (step) => restore(step, candidate, scanned),
        (error) => {
          // Keeps the candidates on show after a failure. Once the restore has cleared the report
          // there is no scan to keep, and only the notice appears.
          tell(failureText(error, '旧成绩恢复未完成，原件保留'), report.peek()?.scan)
          // Still unloaded means that the failure came after the form was taken away, so the draft
          // itself has to tell the coach to read it again.
          if (!draft.loaded.peek())
            draft.notice.value = '恢复输入尚未可靠保存，原稿保留；请重新读取草稿后再操作'
        },
        legacyAllowed,
      ),
  }
}
