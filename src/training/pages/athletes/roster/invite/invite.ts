/*
 * Makes a binding code for an athlete, keeps it in memory for the sheet, and copies it alone or
 * within instructions. `generate` fills `made`, while readers see it through `shown`, which also
 * depends on the store's list.
 */
import { computed, signal } from '@preact/signals'
import type { Current } from '../../../../identity/people.ts'
import { createChanges } from '../../../../page-kit/changes.ts'
import type { PageServices } from '../../../../page-kit/services.ts'
import type { Athlete } from '../../../../store/state.ts'

export type Invite = ReturnType<typeof createInvite>

type Deps = Pick<PageServices, 'store' | 'athletesApi' | 'overlays' | 'copyShareText'>

/** The code by which a parent binds one athlete. It is shown, and stored nowhere. */
export function createInvite({ store, athletesApi, overlays, copyShareText }: Deps, current: Current) {
  const generation = createChanges(overlays, current)
  const made = signal<{ athlete: Athlete; code: string }>()
  // The code disappears once its athlete is no longer in the list, without anyone having to call
  // `close`.
  const shown = computed(() =>
    store.athletes.value.some(({ id }) => id === made.value?.athlete.id) ? made.value : undefined,
  )

  function close(): void {
    made.value = undefined
  }

  const generate = (athlete: Athlete) =>
    generation.run('生成失败', async (wait) => {
      // The former code goes before the request, so a wait or a failure cannot leave another
      // athlete's code on the sheet.
      close()
      const { success, data } = await wait(overlays.loading('生成中', athletesApi.parentInvite(athlete.id)))
      if (!success || !data?.code) throw new Error('生成失败，请重试')
      made.value = { athlete, code: data.code }
    })

  async function copy(textOf: (code: string) => string): Promise<void> {
    // Checked at the press, since the account or the list may have changed after the code was
    // made.
    const code = current() && shown.peek()?.code
    if (code) return copyShareText(textOf(code)).catch(() => overlays.toast('复制未完成，请重试'))
    close()
    overlays.toast('账号或名单已变化，请重新生成')
  }

  return {
    shown,
    generate,
    close,
    copyCode: () => copy((code) => code),
    copyInstructions: () =>
      copy((code) => `请打开「青禾练伴」小程序家长端，输入孩子绑定码 ${code}。请仅发送给对应监护人。`),
  }
}
