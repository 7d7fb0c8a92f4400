/*
 * Reads what the app kept before there were accounts and copies single items to the present one.
 * `countOnce` fills `count`, `look` fills `shown` with a preview or an error text, and `claim`
 * works on the preview in `shown`, so a look has to come first. `look` and the copying share
 * `busy`; counting runs beside them.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { LegacyPreview, MHub } from '../../../hub/mhub-api.ts'
import type { Messages } from '../messages.ts'
import type { Teacher } from '../teacher.ts'

/** What the app kept before it had teacher accounts, and whose it is. */
export interface OldVersion {
  readonly count: ReadonlySignal<number>
  /** What there is, or why that cannot be told. */
  readonly shown: ReadonlySignal<LegacyPreview | string | undefined>
  readonly busy: ReadonlySignal<boolean>
  /** Looks once how much there is. */
  countOnce(): void
  look(): Promise<void>
  /** Copies one item to the present account's work on this phone; `confirmed`: the teacher says that it is theirs. */
  claim(id: string, confirmed: boolean): Promise<void>
  close(): void
}

interface Deps {
  hub: Pick<MHub, 'legacyPreview' | 'claimLegacy'>
  teacher: Teacher
  messages: Messages
  ask(question: string): Promise<boolean>
}

export function createOldVersion({ hub, teacher, messages, ask }: Deps): OldVersion {
  const count = signal(0)
  const shown = signal<LegacyPreview | string>()
  const busy = signal(false)
  // Set before the reading starts, so calls during it add no second one. A failure leaves `count`
  // at 0 and is not tried again.
  let counted = false

  const read = () => teacher.unbroken(hub.legacyPreview)
  // Turns a failure into text, so `shown` gets something to print either way.
  const readOrSay = () => read().catch((error: unknown) => errorText(error, '旧资料核对失败'))
  // Drops the work, without queueing it, if other work is running. `finally` frees the flag after
  // a failure as well.
  const alone = async (work: () => Promise<void>) => {
    if (busy.value) return
    busy.value = true
    await work().finally(() => {
      busy.value = false
    })
  }

  return {
    count,
    shown,
    busy,
    countOnce() {
      if (counted) return
      counted = true
      read().then(
        ({ items }) => {
          count.value = items.length
        },
        () => undefined,
      )
    },
    look: () =>
      alone(async () => {
        shown.value = await readOrSay()
      }),
    async claim(id, confirmed) {
      const preview = shown.value
      if (typeof preview !== 'object' || busy.value) return
      const item = preview.items.find((one) => one.id === id)
      // Checked here too, whatever the button allowed: the item must be in the preview, have no
      // `reason` and be confirmed.
      if (!item || item.reason || !confirmed) return messages.bad('请先确认当前账号和学校归属')
      // Taken from the preview before the question, so the teacher agrees to the same account and
      // school that `claimLegacy` receives, even if `shown` changes meanwhile.
      const { revision, accountId, workspaceId } = preview
      const question = `确认将「${item.title}」复制到账号 ${accountId}、学校 ${workspaceId} 的手机资料中？旧记录保留，不会发送电脑。`
      if (!(await ask(question))) return
      // Tests `busy` a second time, since a look may have begun while the question was open.
      await alone(async () => {
        try {
          await teacher.unbroken(() => hub.claimLegacy(id, revision, accountId, workspaceId))
        } catch (error) {
          messages.bad(`认领未完成：${errorText(error, '请重新核对')}`)
          // Removes the preview after a failure, so the next claim needs a fresh look.
          shown.value = undefined
          return
        }
        messages.ok('已复制到当前账号的手机资料中，旧记录仍保留。')
        shown.value = await readOrSay()
      })
    },
    close() {
      shown.value = undefined
    },
  }
}
