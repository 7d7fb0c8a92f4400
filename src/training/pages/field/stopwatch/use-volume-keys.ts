import { useLayoutEffect, useState } from 'preact/hooks'
import { hasOpenLayer } from '../../../../kit/ui/layers/open-layers.ts'
import { useCovered } from '../../../../kit/ui/layers/use-covered.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import type { Watch } from './session.ts'

/** Holds the phone's volume keys while a press can only mean the clock, and says whether the app has granted them. */
export function useVolumeKeys(watch: Watch, visible: boolean): boolean {
  const { host, env, vault } = useTraining()
  const [armed, setArmed] = useState(false)
  const vaultOpen = useTrainingStorage()
  const covered = useCovered()
  const eligible = host.hasHostAccountBridge() && visible && vaultOpen && !covered && takesKeys(watch)

  useLayoutEffect(() => {
    if (!eligible) return undefined
    let held: 'asked' | 'armed' | 'released' = 'asked'
    // A sheet is on the screen a moment before the drawing that releases the keys.
    const volumeEligibleNow = () =>
      env.page.visible() &&
      vault.trainingStorageReady() &&
      !hasOpenLayer() &&
      !watch.checkClock() &&
      takesKeys(watch)
    const stopHearing = host.subscribeHostVolumeKeys((key) => {
      if (held === 'armed' && volumeEligibleNow()) watch.pressKey(key)
    })
    void host.setHostVolumeKeyArm(true).then((granted) => {
      if (!granted || held !== 'asked') return
      held = 'armed'
      setArmed(true)
    })
    return () => {
      held = 'released'
      setArmed(false)
      stopHearing()
      void host.setHostVolumeKeyArm(false)
    }
  }, [watch, eligible])

  return armed
}

function takesKeys({
  current,
  restored,
  canWrite,
  clockFault,
  busy,
  warning,
  sheet,
  asking,
}: Watch): boolean {
  const hindered = clockFault.value || busy.value || warning.value || sheet.value || asking.value
  return current() && restored.value && canWrite.value && !hindered
}
