/*
 * Holds the coach's editable name and picture, sends changes to the account service and signs out.
 * A new name moves from `typedName` to `sentName` while the request runs, then into the store, and
 * `name` is computed from whichever applies. Renaming and uploading have separate change runners,
 * so each shows its own busy flag.
 */
import { computed, signal } from '@preact/signals'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { ifStorageAllows } from '../../../identity/app-storage.ts'
import type { Current } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { PageServices } from '../../../page-kit/services.ts'

export type Coach = ReturnType<typeof createCoach>

type Deps = Pick<PageServices, 'store' | 'identity' | 'authApi' | 'overlays' | 'device' | 'chooseAppMedia'>

const NAMELESS = '教练'
const AVATAR = { quality: 80, width: 640 }

/** The coach's own name, picture and sign-out. */
export function createCoach(deps: Deps, current: Current) {
  const { store, identity, authApi, overlays, device, chooseAppMedia } = deps
  const renaming = createChanges(overlays, current)
  const upload = createChanges(overlays, current)
  /** The text in the editor; nothing while that is closed. */
  const typedName = signal<string>()
  /** Shown for as long as the cloud has not answered. */
  const sentName = signal<string>()
  // `||` lets an empty stored name fall back too, where `??` would show a blank.
  const name = computed(() => sentName.value ?? (store.user.value?.name || NAMELESS))

  const saveName = () =>
    renaming.run('昵称未保存，请重试', async (wait) => {
      // Blank input is not refused: two spaces trim to nothing and `NAMELESS` is sent.
      const wanted = typedName.peek()?.trim() || NAMELESS
      sentName.value = wanted
      typedName.value = undefined
      try {
        succeeded(await wait(authApi.updateProfile({ name: wanted })), '昵称未保存，请重试')
        ifStorageAllows(() => identity.appStorage.set('coachProfile', { name: wanted }))
        // Must come before `finally` clears `sentName`, or the old name would show for a moment.
        // When the request fails this is skipped and the old name returns.
        store.updateUserProfile({ name: wanted })
      } finally {
        sentName.value = undefined
      }
    })

  const changeAvatar = () =>
    upload.run('头像上传失败，请重试', async (wait) => {
      const picture = await wait(chooseAppMedia({ sourceType: ['album'] }).catch(unlessCancelled))
      if (!picture) return
      // Compression is optional: if it fails, the picture goes up as it was chosen.
      const smaller = await wait(device.compressPicture(picture, AVATAR).catch(() => undefined))
      store.updateUserProfile({ avatarUrl: await wait(authApi.uploadAvatar(smaller ?? picture)) })
      overlays.toast('头像更新成功', 'success')
    })

  async function signOut(): Promise<void> {
    const question = {
      title: '退出确认',
      content: '确定退出当前教练账号吗？',
      confirmText: '退出',
      bad: true,
    }
    if (await overlays.confirm(question)) await store.logout()
  }

  return { name, typedName, renaming: renaming.busy, uploading: upload.busy, saveName, changeAvatar, signOut }
}

/**
 * Turns a cancelled choice into undefined, which ends `changeAvatar` quietly. Other errors are
 * thrown again and reach `upload.run`.
 */
function unlessCancelled(error: unknown): undefined {
  if (!/cancel/i.test(failureText(error, ''))) throw error
}
