import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { createHandoff } from '../../../score-entry/text/handoff.ts'
import type { ClassEntry } from '../classes.ts'
import type { Tell } from './scope.ts'

/** Another page, and the names and scores that it is to take over. */
export interface Way {
  address: string
  scoreText?: string
}

interface Deps {
  hub: Pick<MHub, 'navigationToken' | 'submissionBinding'>
  tell: Tell
  forward(address: string): void
}

export const leadsToFitness = ({ address }: Way): boolean => address.startsWith('fitness.html')

export const needsClass = (way: Way): boolean => way.scoreText !== undefined || leadsToFitness(way)

/** Opens the page for the class; stays here when the text cannot be left for it. */
export function leaveFor(
  env: Pick<Env, 'session' | 'clock' | 'page'>,
  { hub, tell, forward }: Deps,
  { address, scoreText }: Way,
  cls: ClassEntry | undefined,
): void {
  const target = new URL(address, env.page.address())
  for (const [name, value] of Object.entries({ c: cls?.name, cid: cls?.id, t: hub.navigationToken() })) {
    if (value) target.searchParams.set(name, value)
  }
  try {
    if (scoreText) createHandoff(env, hub.submissionBinding).sendToPage(target.href, cls, scoreText)
  } catch (error) {
    tell('warn', cls?.id ? '手机暂时不能带入原文，请保留文字，到录分页手动粘贴。' : errorText(error))
    return
  }
  forward(target.href)
  env.page.open(target.href)
}
