import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { markup } from '../../../../kit/ui/markup.ts'
import { isAppOrigin } from '../app/origin.ts'
import { trainingGroups } from './groups.ts'
import { TrainingMenu, type TrainingMenuOptions } from './list.tsx'
import { followReminders, reminderTarget } from './reminder.ts'

const followed = new WeakSet<object>()

/** The pages of the training application, and the way back into it from its old reminders. */
export const PE_TRAINING_MENU = publish('PE_TRAINING_MENU', {
  render: (options: TrainingMenuOptions): string => markup(<TrainingMenu {...options} />),
  routes: () =>
    trainingGroups.flatMap(({ items }) => items.map(({ label, address }) => ({ label, path: address }))),
  reminderTarget,
  /** False when nothing new is listened to. */
  listenLegacyReminder(page: object): boolean {
    if (followed.has(page)) return false
    try {
      const follows = followReminders(browserEnv())
      if (follows) followed.add(page)
      return follows
    } catch {
      return false
    }
  },
})

if (isAppOrigin(browserEnv().page.address())) PE_TRAINING_MENU.listenLegacyReminder(window)
