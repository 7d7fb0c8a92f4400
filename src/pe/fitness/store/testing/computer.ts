/*
 * Builds the computer that the store's tests run on, and the rows they import. Each window gets
 * its own tab and store over the same machine, so one window finds what another left behind.
 * `contents` reads database and storage keys together, for comparing whole states.
 */
import { wrap } from 'idb'
import { type PhoneOptions, testPhone } from '../../../../kit/env/test-env.ts'
import { autoScoreBatch } from '../../batch/auto-score.ts'
import { captureExactFileScoreMeta } from '../../batch/score-provenance.ts'
import type { FitnessDetailRecord } from '../../record.ts'
import { calculateBoundFitness } from '../../rules/bound-calculator.ts'
import { verifyRulePackage } from '../../rules/package.ts'
import { createFitnessStore } from '../create-store.ts'
import type { StoreWorld } from '../world.ts'

/** A computer whose windows share one storage. */
export function testComputer(options?: PhoneOptions) {
  const machine = testPhone(options)
  const openWindow = (instead: Partial<StoreWorld> = {}) => {
    const tab = machine.openTab()
    const world = {
      ...tab.env,
      verifier: verifyRulePackage,
      calculator: calculateBoundFitness,
      alert() {},
      ...instead,
    }
    return { tab, world, store: createFitnessStore(world) }
  }
  /** Everything that a new window finds. */
  const contents = async () => {
    // Goes through a new store rather than straight to the database, so the state is read as that
    // store leaves it after opening.
    const database = wrap(await openWindow().store.open())
    const rows = await Promise.all([...database.objectStoreNames].map((name) => database.getAll(name)))
    return { rows, keys: Object.fromEntries(machine.storage) }
  }
  return { machine, openWindow, contents }
}

/** Imported boys of these grades who have yet to run. */
export function imported(...grades: number[]): FitnessDetailRecord[] {
  return grades.map((grade, i) => {
    // The uid and name come from the position, so two calls give rows with the same uids:
    // `imported(5, 6)` makes `G0` and `G1`.
    const record: FitnessDetailRecord = {
      student_uid: `G${i}`,
      match: { name: `学生${i}` },
      grade,
      class_text: `${grade}年级3班`,
      gender: 1,
      items: {
        height_cm: { raw: 130 },
        weight_kg: { raw: 27 },
        vital_capacity_ml: { raw: 1500 },
        sit_and_reach_cm: { raw: 8 },
        rope_skip_1min: { raw: 90 },
      },
      total: { national: {}, city: {}, single: {} },
    }
    // Runs while the totals are still empty, before scoring fills in the record.
    captureExactFileScoreMeta(record)
    autoScoreBatch([record])
    return record
  })
}
