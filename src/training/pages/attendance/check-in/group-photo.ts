/*
 * Runs the group photo of a half day from tap to verdict. A tap is turned away while a photo is
 * under way, and answered with a notice when one is saved already; otherwise doChoose takes a
 * picture and upload sends it through the register's writeMany, so that the marks are read again
 * afterwards. The half day and the athletes on screen are fixed before the chooser opens. After
 * each wait the code asks again whether the day, and where it matters the half day, still holds.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import { type GroupPhotoReceipt, UploadError } from '../../../api/photos.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createWriteSlot } from '../../../page-kit/slots.ts'
import type { Sitting } from './sitting.ts'

/** One photo for each half day, on which the cloud checks in whom it recognises. */
export interface GroupPhoto {
  /** From the opening of the chooser until the cloud has answered. */
  readonly busy: ReadonlySignal<boolean>
  /** Who was on the screen and not on the photo. */
  readonly unmatched: ReadonlySignal<Readonly<Partial<Record<HalfDay, readonly string[]>>>>
  isSaved(session: HalfDay): boolean
  /** Call it within a tap. */
  handlePhotoCheckIn(): Promise<unknown>
}

type Deps = Pick<PageServices, 'store' | 'photos' | 'overlays' | 'chooseAppMedia'>

export function createGroupPhoto(deps: Deps, sitting: Sitting): GroupPhoto {
  const { store, photos, overlays, chooseAppMedia } = deps
  const { day, register, tell } = sitting
  const slot = createWriteSlot(day.current)
  const unmatched = signal<Partial<Record<HalfDay, readonly string[]>>>({})
  /** The cloud has a photo whose address we may not know yet. */
  const refused = signal<readonly HalfDay[]>([])

  // A refused upload counts as saved too, so a second tap gets the notice instead of another
  // chooser, even before the photo's address has been read.
  const isSaved = (session: HalfDay) =>
    Boolean(register.photos.value[session]) || refused.value.includes(session)
  const isLive = (session: HalfDay) => day.current() && session === sitting.session.peek()

  async function upload(picture: File, session: HalfDay, shownIds: readonly string[]): Promise<void> {
    const fields = { session, cutoff: sitting.cutoff.peek() }
    const send = () => photos.uploadAttendancePhoto(picture, store.currentSchoolId.peek() ?? '', fields)
    try {
      const receipt = await overlays.loading('识别中...', register.writeMany(send))
      // From here the day alone decides. A coach who has switched to the other half day still gets
      // the photo and the missed athletes stored under the old one, just without the verdict.
      if (!day.current()) return
      if (!receipt.photoUrl) throw new Error('合影保存结果不完整，请刷新核对')
      const recognized = new Set(listOf(receipt.recognized).map(({ athleteId }) => athleteId))
      const missed = shownIds.filter((id) => !recognized.has(id))
      register.keepPhoto(session, receipt.photoUrl)
      unmatched.value = { ...unmatched.peek(), [session]: missed }
      if (isLive(session)) void tell(...verdictOf(receipt, missed.length))
    } catch (error) {
      if (!day.current()) return
      const known = error instanceof UploadError && error.code === 'PHOTO_ALREADY_SAVED'
      if (known) refused.value = [...refused.peek(), session]
      overlays.toast(known ? '本时段合影已保存，正在核对' : failureText(error, '拍照签到失败，请刷新核对'))
    }
  }

  async function doChoose(albumOnly: boolean): Promise<void> {
    const session = sitting.session.peek()
    const shownIds = sitting.visible.peek().map(({ id }) => id)
    const choice = await slot.run(async () => {
      const picture = await chooseAppMedia({ sourceType: albumOnly ? ['album'] : ['album', 'camera'] })
      if (picture && isLive(session)) await upload(picture, session, shownIds)
    })
    // Upload catches its own failures, so an error here comes from the chooser. A message with
    // "cancel" in it is taken as the coach backing out, which needs no offer of the album.
    if (!choice || choice.ok || !isLive(session) || /cancel/i.test(choice.error.message)) return
    const fromAlbum = await overlays.confirm({
      title: '照片未选取',
      content: '请检查澜跃的相机或照片权限，也可以改从相册选择训练合影。',
      confirmText: '从相册选',
    })
    if (fromAlbum && isLive(session)) await doChoose(true)
  }

  return {
    busy: slot.busy,
    unmatched,
    isSaved,
    async handlePhotoCheckIn() {
      if (!day.admitTap() || slot.busy.peek()) return undefined
      if (!isSaved(sitting.session.peek())) return doChoose(false)
      return tell('今日合影已保存', '每位老师每天每时段保存一张合影，已保存的当日不可重拍，明天自动更新。')
    },
  }
}

function verdictOf(receipt: GroupPhotoReceipt, missed: number): [title: string, content: string] {
  // Asked before the count, since a failed recognition with an empty list would otherwise read as
  // a photo with nobody matched.
  if (receipt.recognitionError) {
    return [
      '照片已保存，识别未完成',
      '人脸识别暂时失败，本时段合影已保存。请点下方学员卡片手动补签，已登记的标记会保留。',
    ]
  }
  const matched = listOf(receipt.recognized).length
  if (matched === 0) {
    return [
      '照片已保存，未自动签到',
      '没有匹配到已注册学生。请直接点学员卡片补签；下次拍照前，可在「学员」页点学生卡片，选择「注册人脸」。',
    ]
  }
  // The two numbers count different groups. With a, b and c on screen and b and d recognised, it
  // says 2 matched and 2 missed.
  return [
    '合影签到已处理',
    `本次匹配全校 ${matched} 人。当前筛选中 ${missed} 人未匹配（待打卡者已红圈标记），请核对后点卡片补签。签到状态以最新记录为准。`,
  ]
}
