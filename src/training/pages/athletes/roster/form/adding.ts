/*
 * Saves a filled form as one new athlete and then records the extra scores under the id that the
 * cloud returns. The returned function checks the input, clears the old error and runs the work as
 * the view's write. Two separate conditions steer what follows: whether the same coach is still
 * there, for scores and reload, and whether the form still stands, for clearing it.
 */
import { eventLabel } from '../../../../catalogue/sub-events.ts'
import type { Current } from '../../../../identity/people.ts'
import type { PageServices } from '../../../../page-kit/services.ts'
import { keepBatchPrefs, type Sitting } from '../sitting.ts'
import { type AthleteForm, type ExtraScore, NO_EXTRAS, type Typed } from './athlete-form.ts'
import { refusalOf } from './rules.ts'

type Deps = Pick<PageServices, 'athletesApi' | 'recordsApi' | 'identity' | 'overlays'>

const UNCONFIRMED =
  '云端没有确认新增，输入已保留。请先刷新名单核对，再点保存（沿用同一提交编号，不会重复建人）'

/** Saves the form as a new athlete. */
export function createAdding(deps: Deps, sitting: Sitting, form: AthleteForm): () => Promise<void> {
  const { athletesApi, recordsApi, identity, overlays } = deps

  /** The names of the items that were not recorded; their scores wait in the outbox. */
  async function recordExtras(athleteId: string, extras: readonly ExtraScore[], sameCoach: Current) {
    const failed: string[] = []
    for (const { key, text } of extras) {
      const score = Number(text)
      // An empty text becomes 0 and is passed over without counting as failed. The coach is
      // checked before each score, because the earlier ones took time.
      if (!sameCoach() || !Number.isFinite(score) || score <= 0) continue
      // One failed score is noted by its label and does not stop those after it.
      await recordsApi.create({ athleteId, score, event: key }).catch(() => failed.push(eventLabel(key)))
    }
    return failed
  }

  /** The scores belong to the athlete: they are recorded also when the coach has left the form or the page. */
  async function add(typed: Typed, formStands: Current): Promise<void> {
    // Taken before the first request, so a change of coach during the creation is noticed too.
    const sameCoach = identity.watch()
    const { success, data, replayed } = await athletesApi.create({
      name: typed.name.trim(),
      className: typed.className.trim(),
      event: typed.event,
      initialScore: Number(typed.initialScore),
      status: 'active',
    })
    // Without an id the scores could not be assigned, so a reply that lacks it counts as
    // unconfirmed.
    if (!success || !data?.id) throw new Error(UNCONFIRMED)
    const failed = await recordExtras(String(data.id), typed.extras, sameCoach)
    if (sameCoach()) await sitting.reload()
    if (formStands()) finish(typed, replayed === true)
    // Comes last and does not depend on the form, so the coach learns of missing scores after
    // leaving it too.
    if (failed.length > 0 && sameCoach()) {
      overlays.toast(`另有 ${failed.length} 项初始成绩没记上：${failed.join('、')}`)
    }
  }

  function finish(sent: Typed, replayed: boolean): void {
    keepBatchPrefs(identity.appStorage, sent)
    // Compares the object itself: the form is emptied and left only if it still holds exactly what
    // was sent.
    if (form.typed.peek() === sent) {
      form.edit({ name: '', initialScore: '', ...NO_EXTRAS })
      sitting.show('list')
    }
    overlays.toast(replayed ? '已添加（上次提交已成功，未重复创建）' : '已添加', 'success')
  }

  return async () => {
    const typed = form.typed.peek()
    const refusal = refusalOf(typed)
    // A refusal ends before the write, so an earlier error notice stays as it was.
    if (refusal) return overlays.toast(refusal)
    sitting.error.value = ''
    const outcome = await sitting.view.peek().write.run((formStands) => add(typed, formStands))
    if (outcome?.ok === false) form.reportFailure(sitting, outcome.error)
  }
}
