/*
 * Shows whether applying one correction gets slower as more students are bound. `correctionAmong`
 * saves that many students in a store of their own, binds the first through the store and copies
 * this binding for the others. It returns a function that applies one further correction to the
 * first student, so the setup stays out of the time.
 */
import { wrap } from 'idb'
import { bindingKey } from '../../../src/pe/fitness/inbound/operation.ts'
import { allowed, sender } from '../../../src/pe/fitness/inbound/testing/sender.ts'
import { createBuiltinRulePackage } from '../../../src/pe/fitness/rules/package.ts'
import { createFitnessStore } from '../../../src/pe/fitness/store/create-store.ts'
import { pageWorld } from '../../../src/pe/fitness/store/page-world.ts'
import { testedStudents } from '../../../stand-ins/computer/school/fitness/students.ts'
import type { CodeMeasure } from '../../measure.ts'

/** A score from another device when a whole school is bound, against the same when ten students are. */
const fitnessCorrection: CodeMeasure = {
  of: 'correction among 2,400 bindings',
  limit: { times: 2 },
  prepare: async () => ({ run: await correctionAmong(2400), reference: await correctionAmong(10) }),
}

export default fitnessCorrection

async function correctionAmong(count: number): Promise<() => Promise<unknown>> {
  // The count becomes part of the database name, which keeps the 2,400 students and the ten apart.
  const databases = {
    open: (name: string, version?: number) => indexedDB.open(`${name}-${count}`, version),
    deleteDatabase: (name: string) => indexedDB.deleteDatabase(`${name}-${count}`),
    databases: () => indexedDB.databases(),
  }
  const store = createFitnessStore({ ...pageWorld, databases })
  const rows = testedStudents([5], count)
  await store.saveBatch({ batch_id: 'b1' }, rows)
  const rulePackage = await createBuiltinRulePackage()
  const { binding, score } = sender(rulePackage.key, rows[0]?.pk)
  await store.bindInboundCorrectionTarget({ binding, rulePackage, confirmLegacyUnknown: true })

  // The others are copies: binding each would take minutes.
  const first = await store.readCorrectionBindingForRecord(binding.recordPk)
  const transaction = wrap(await store.open()).transaction('sync_bindings', 'readwrite')
  // Cutting comes after the mapping, so that each row keeps its own index; the first row is bound
  // already.
  const others = rows.map((row, i) => sender(rulePackage.key, row.pk, i).binding).slice(1)
  await Promise.all(
    others.map((other) => transaction.store.put({ ...first, ...other, key: bindingKey(other) })),
  )
  await transaction.done

  let revision = 0
  // Each call sends new numbers, first 100 and 0, then 101 and 1, because the increment takes
  // effect only after the sum is worked out.
  return () => store.applyInboundCorrectionOnce(allowed(score(100 + revision, revision++, 9.1)))
}
