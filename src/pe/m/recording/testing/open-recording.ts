import { createHub } from '../../hub/create-hub.ts'
import { hubPhone } from '../../hub/testing/hub-phone.ts'
import { resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { openClass } from '../class/opening.ts'
import { openPage } from '../page-life.ts'
import { giveInterrupted } from '../sending/outgoing.ts'
import { followUndonePoints } from '../sending/points-undo.ts'

export type World = ReturnType<typeof hubPhone>

export async function pairedPhone(options: Parameters<typeof hubPhone>[0] = {}): Promise<World> {
  const world = hubPhone(options)
  await world.pair()
  return world
}

/** A recording page as far as all of them open alike; a tab of its own each time. */
export async function openAnyPage({ phone, run }: World, address: string, kept: Record<string, string> = {}) {
  const tab = phone.openTab({ address, session: Object.entries(kept) })
  const { env } = tab
  const { hub, watchTeacherContext } = createHub(env)
  const life = await run(openPage({ hub, watchTeacher: watchTeacherContext }))
  return { tab, parts: { env, hub, drafts: createFormDrafts(env, hub), life } }
}

/** What the home page does for records that other pages left behind, and half a minute of its sending. */
export async function visitHome(world: World): Promise<{ alive: boolean }> {
  const { tab, parts } = await openAnyPage(world, 'https://localhost/pe/m/index.html')
  const { env, hub } = parts
  const visit = async () => {
    hub.mountChrome()
    followUndonePoints(env, hub)
    await giveInterrupted(env, hub)
  }
  await world.run(tab.outcome(visit()))
  await world.phone.clock.advance(30_000)
  return tab
}

/** The page of a class, as the teacher opens it; a tab of its own each time. */
export async function openRecording(world: World, address: string, kept: Record<string, string> = {}) {
  const { tab, parts } = await openAnyPage(world, address, kept)
  const opened = openClass(parts.life.config, new URL(address), parts.hub.localDate(), resolveScope)
  if (opened.state !== 'open') throw new Error(opened.state)
  return { tab, parts: { ...parts, opened, forward: () => undefined } }
}

/** Looks up a student by place in the list. */
export function pupilsOf<T>({ pupils }: { pupils: readonly T[] }): (at: number) => T {
  return (at) => {
    const found = pupils[at]
    if (!found) throw new Error('There are fewer students')
    return found
  }
}
