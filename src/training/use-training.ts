import { useComputed } from '@preact/signals'
import { createContext } from 'preact'
import { useContext } from 'preact/hooks'
import type { PageServices } from './page-kit/services.ts'

/** The entry puts the services here, once, above everything that it draws. */
export const TrainingContext = createContext<PageServices | undefined>(undefined)

export function useTraining(): PageServices {
  const training = useContext(TrainingContext)
  if (!training) throw new Error('The view stands outside the training application')
  return training
}

/** The shared signals and their actions: `store.teams.value`, `store.fetchTeams()`. */
export function useTrainingStore(): PageServices['store'] {
  return useTraining().store
}

/** Whether the vault can be used. Every tap that is stored changes its state twice, and draws no view for that. */
export function useTrainingStorage(): boolean {
  const { vault } = useTraining()
  return useComputed(() => vault.state.value.ready).value
}
