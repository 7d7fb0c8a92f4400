import { useLayoutEffect } from 'preact/hooks'
import { failureText } from '../../../kit/text/failure-text.ts'
import { usePageShow } from '../../runtime/page/life.ts'
import { useTraining } from '../../use-training.ts'
import { ensureTrainingPhoneLink } from '../guard.ts'

/** The first line of every coach's page. It does not keep the page from being drawn. */
export function useRequireAuth(allowOffline = false): void {
  const { guard, appLink, overlays } = useTraining()
  usePageShow(() => void ensureTrainingPhoneLink(appLink.currentInternalRoute()))
  useLayoutEffect(() => {
    let stands = true
    guard
      .check({ allowOffline, stands: () => stands })
      .catch((error: unknown) => overlays.toast(failureText(error, '登录失败')))
    return () => {
      stands = false
    }
  }, [])
}
