/*
 * Publishes the item rules, the submission filter and a task book under one name. The book is
 * handed the browser's storage, time and random source as functions, so it names no browser global
 * itself.
 */
import { publish, published } from '../../kit/publish.ts'
import { candidateItems, genderFit, genderScopeOf, TASK_ITEMS } from './items.ts'
import { normClassText } from './progress.ts'
import { type FitnessTask, ingestFilter } from './task.ts'
import { type BatchStore, createTaskBook, KEY } from './task-book.ts'

/** Fitness tests that the teacher sets up on the computer and carries out on the phone. */
export const PE_FITNESS_TASK = publish('PE_FITNESS_TASK', {
  KEY,
  TASK_ITEMS,
  candidateItems,
  genderScopeOf,
  genderFit,
  ingestFilter,
  // The guard holds the task object and reads its status at each submission, not when it is built.
  buildSubmitGuard:
    (task: FitnessTask | null | undefined) =>
    <Item>(items: Readonly<Record<string, Item>>) =>
      ingestFilter(task, items),
  normClassText,
  ...createTaskBook({
    local: { get: (key) => localStorage.getItem(key), set: (key, text) => localStorage.setItem(key, text) },
    clock: { now: () => Date.now() },
    random: { fraction: () => Math.random() },
    store: () => published<{ STORE?: BatchStore }>('FitCore')?.STORE,
  }),
})
