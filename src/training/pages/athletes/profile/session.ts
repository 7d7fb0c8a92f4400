/*
 * Holds the state and actions behind one athlete's profile page. Loads fill the profile signal,
 * and the three writes (status, comment, undo) go through one shared runner that also marks what
 * is being written. Status and comment are sent with the version of the athlete on the screen; if
 * the cloud has moved on, the coach decides whether to overwrite. Status changes and undos then
 * load the profile and the roster again, a comment just the profile.
 */
import { signal } from '@preact/signals'
import { failureText } from '../../../../kit/text/failure-text.ts'
import {
  type AthleteDto,
  type AthletePatch,
  type AthleteStatus,
  athleteVersionOf,
  type CheckedUpdate,
} from '../../../api/endpoints/athletes.ts'
import { describeMissingAthletes } from '../../../api/endpoints/removed-athletes.ts'
import type { Current } from '../../../identity/people.ts'
import { createChanges, waitWhile } from '../../../page-kit/changes.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot } from '../../../page-kit/slots.ts'
import { STATUSES } from '../statuses.ts'
import { type AthleteProfile, conflictQuestion } from './profile.ts'

export type ProfileSession = ReturnType<typeof createProfileSession>

type Deps = Pick<
  PageServices,
  'store' | 'athletesApi' | 'recordsApi' | 'overlays' | 'classifyMissingAthletes'
>

const REMOVED = '这位学员已在云端被删除（不可恢复）。本机已有的草稿和历史没有被自动删除，请自行核对。'

export function createProfileSession(deps: Deps, id: string, current: Current) {
  const { store, athletesApi, recordsApi, overlays, classifyMissingAthletes } = deps
  const wait = waitWhile(current)
  const reads = createLoadSlot<void>(current)
  const changes = createChanges(overlays, current)
  const profile = signal<AthleteProfile>()
  /** The text in the editor; nothing while that is closed. */
  const comment = signal<string>()
  /** What the one write is about. */
  const writing = signal<'status' | 'comment' | { recordId: number | string }>()

  // Returns the data or throws, so the load slot has one way to learn of a failure.
  async function readProfile(): Promise<AthleteProfile> {
    if (!id) throw new Error('缺少学生信息')
    try {
      const { success, data } = await athletesApi.profile<AthleteProfile>(id)
      if (success && data) return data
    } catch (error) {
      // Just these two messages lead to the question of what became of the athlete. Any other
      // failure, or a page whose scope no longer stands, passes the error on as it is.
      if (!/学生不存在|不属于本校/.test(failureText(error, '')) || !current()) throw error
      const lines = describeMissingAthletes(await classifyMissingAthletes([id]), () => '这位学员')
      // The explanation replaces the error only if there is one; with no lines the original error
      // stays.
      throw lines.length > 0 ? new Error(lines.join('\n')) : error
    }
    // Reached when the reply came without success or without data.
    throw new Error('加载失败')
  }

  const load = () =>
    reads.load(async (newest) => {
      const read = await readProfile()
      // Asked after the read, because what counts is whether this load is still the newest at the
      // moment its result is stored.
      if (newest()) profile.value = read
    })

  // Status and bests belong to the athlete in the roster too, so the store's list is fetched along
  // with the profile. A failure of either fails the whole.
  const loadWithRoster = () => Promise.all([load(), store.fetchAthletes(true)])

  // Gives undefined, which `writeGuarded` takes as not saved. The reload puts the cloud's values
  // on the screen that the toast speaks of.
  async function giveUp(text: string): Promise<undefined> {
    overlays.toast(text)
    await load()
  }

  /** Nothing when the cloud's value stays; the coach has been told why. */
  async function settleConflict(theirs: AthleteDto | null, patch: AthletePatch, what: string) {
    const content = conflictQuestion(theirs, what)
    const question = { title: '已被其他端修改', content, confirmText: '用我的覆盖', cancelText: '采用云端值' }
    if (!(await wait(overlays.confirm(question)))) return giveUp('已采用云端当前值')
    // Takes the version of the state the coach has just been shown, not that of the page. The
    // overwrite thus covers exactly what was agreed to.
    const version = athleteVersionOf(theirs)
    // Without a version there is nothing to check against, so no second write is sent.
    if (!version) return giveUp('暂时读不到云端当前值，无法安全覆盖，请刷新后再试')
    const again = await wait(athletesApi.updateChecked(id, patch, version))
    // A second conflict ends here and does not ask again, so one call sends at most two updates.
    return again.status === 'stale' ? giveUp('云端刚刚又被改动，没有覆盖，请重新核对') : again
  }

  /** Whether it was saved. It goes over another device's change only when the coach says so. */
  async function writeGuarded(patch: AthletePatch, what: string): Promise<boolean> {
    const version = athleteVersionOf(profile.peek()?.athlete)
    const first: CheckedUpdate = await wait(athletesApi.updateChecked(id, patch, version))
    const update = first.status === 'stale' ? await settleConflict(first.current, patch, what) : first
    // Read again after the waits, so that the result is merged into the profile as it is now.
    const shown = profile.peek()
    if (update?.status === 'removed') {
      profile.value = undefined
      // The failing load carries the message into the read state, where the page takes its error
      // title from.
      await reads.load(() => Promise.reject(new Error(REMOVED)))
    } else if (update && shown) {
      // Keeps the bests already shown, whatever `update.data` holds for them; the spread below
      // would otherwise replace them.
      const eventPbs = shown.athlete.eventPbs ?? {}
      // The merged athlete also supplies the version for the next write.
      profile.value = { ...shown, athlete: { ...shown.athlete, ...update.data, eventPbs } }
    }
    return update?.status === 'ok'
  }

  const write = (about: typeof writing.value, failure: string, work: () => Promise<unknown>) =>
    changes.run(failure, () => {
      writing.value = about
      // Clears the mark on success and on failure alike, or a button would stay busy after an
      // error.
      return work().finally(() => (writing.value = undefined))
    })

  const changeStatus = (status: AthleteStatus) =>
    write('status', '状态保存失败', async () => {
      const { label, description } = STATUSES[status]
      const question = { title: `改为「${label}」`, content: `${description}。确定修改吗？` }
      // The order matters: a refused question stops before the write is sent. The toast and the
      // reload follow only a saved status.
      if (!(await wait(overlays.confirm(question))) || !(await writeGuarded({ status }, `「${label}」状态`)))
        return
      overlays.toast(`已改为${label}`, 'success')
      await loadWithRoster()
    })

  const saveComment = () =>
    write('comment', '保存失败', async () => {
      const sent = comment.peek() ?? ''
      if (!(await writeGuarded({ coachComment: sent.trim() }, '点评'))) return
      // The coach can go on typing while the write runs. If「好」was sent and the editor now
      // holds「好的」, it stays open with the newer text. The comparison uses the untrimmed text, so
      // spaces at the ends alone do not count as a change.
      if (comment.peek() !== sent) return overlays.toast('已保存提交时点评，当前修改还未保存')
      comment.value = undefined
      await wait(load())
      overlays.toast('已保存点评', 'success')
    })

  const undo = (recordId: number | string) =>
    write({ recordId }, '撤销失败', async () => {
      const content = '将删除这条成绩并自动重算个人最好，确定撤销吗？'
      if (!(await wait(overlays.confirm({ title: '撤销成绩', content, confirmText: '撤销', bad: true }))))
        return
      succeeded(await wait(recordsApi.remove(recordId)), '撤销失败，请重试')
      overlays.toast('已撤销', 'success')
      await loadWithRoster()
    })

  /** What the school has set: its lines, its own items, and the coach's role. */
  function loadSchool(): void {
    // With no standing scope nothing is requested. The requests below are not awaited, so they do
    // not hold up one another or the profile.
    if (!current()) return
    void store.fetchScoreThresholds()
    void store.fetchEventUniverse()
    // Schools are fetched only when the store has none yet, unlike the two calls above.
    if (store.schools.peek().length === 0) void store.fetchMySchools()
  }

  return { profile, reads: reads.state, comment, writing, load, loadSchool, changeStatus, saveComment, undo }
}
