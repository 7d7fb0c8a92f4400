/*
 * Runs one scan from opening the dialog to a pairing address or a cancel. A code can come from the
 * camera, searched again and again, or from a chosen picture; both end in accept, which closes the
 * dialog before the caller hears of it. Camera access, decoding and pictures are asynchronous, so
 * two counters mark which work is still wanted, and each step after a wait checks its counter
 * before it touches shared state. The preview element doubles as the sign that the dialog is open.
 */
import type { Signal } from '@preact/signals'
import type { Env, Stop } from '../../../../../kit/env/env.ts'
import { NotFetched } from '../../../../../kit/on-demand.ts'
import { pairingAddress, parseComputerAddress } from '../../../hub/link/pair-address.ts'

/** Rest between two searches in the camera's picture. */
const SEARCH_EVERY_MS = 250
/**
 * In bytes, 10,485,760; a file of exactly this size is still accepted.
 */
const LARGEST_FILE = 10 * 1024 * 1024

const START = '开启相机'
const RESTART = '重新开启相机'

const SAYS = {
  preparing: '正在准备相机…',
  paused: '扫码已暂停，请回到本页后点击“重新开启相机”；也可选取二维码图片。',
  noCamera: '当前环境不能调用相机，可选取二维码图片或粘贴电脑地址。',
  asking: '请允许使用相机，然后对准电脑配对码。',
  scanning: '对准电脑“手机登记”的二维码，识别在本机完成。',
  refused: '相机未开启：相机权限未开启。请在手机设置中允许澜跃使用相机；也可选取二维码图片或粘贴电脑地址。',
  failed: '相机未开启。请检查相机是否被占用，点击“重新开启相机”；也可选取二维码图片或粘贴电脑地址。',
  unreadable: '相机图像读取失败，请重试或选取二维码图片。',
  otherCode: '这个二维码不是有效的教学电脑配对码，请对准电脑“手机登记”的二维码。',
  tooLarge: '图片过大，请选择不超过 10MB 的二维码图片。',
  searching: '正在本机识别二维码…',
  nothing: '未识别到二维码，请选取清晰、完整的电脑配对码图片。',
  badPicture: '图片无法识别，请重新选图或粘贴电脑地址。',
} as const

export interface ScannerParts {
  status: Signal<string>
  cameraLabel: Signal<string>
  /** Shows the dialog and gives its preview. */
  show(): HTMLVideoElement
  hide(): void
  /** The cameras of this page; none where its address is not secure. */
  cameras(): Pick<MediaDevices, 'getUserMedia'> | undefined
  read(picture: CanvasImageSource, width: number, height: number): Promise<string | undefined>
}

export interface Scanner {
  /** Hands over a pairing address once, or says that the teacher gave up. Nothing is sent anywhere. */
  open(onResult: (address: string) => void, onCancel?: () => void): void
  startCamera(): Promise<void>
  choosePicture(file: File | undefined): Promise<void>
  cancel(): void
}

export function createScanner(env: Pick<Env, 'clock' | 'page'>, parts: ScannerParts): Scanner {
  const { status, cameraLabel } = parts
  let preview: HTMLVideoElement | undefined
  let stream: MediaStream | undefined
  let nextFrame: Stop | undefined
  let callbacks: { onResult: (address: string) => void; onCancel: (() => void) | undefined } | undefined
  /** Late results belong to an earlier camera, or to an earlier picture. */
  let cameraEpoch = 0
  // Grows when the camera is started, a picture is chosen or the dialog closes, and so outdates a
  // picture search. Stopping the camera alone leaves it as it is.
  let session = 0

  const stopCamera = () => {
    // Outdates whatever still waits for this camera: a permission request, the start of playback
    // or a search.
    cameraEpoch += 1
    nextFrame?.()
    release(stream)
    stream = undefined
    if (preview) preview.srcObject = null
  }

  const close = () => {
    // The callbacks are taken out before they are cleared, so each opening can report once at
    // most. The caller of close decides which one to use, if any.
    const { onResult, onCancel } = callbacks ?? {}
    session += 1
    stopCamera()
    if (preview) parts.hide()
    preview = undefined
    callbacks = undefined
    return { onResult, onCancel }
  }

  const pause = () => {
    stopCamera()
    status.value = SAYS.paused
    cameraLabel.value = RESTART
  }

  // True tells the camera's loop to stop. After a code of another kind the loop goes on, so the
  // teacher can simply point at the right one.
  const accept = (text: string): boolean => {
    let address: string
    try {
      address = pairingAddress(parseComputerAddress(text))
    } catch {
      status.value = SAYS.otherCode
      return false
    }
    // Closing comes first, so that the callback finds the camera off and may open the scanner
    // again.
    close().onResult?.(address)
    return true
  }

  // Looks on each frame but searches at most every 250 ms: after a search at 1000, frames before
  // 1250 pass by. The next frame is asked for once the search has ended, so two searches never
  // overlap.
  const scan = (video: HTMLVideoElement, isCurrent: () => boolean) => {
    let searchedAt = 0
    const look = async () => {
      if (!isCurrent()) return
      const now = env.clock.monotonic()
      if (video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && now - searchedAt >= SEARCH_EVERY_MS) {
        searchedAt = now
        try {
          const text = await parts.read(video, video.videoWidth, video.videoHeight)
          // The camera may have been stopped during the search, and its late result must not be
          // accepted.
          if (!isCurrent() || (text && accept(text))) return
        } catch (error) {
          if (!isCurrent()) return
          stopCamera()
          status.value = error instanceof NotFetched ? error.message : SAYS.unreadable
          return
        }
      }
      nextFrame = env.clock.frame(look)
    }
    nextFrame = env.clock.frame(look)
  }

  const scanner: Scanner = {
    open(onResult, onCancel) {
      // A second call while the dialog is open is ignored, and the first caller keeps its
      // callbacks.
      if (preview) return
      callbacks = { onResult, onCancel }
      cameraLabel.value = START
      status.value = SAYS.preparing
      // Has to come before startCamera, which does nothing without a preview.
      preview = parts.show()
      void scanner.startCamera()
    },

    async startCamera() {
      session += 1
      stopCamera()
      // Read after stopCamera, which has just raised the count; a value taken earlier would be
      // outdated from the start.
      const mine = cameraEpoch
      const video = preview
      const isCurrent = () => cameraEpoch === mine && preview === video
      if (!video) return
      if (!env.page.visible()) return pause()
      const cameras = parts.cameras()
      if (!cameras) {
        status.value = SAYS.noCamera
        return
      }
      status.value = SAYS.asking
      try {
        const granted = await cameras.getUserMedia({
          video: { facingMode: { ideal: 'environment' } },
          audio: false,
        })
        // This stream is not yet in the shared variable, so stopCamera could not have released it.
        // Without this, a permission given after closing would leave the camera on.
        if (!isCurrent() || !env.page.visible()) return release(granted)
        stream = granted
        video.srcObject = granted
        await video.play()
        if (!isCurrent()) return
      } catch (error) {
        // Stopping the camera can itself make play fail, and that is no failure to tell the
        // teacher.
        if (!isCurrent()) return
        stopCamera()
        status.value = error instanceof Error && error.name === 'NotAllowedError' ? SAYS.refused : SAYS.failed
        cameraLabel.value = RESTART
        return
      }
      cameraLabel.value = RESTART
      status.value = SAYS.scanning
      scan(video, isCurrent)
    },

    async choosePicture(file) {
      session += 1
      const mine = session
      if (!file) return
      // Frees the camera and ends its loop, so that it cannot write over the picture's status.
      stopCamera()
      if (file.size > LARGEST_FILE) {
        status.value = SAYS.tooLarge
        return
      }
      status.value = SAYS.searching
      let picture: ImageBitmap | undefined
      try {
        picture = await createImageBitmap(file)
        // Decoding the file takes time too; if the teacher has moved on by then, the search is
        // spared.
        const text = mine === session ? await parts.read(picture, picture.width, picture.height) : undefined
        if (mine !== session) return
        if (text) accept(text)
        else status.value = SAYS.nothing
      } catch (error) {
        if (mine === session) status.value = error instanceof NotFetched ? error.message : SAYS.badPicture
      } finally {
        // Frees the bitmap's memory on each way out. It is undefined when the file could not be
        // decoded.
        picture?.close()
      }
    },

    cancel() {
      if (preview) close().onCancel?.()
    },
  }

  // Leaving the page closes the scan without calling either callback.
  env.page.on('pagehide', () => void close())
  // Coming back does not start the camera by itself; the teacher presses the button, which by then
  // says 重新开启相机.
  env.page.on('visibilitychange', () => {
    if (preview && !env.page.visible()) pause()
  })
  return scanner
}

/**
 * Dropping the reference would not switch the camera off at once; its tracks have to be stopped.
 */
function release(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
