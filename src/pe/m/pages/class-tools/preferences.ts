/*
 * Keeps the teacher's last choices and the activity list in the phone's key store. Each access
 * goes through attempt, so a store that fails or holds broken JSON costs the memory but not the
 * tool.
 */
import { attempt } from '../../../../kit/attempt.ts'
import type { KeyStore } from '../../../../kit/env/env.ts'
import { type Fields, fieldsOf } from '../../../../kit/plain-data.ts'

const CHOICES_KEY = 'pe-m-class-tools-prefs.v1'
const ACTIVITIES_KEY = 'pe-m-class-tools-activities'
const FIRST_ACTIVITIES = ['原地高抬腿', '开合跳', '侧向移动', '平衡站立', '徒手拉伸'].join('\n')

type Choice = 'tab' | 'groups' | 'quizCat' | 'quizCount' | 'taskCat'

/** What the teacher chose last time; never anything of students. The tools work the same without it. */
export interface Preferences {
  chosen(name: Choice): unknown
  /**
   * Merges into what is stored at that moment: with tab saved, choosing groups keeps tab as well.
   */
  choose(choices: Partial<Record<Choice, string | number>>): void
  activities(): string
  keepActivities(text: string): void
}

export function createPreferences(local: KeyStore): Preferences {
  const choices = (): Fields => fieldsOf(attempt(() => JSON.parse(local.get(CHOICES_KEY) ?? '')))
  return {
    chosen: (name) => choices()[name],
    choose: (more) => attempt(() => local.set(CHOICES_KEY, JSON.stringify({ ...choices(), ...more }))),
    // A list that the teacher has emptied stays empty; the first activities step in just for a
    // missing one.
    activities: () => attempt(() => local.get(ACTIVITIES_KEY)) ?? FIRST_ACTIVITIES,
    keepActivities: (text) => attempt(() => local.set(ACTIVITIES_KEY, text)),
  }
}
