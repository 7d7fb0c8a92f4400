import { useLayoutEffect } from 'preact/hooks'
import { useNewest } from '../../runtime/page/life.ts'
import { useTraining } from '../../use-training.ts'

/** `save` runs before every way off a page, a team or the application. When it throws, the coach stays. */
export function useTrainingDraft(save: () => void): void {
  const { navigation } = useTraining()
  const newest = useNewest(save)
  useLayoutEffect(() => navigation.registerTrainingDraft(() => newest.current()), [navigation, newest])
}
