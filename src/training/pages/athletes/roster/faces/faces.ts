/*
 * Registers, replaces and deletes the face photo of an athlete. The card's entry point asks what
 * to do and obtains consent, then capture lets the coach pick a picture and uploads it. Every
 * dialog, picker and upload may outlast the screen, so the view is checked again after the waits.
 * Captures and deletions go through the same change runner, whose busy state is handed to the
 * screens.
 */
import { failureText } from '../../../../../kit/text/failure-text.ts'
import { UploadError } from '../../../../api/photos.ts'
import type { Current } from '../../../../identity/people.ts'
import { createChanges } from '../../../../page-kit/changes.ts'
import type { PageServices } from '../../../../page-kit/services.ts'
import type { Overlays } from '../../../../runtime/overlays/overlays.ts'
import type { Athlete } from '../../../../store/state.ts'
import type { Sitting } from '../sitting.ts'

type Source = 'camera' | 'album'
type Deps = Pick<PageServices, 'store' | 'photos' | 'overlays' | 'chooseAppMedia'>

/**
 * The first two keys double as the media source: once `offer` has dealt with `remove`, the chosen
 * key is passed on to `capture`.
 */
const FACE_ACTIONS = [
  { key: 'camera', label: '重新拍照注册' },
  { key: 'album', label: '从相册选照片' },
  { key: 'remove', label: '删除人脸底片', bad: true },
] as const

/** No face is taken without it. */
export const askConsent = (overlays: Overlays, content: string): Promise<boolean> =>
  overlays.confirm({ title: '监护人同意确认', content, confirmText: '已同意' })

/** The photos by which a group photo's check-in knows an athlete. One is taken or deleted at a time. */
export function createFaces({ store, photos, overlays, chooseAppMedia }: Deps, sitting: Sitting) {
  const changes = createChanges(overlays, sitting.current)

  // Does not ask for consent itself. `offer` asks before it calls, and the wizard asks once before
  // it opens its screen.
  async function capture(athlete: Athlete, source: Source): Promise<void> {
    const view = sitting.view.peek()
    // Holds while the same view stands and the athlete is still in the store, so a photo is not
    // uploaded for someone who was removed meanwhile.
    const wanted = () => view.current() && store.athletes.peek().some(({ id }) => id === athlete.id)
    let chooserFailed = false
    await changes.run('注册失败', async () => {
      const picture = await chooseAppMedia({ sourceType: [source], camera: 'back' }).catch(
        (error: unknown) => {
          // A cancelled choice is no failure and ends quietly. The handler returns nothing, so
          // `picture` is undefined in both cases.
          chooserFailed = !/cancel/i.test(failureText(error, ''))
        },
      )
      if (picture && wanted()) await register(athlete, picture, wanted)
    })
    // Stands after the run has ended, so that the album attempt gets a run of its own. The view is
    // checked once more because the offer is a dialog that takes time.
    if (chooserFailed && wanted() && (await offerAlbum()) && view.current()) await capture(athlete, 'album')
  }

  const offerAlbum = () =>
    overlays.confirm({
      title: '照片未选取',
      content: '请检查澜跃的相机或照片权限，也可以改从相册选择清晰的单人照片。',
      confirmText: '从相册选',
    })

  async function register({ id, name }: Athlete, picture: Blob, wanted: Current): Promise<void> {
    try {
      await overlays.loading(
        '注册中...',
        photos.uploadFacePhoto(picture, id, store.currentSchoolId.peek() ?? ''),
      )
    } catch (error) {
      // Once the view or the athlete is gone, the failure concerns nobody here and is dropped.
      if (!wanted()) return
      // Only this code gets a dialog of its own; every other error goes on to the runner
      // under「注册失败」.
      if (!(error instanceof UploadError) || error.code !== 'FACE_UNAVAILABLE') throw error
      const content = failureText(error, '当前部署未配置腾讯云人脸识别服务，请联系管理员。')
      void overlays.confirm({ title: '人脸识别未启用', content, confirmText: '知道了', showCancel: false })
      return
    }
    if (!wanted()) return
    overlays.toast(`${name} 注册成功`, 'success')
    await sitting.reload()
  }

  async function remove({ id, name }: Athlete, viewStands: Current): Promise<void> {
    const content = `删除后「${name}」将无法使用拍照识别签到，需重新注册才能恢复。确定删除吗？`
    const agreed = await overlays.confirm({ title: '删除人脸底片', content, confirmText: '删除', bad: true })
    // The question comes before the run, so nothing is marked busy while the coach is still
    // deciding.
    if (!agreed || !viewStands()) return
    await changes.run('删除失败', async (wait) => {
      await wait(overlays.loading('删除中', photos.deleteFacePhoto(id)))
      await wait(sitting.reload())
      overlays.toast('已删除', 'success')
    })
  }

  /** From the athlete's card: a first photo, or what can be done with the one there is. */
  async function offer(athlete: Athlete): Promise<void> {
    const { current } = sitting.view.peek()
    // Without a photo there is nothing to manage, so the sheet is skipped and the camera is taken
    // as chosen.
    const chosen = athlete.facePhotoUrl
      ? await overlays.actionSheet({ title: '人脸管理', actions: FACE_ACTIONS })
      : 'camera'
    if (!chosen || !current()) return
    // Deleting collects nothing, so it leaves before the consent question and has its own
    // confirmation.
    if (chosen === 'remove') return remove(athlete, current)
    const consent = `采集 ${athlete.name} 的人脸照片仅用于训练签到识别。请确认已取得该学生监护人的同意。`
    if ((await askConsent(overlays, consent)) && current()) await capture(athlete, chosen)
  }

  return { busy: changes.busy, capture, offer }
}
