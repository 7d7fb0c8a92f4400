import { signal } from '@preact/signals'

interface InstallOffer extends Event {
  prompt(): Promise<unknown>
}

const offer = signal<InstallOffer | undefined>(undefined)
const installed = signal(false)

// The browser makes its offer while the page is still loading.
if (typeof window !== 'undefined') {
  window.addEventListener('beforeinstallprompt', (event) => {
    event.preventDefault()
    offer.value = event as InstallOffer
  })
  window.addEventListener('appinstalled', () => {
    installed.value = true
  })
}

/** Adding the pages to the phone's home screen, as far as the browser lets them. */
export const installOffer = {
  /** They already stand there, or are part of the app. */
  installed: (native: boolean): boolean =>
    native ||
    installed.value ||
    matchMedia('(display-mode: standalone)').matches ||
    (navigator as { standalone?: boolean }).standalone === true,
  available: (): boolean => offer.value !== undefined,
  /** Asks the teacher; a browser lets a page ask once. */
  accept(): void {
    void offer.value?.prompt()
    offer.value = undefined
  },
}
