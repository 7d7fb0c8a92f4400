import type { PageWorld } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'

const FAILED = '未能核对手机草稿，已留在本页。请先核对并保存成绩。'
const KEEP = 'keep-draft'

export interface ReturnGuardWorld {
  page: Pick<PageWorld, 'open'>
  sheet: MHub['sheet']
  /** Says something that the teacher has to take note of. */
  say(text: string): void
}

/**
 * Asks before the way back, by the header's link or the phone's key, leaves input behind, and lets go only when the phone holds that input.
 * Nothing is submitted, and nothing written.
 */
export function guardReturn(
  { page, sheet, say }: ReturnGuardWorld,
  hasInput: () => boolean,
  draftMatches: () => boolean,
): void {
  const link = document.querySelector<HTMLAnchorElement>('.m-top .m-back')
  let asking = false

  async function ask(back: HTMLAnchorElement): Promise<void> {
    const target = back.href
    const answer = await sheet('还有输入尚未登记为成绩', [
      { k: KEEP, label: '保留草稿并返回课堂', hint: '仅保留在这部手机，不提交成绩' },
    ])
    if (answer !== KEEP || !back.isConnected || back.href !== target || !hasInput()) return
    if (draftMatches()) page.open(target)
    else say(FAILED)
  }

  if (!link) return
  // The link's own handler, not one more listener: Android's back key asks that one too.
  link.onclick = (event) => {
    if (event.defaultPrevented || !hasInput()) return
    event.preventDefault()
    if (asking) return
    asking = true
    ask(link)
      .catch(() => say(FAILED))
      .finally(() => {
        asking = false
      })
  }
}
