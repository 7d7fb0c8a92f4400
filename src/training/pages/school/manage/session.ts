/*
 * Runs the management of one school: it reads the members and classes, changes them, and makes
 * invite codes. The lists sit in two load slots and are never patched by hand; a change is sent,
 * its reply is checked, the lists it touches are read again, and only then does the success toast
 * appear. Making a code has a runner of its own, so its busy flag is separate from that of the
 * other changes. Text fields are signals that an action reads when it starts and compares again
 * when it ends.
 */
import { computed, signal } from '@preact/signals'
import { listOf } from '../../../../kit/plain-data.ts'
import type { SchoolClass } from '../../../api/endpoints/classes.ts'
import type { SchoolMember } from '../../../api/endpoints/schools.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import type { Current, SchoolRole } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import { isManager } from '../../../page-kit/role.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot } from '../../../page-kit/slots.ts'

export type ManageSession = ReturnType<typeof createManageSession>

type Deps = Pick<PageServices, 'store' | 'schoolsApi' | 'classesApi' | 'overlays' | 'copyShareText'>

export const MEMBERS_UNREAD = '获取成员失败，请刷新'
export const CLASSES_UNREAD = '班级加载失败，请刷新'

const PARENT_INSTRUCTIONS =
  '请打开「澜跃体育」APP，选择家长身份并用本人手机号密码登录，再向教练领取孩子绑定码后查看已授权的训练记录。'

export function createManageSession(deps: Deps, current: Current) {
  const { store, schoolsApi, classesApi, overlays, copyShareText } = deps
  // Read once with `peek`, so the session stays with the school it began with even if the store
  // moves on to another.
  const schoolId = store.currentSchoolId.peek() ?? ''
  const members = createLoadSlot<readonly SchoolMember[]>(current)
  const classes = createLoadSlot<readonly SchoolClass[]>(current)
  const changes = createChanges(overlays, current)
  const generation = createChanges(overlays, current)
  // Follows the store's list, so a role that changed shows after `fetchMySchools`; a school
  // missing from the list counts as 'member'.
  const role = computed(() => store.schools.value.find((one) => one.schoolId === schoolId)?.role ?? 'member')
  const code = signal('')
  const newClass = signal('')
  const renaming = signal<Pick<SchoolClass, 'id' | 'name'>>()

  const loadMembers = () =>
    members.load(async () => listOf(succeeded(await schoolsApi.members(schoolId), MEMBERS_UNREAD).data))
  const loadClasses = () =>
    classes.load(async () => listOf(succeeded(await classesApi.list(), CLASSES_UNREAD).data))

  const change = (send: () => Promise<ApiEnvelope>, done: string, followUp: () => Promise<unknown>) =>
    changes.run('操作未完成，请重试', async (wait) => {
      succeeded(await wait(send()), '操作未成功，请重试')
      await wait(followUp())
      overlays.toast(done, 'success')
    })

  const changeClass = (send: () => Promise<ApiEnvelope>, done: string, tidy?: () => void) =>
    change(send, done, () => {
      // Runs after the reply has been checked but before the lists are read again, so a refused
      // change leaves the typed text in place.
      tidy?.()
      return Promise.all([loadClasses(), store.fetchAthletes(true)])
    })

  async function removeMember({ id }: SchoolMember): Promise<void> {
    if (await overlays.confirm({ title: '确认移除', content: '确定将该成员移出学校吗？', bad: true })) {
      await change(() => schoolsApi.removeMember(schoolId, id), '已移除', loadMembers)
    }
  }

  async function createClass(): Promise<void> {
    const name = newClass.peek().trim()
    if (!name) return overlays.toast('请输入班级名')
    const clearField = () => {
      // Clears the field only if it still holds the name that was sent: a second name typed while
      // the first is being created stays.
      if (newClass.peek().trim() === name) newClass.value = ''
    }
    await changeClass(() => classesApi.create(name), '已创建', clearField)
  }

  async function saveRename(): Promise<void> {
    const sent = renaming.peek()
    if (!sent?.name.trim()) return
    const closeEditor = () => {
      // Compared by identity: if another class was opened or a new object set while the rename was
      // on its way, the editor stays open.
      if (renaming.peek() === sent) renaming.value = undefined
    }
    await changeClass(() => classesApi.rename(sent.id, sent.name.trim()), '已改名', closeEditor)
  }

  async function removeClass({ id, name }: SchoolClass): Promise<void> {
    const content = `确定删除「${name}」吗？仅删除班级管理条目；学生保留原班级文字和成绩，可在名册中调整。`
    if (await overlays.confirm({ title: '删除班级', content, confirmText: '删除', bad: true })) {
      await changeClass(() => classesApi.remove(id), '已删除')
    }
  }

  const invite = () =>
    generation.run('生成失败', async (wait) => {
      const reply = await wait(schoolsApi.invite(schoolId))
      // The role is read again after the wait, because it may have changed meanwhile; the new code
      // is then neither shown nor copied.
      if (!isManager(role.peek())) return
      const made = succeeded(reply, '生成失败').data?.code
      if (!made) throw new Error('生成失败')
      // Set before the copy, so the code is on the page for `copyCode` even if the clipboard
      // refuses.
      code.value = made
      await copyShareText(made)
    })

  // This runs outside the two runners, so it has to turn a failed copy into a toast itself.
  const copy = (text: string) => copyShareText(text).catch(() => overlays.toast('复制未完成，请重试'))

  return {
    members: members.state,
    classes: classes.state,
    changing: changes.busy,
    generating: generation.busy,
    role,
    code,
    newClass,
    renaming,
    load: () => current() && Promise.all([store.fetchMySchools(), loadMembers(), loadClasses()]),
    changeRole: ({ id }: SchoolMember, to: SchoolRole) =>
      change(() => schoolsApi.changeRole(schoolId, id, to), '角色已更新', loadMembers),
    removeMember,
    createClass,
    saveRename,
    removeClass,
    invite,
    copyCode: () => copy(code.peek()),
    copyParentInstructions: () => copy(PARENT_INSTRUCTIONS),
  }
}
