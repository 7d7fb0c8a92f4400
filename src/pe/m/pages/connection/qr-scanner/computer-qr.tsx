/*
 * Joins the scanner's logic to the browser: the real camera, the QR reader and a dialog drawn with
 * Preact. The scanner writes into two signals that the dialog shows, and the dialog's buttons call
 * the scanner's methods.
 */
import { signal } from '@preact/signals'
import { createRef, render } from 'preact'
import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { publish } from '../../../../../kit/publish.ts'
import { readQr } from './read-qr.ts'
import { createScanner, type Scanner } from './scanner.ts'
import { ScannerDialog } from './scanner-dialog.tsx'

/**
 * Made on first use and then kept: each scanner adds its own page listeners, so a new one per
 * opening would pile them up.
 */
let scanner: Scanner | undefined

/** Reads the code that the computer shows under "手机登记". It never connects. */
export const PEComputerQR = publish('PEComputerQR', {
  open: (onResult: (address: string) => void, onCancel?: () => void) => {
    scanner ??= scannerOfPage()
    scanner.open(onResult, onCancel)
  },
})

function scannerOfPage(): Scanner {
  const place = document.createElement('div')
  const status = signal('')
  const cameraLabel = signal('')
  const preview = createRef<HTMLVideoElement>()
  // The dialog's handlers can name own because show runs after createScanner has returned.
  const own = createScanner(browserEnv(), {
    status,
    cameraLabel,
    read: readQr,
    cameras: () => navigator.mediaDevices,
    show() {
      // A keypad that stays open would cover half of the picture.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      render(
        <ScannerDialog
          status={status}
          cameraLabel={cameraLabel}
          preview={preview}
          onCamera={own.startCamera}
          onPicture={own.choosePicture}
          onCancel={own.cancel}
        />,
        place,
      )
      // Preact's render is synchronous, so the ref is filled by now if the dialog drew its video.
      if (!preview.current) throw new Error('The scanner was not drawn')
      return preview.current
    },
    hide: () => render(null, place),
  })
  return own
}
