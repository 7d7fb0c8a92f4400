/*
 * Builds the parts of the roster page around one `sitting` and one form, and gives them out as a
 * single object. Adding and editing write to the same form, and the parts that get `sitting` share
 * its view, error and notices. Removal and the menu of a card live here, since they reach across
 * several parts. `current` is asked again after waits, because the session may have ended
 * meanwhile.
 */
import { listOf } from '../../../../kit/plain-data.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import type { Athlete } from '../../../store/state.ts'
import { createBatchImport } from './batch/batch-import.ts'
import { createFaces } from './faces/faces.ts'
import { createWizard } from './faces/wizard.ts'
import { createAdding } from './form/adding.ts'
import { createAthleteForm } from './form/athlete-form.ts'
import { createEditing } from './form/editing.ts'
import { createInvite } from './invite/invite.ts'
import { createSearch } from './list/search.ts'
import { createSitting } from './sitting.ts'

export type RosterSession = ReturnType<typeof createRosterSession>

export function createRosterSession(services: PageServices, current: Current) {
  const { store, overlays, navigation, classesApi } = services
  const sitting = createSitting(services, current)
  const form = createAthleteForm(overlays)
  const editing = createEditing(services, sitting, form)
  const faces = createFaces(services, sitting)
  const invite = createInvite(services, current)

  async function loadClasses(): Promise<void> {
    // A failed read leaves the classes as they were and shows no error, so the athletes' list does
    // not suffer from it.
    const reply = await classesApi.list().catch(() => undefined)
    if (reply?.success) sitting.classes.value = listOf(reply.data)
  }

  async function remove({ id, name }: Athlete): Promise<void> {
    const content = `确定要删除学生 ${name} 吗？此操作不可恢复。`
    const agreed = current() && (await overlays.confirm({ title: '删除确认', content, bad: true }))
    if (!agreed || !current()) return
    // Marked before the removal, because the store's new list may reach `notices.compare` before
    // the call returns. On failure the mark is taken back; otherwise a later loss of this athlete
    // would pass unannounced.
    sitting.notices.expected.add(id)
    if (!(await store.removeAthlete(id))) sitting.notices.expected.delete(id)
    else if (current()) overlays.toast('已删除', 'success')
  }

  async function offerActions(athlete: Athlete): Promise<void> {
    // Encoded for the query, so that a character such as & in an id cannot end the parameter
    // early.
    const id = encodeURIComponent(athlete.id)
    const actions = [
      { key: 'profile', label: '查看档案' },
      { key: 'scores', label: '录入成绩' },
      { key: 'edit', label: '编辑学员' },
      { key: 'face', label: athlete.facePhotoUrl ? '人脸管理' : '注册人脸' },
      { key: 'invite', label: '邀请该生家长' },
      { key: 'remove', label: '删除学生', bad: true },
    ] as const
    const chosen = await overlays.actionSheet({ title: athlete.name, actions })
    if (!chosen || !current()) return
    // The chosen key picks its handler, and just that one runs. The keys are literal types, so an
    // action added above without a handler here fails to compile.
    await {
      profile: () => navigation.navigateTraining(`/packages/athleteProfile/index?id=${id}`),
      scores: () => navigation.navigateTraining(`/packages/athleteScores/index?athleteId=${id}`),
      edit: () => editing.open(athlete),
      face: () => faces.offer(athlete),
      invite: () => invite.generate(athlete),
      remove: () => remove(athlete),
    }[chosen]()
  }

  // `sitting` is spread first, so a member of the same name below would replace the sitting's own.
  return {
    ...sitting,
    search: createSearch(services),
    form,
    add: createAdding(services, sitting, form),
    editing,
    batch: createBatchImport(services, sitting),
    faces,
    wizard: createWizard(services, sitting),
    invite,
    // Athletes and classes are read side by side, as neither needs the other. Once the session is
    // no longer current, nothing is read.
    load: () => current() && Promise.all([store.fetchAthletes(), loadClasses()]),
    backToList: () => sitting.show('list'),
    remove,
    offerActions,
  }
}
