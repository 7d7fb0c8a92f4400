import type { PageServices } from '../services.ts'

export const TRAINING_MENU = '/pe/m/training.html'

/** Leaves for one of the phone's own pages once the vault is saved and closed; otherwise stays and says why. */
export async function leaveTraining(
  { env, navigation, host, gate }: Pick<PageServices, 'env' | 'navigation' | 'host' | 'gate'>,
  address: string,
): Promise<void> {
  navigation.saveDraftsNow()
  gate.leaving.value = true
  if (await host.prepareTrainingExit()) env.page.open(address, 'replace')
  else gate.leaving.value = false
}
