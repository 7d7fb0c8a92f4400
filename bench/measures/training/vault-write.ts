import { browserEnv } from '../../../src/kit/env/browser-env.ts'
import { createIdentity } from '../../../src/training/identity/identity.ts'
import { vaultKey } from '../../../src/training/vault/keys.ts'
import { createVault } from '../../../src/training/vault/vault.ts'
import type { CodeMeasure, Work } from '../../measure.ts'

const STORED_DRAFTS = 512
const DRAFT_BYTES = 4096

/** What a tap waits for when it writes a draft into a vault that holds 2 MiB, against the same in an empty one. */
const vaultWrite: CodeMeasure = {
  of: 'vault write with 2 MiB',
  limit: { times: 2 },
  prepare: async () => ({
    run: await writeInto('full', STORED_DRAFTS),
    reference: await writeInto('empty', 0),
  }),
}

export default vaultWrite

async function writeInto(userId: string, drafts: number): Promise<Work['run']> {
  const env = browserEnv()
  const owner = { userId, schoolId: 's1' }
  // Two vaults on one page cannot both belong to the stored teacher.
  const vault = createVault(env, {
    ...createIdentity({ ...env, INTEGRATED_TRAINING: true }),
    owner: () => owner,
  })
  await vault.unlockTrainingStorage(async () => new Uint8Array(32))
  const write = (name: string, text: string) =>
    vault.trainingStorage.setItem(vaultKey('pe-training-draft', owner, name), text)
  for (let count = 0; count < drafts; count++) write(`earlier-${count}`, 'x'.repeat(DRAFT_BYTES))
  await vault.flushTrainingStorage()
  let taps = 0
  return () => write('score-entry', JSON.stringify({ athleteId: 'x1', name: '李明', typed: taps++ }))
}
