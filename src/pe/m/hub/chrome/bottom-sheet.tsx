import { render } from 'preact'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import type { SheetAction } from '../mhub-api.ts'
import { ignoreSecondTap, type Tap } from './second-tap.ts'

/** Callers that bring a way out of their own name it so. */
const CANCEL = '__x'

/** Asks the teacher to choose; resolves to the key of the choice, or to nothing. */
export function createSheet(page: Document | undefined) {
  return (title: string, actions: readonly SheetAction[]): Promise<string | undefined> =>
    new Promise((resolve) => {
      if (!page) return resolve(undefined)
      const place = page.createElement('div')
      let tap: Tap | undefined
      const onLifted = ({ clientX, clientY, timeStamp }: PointerEvent) => {
        tap = { clientX, clientY, timeStamp }
      }
      page.addEventListener('pointerup', onLifted, true)
      const close = (key?: string) => {
        render(null, place)
        page.removeEventListener('pointerup', onLifted, true)
        if (tap) ignoreSecondTap(page, tap)
        resolve(key === CANCEL ? undefined : key)
      }
      render(
        <Sheet
          title={title || '操作'}
          actions={actions.map(({ k, label, hint, tone }) => ({ key: k, label, hint, bad: tone === 'bad' }))}
          onPick={close}
          onClose={() => close()}
        />,
        place,
      )
    })
}
