/*
 * Edits copies of the avatar and the illustration, and hands them to the shared appearance only on
 * saving. Choosing a photo and saving both wait for the owner check, so either may resume after
 * the dialog has closed or a newer photo was chosen. The number in `latest` decides whether such a
 * run may still touch the state.
 */
import { useEffect, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { Dialog } from '../../../../../kit/ui/layers/dialog.tsx'
import type { HomeContext } from '../context.ts'
import { appearanceOf, confirmOwner } from './appearance.ts'
import { TeacherAvatar } from './avatar.tsx'
import { avatarFrom } from './avatar-picture.ts'

/** Changes how the teacher is drawn on this phone. */
export function ProfileDialog({ home, onClose }: { home: HomeContext; onClose: () => void }) {
  const appearance = appearanceOf(home)
  // Only the first render uses this value, so a later change of the stored appearance does not
  // replace an edit in progress.
  const [avatar, setAvatar] = useState(appearance.now.peek().avatar)
  const [character, setCharacter] = useState(appearance.now.peek().character)
  const [status, say] = useState('')
  const [busy, setBusy] = useState(false)
  /** Number of the latest photo; what becomes of the earlier ones does not matter any more. */
  const latest = useRef(0)
  useEffect(() => {
    void confirmOwner(home).then((owner) => {
      if (owner === 'unclear') say('账号暂未确认，外观尚未保存。请稍后重试。')
    })
    return () => {
      // Photo runs are numbered from 1 and a save starts from 0 or more, so whatever is still
      // waiting finds a mismatch and stops.
      latest.current = -1
    }
  }, [home])

  const choose = async (file: File | undefined) => {
    if (!file) return
    const mine = ++latest.current
    setBusy(true)
    say('正在处理照片…')
    const result = await avatarFrom(file)
    // With photos 1 and 2 chosen in turn, run 1 finds 2 here and leaves `busy` for run 2 to end.
    if (latest.current !== mine) return
    const owner = await confirmOwner(home)
    if (latest.current !== mine || owner === 'other') return
    setBusy(false)
    if (result.avatar) setAvatar(result.avatar)
    say(owner === 'same' ? result.text : '账号暂未确认，照片尚未保存。请返回前台后重试。')
  }

  const save = async () => {
    // Saving takes no number of its own: a photo chosen during the check makes this save give up.
    const open = latest.current
    setBusy(true)
    say('正在确认账号…')
    const owner = await confirmOwner(home)
    if (latest.current !== open || owner === 'other') return
    setBusy(false)
    if (owner === 'unclear') return say('账号暂未确认，外观没有保存。请稍后重试。')
    try {
      // The spread takes the value of this moment, so settings not edited here, such as `motion`,
      // are kept.
      appearance.keep({ ...appearance.now.peek(), character, avatar })
      onClose()
    } catch {
      say('保存失败，请检查设备存储空间后重试。')
    }
  }

  const rename = () => {
    onClose()
    home.openPage(home.account ? 'account.html#rename' : 'account.html')
  }
  return (
    <Dialog title="编辑资料" onClose={onClose}>
      <p class="m-muted">头像和插画仅保存在这台设备。</p>
      <div class="m-row">
        <TeacherAvatar avatar={avatar} />
        <label class="m-btn ghost small">
          更换头像
          <input
            class="m-unseen"
            type="file"
            accept="image/jpeg,image/png,image/webp"
            onChange={({ currentTarget }) => {
              const [file] = currentTarget.files ?? []
              // Without the reset, choosing the same file again would fire no change event. The
              // file is taken out first, because the reset empties the list.
              currentTarget.value = ''
              void choose(file)
            }}
          />
        </label>
      </div>
      <TextButton onPress={rename}>修改显示名称 ›</TextButton>
      <div class="m-row">
        <span class="m-grow">教师插画</span>
        <Chip chosen={character === 'male'} onPress={() => setCharacter('male')}>
          男教师
        </Chip>
        <Chip chosen={character === 'female'} onPress={() => setCharacter('female')}>
          女教师
        </Chip>
      </div>
      <p class="m-muted me-status" role="status">
        {status}
      </p>
      <Button busy={busy} onPress={save}>
        保存外观
      </Button>
      <Button look="ghost" onPress={onClose}>
        取消
      </Button>
    </Dialog>
  )
}
