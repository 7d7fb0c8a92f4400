import { useTraining } from '../../use-training.ts'
import { ScoreAnalysis } from './analysis/page.tsx'
import { Scores } from './entry/page.tsx'

/** Inside a host the tab is where scores are recorded; on its own the application shows what became of them. */
export function ScoresTab() {
  const integrated = useTraining().navigation.isIntegratedTraining()
  return integrated ? <Scores integratedTab workspace /> : <ScoreAnalysis />
}

/** The same recording as a page of its own, above a tab. */
export function ScoreEntry() {
  return <Scores />
}
