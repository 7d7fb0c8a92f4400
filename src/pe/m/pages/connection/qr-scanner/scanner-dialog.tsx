/*
 * Shows the camera's preview, the scanner's status and the ways to start the camera, choose a
 * picture or leave. It decides nothing itself: texts arrive as signals and each action goes to a
 * callback. The preview ref hands the video element back to the code that rendered the dialog.
 */
import type { Signal } from '@preact/signals'
import type { Ref } from 'preact'
import { useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Dialog } from '../../../../../kit/ui/layers/dialog.tsx'
import './scanner.css'

export interface ScannerDialogProps {
  status: Signal<string>
  cameraLabel: Signal<string>
  preview: Ref<HTMLVideoElement>
  onCamera: () => void
  onPicture: (file: File | undefined) => void
  onCancel: () => void
}

export function ScannerDialog(props: ScannerDialogProps) {
  const { status, cameraLabel, preview, onCamera, onPicture, onCancel } = props
  // The file input is hidden, so the visible button clicks it through this ref.
  const picker = useRef<HTMLInputElement>(null)
  // Muted and playsInline let phones play the preview inside the page, where some would otherwise
  // block it or go full screen.
  return (
    <Dialog title="扫码连接教学电脑" onClose={onCancel}>
      <p>在教学电脑打开“手机登记”，将屏幕上的二维码放入扫描框。</p>
      <div class="qr-frame">
        <video ref={preview} muted playsInline />
        <span>将电脑二维码放入框内</span>
      </div>
      <p class="qr-status" role="status">
        {status}
      </p>
      <div class="m-row two">
        <Button look="small" onPress={onCamera}>
          {cameraLabel}
        </Button>
        <Button look="small ghost" onPress={() => picker.current?.click()}>
          选取二维码图片
        </Button>
      </div>
      <input
        ref={picker}
        type="file"
        accept="image/*"
        hidden
        aria-label="二维码图片"
        onChange={(event) => {
          // An empty choice gives undefined, which onPicture accepts. The file is taken out before
          // the field is cleared, since clearing empties its list.
          const [file] = event.currentTarget.files ?? []
          onPicture(file)
          // The same picture can be chosen once more.
          event.currentTarget.value = ''
        }}
      />
      <p class="m-muted">识别后核对电脑地址，再点击“连接这台电脑”。</p>
      <button type="button" class="m-btn ghost" aria-label="关闭扫码" onClick={onCancel}>
        关闭
      </button>
    </Dialog>
  )
}
