import { createHub } from '../../hub/create-hub.ts'
import { hubPhone } from '../../hub/testing/hub-phone.ts'
import { resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { openClass } from '../class-opening.ts'
import { openPage } from '../page-life.ts'

export type World = ReturnType<typeof hubPhone>

export async function pairedPhone(options: Parameters<typeof hubPhone>[0] = {}): Promise<World> {
  const world = hubPhone(options)
  await world.pair()
  return world
}

/** The page of a class, as the teacher opens it; a tab of its own each time. */
export async function openRecording(
  { phone, run }: World,
  address: string,
  kept: Record<string, string> = {},
) {
  const tab = phone.openTab({ address, session: Object.entries(kept) })
  const { env } = tab
  const { hub, watchTeacherContext } = createHub(env)
  const life = await run(openPage({ hub, watchTeacher: watchTeacherContext }))
  const opened = openClass(life.config, new URL(address), hub.localDate(), resolveScope)
  if (opened.state !== 'open') throw new Error(opened.state)
  const drafts = createFormDrafts(env, hub)
  return { tab, parts: { env, hub, drafts, life, opened, forward: () => undefined } }
}

/** Looks up a student by place in the list. */
export function pupilsOf<T>({ pupils }: { pupils: readonly T[] }): (at: number) => T {
  return (at) => {
    const found = pupils[at]
    if (!found) throw new Error('There are fewer students')
    return found
  }
}
