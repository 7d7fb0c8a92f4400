/*
 * Keeps a coach's outline in a signal and in device storage, and carries out what the page's
 * buttons ask. Every change to the outline after loading goes through `keep`, which writes to
 * storage before the signal. Adding, restoring and clearing may first wait for a dialog, so `keep`
 * checks the scope at the moment of writing. Drills under the older key, which names no owner, are
 * only offered and become part of an outline when the coach agrees.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import { SPORT_LABELS, type SportKey } from '../../../catalogue/sports.ts'
import { ownerScope } from '../../../identity/people.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { SchoolScope } from '../../../page-kit/scope.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import {
  categoryOf,
  type Drill,
  type Library,
  MOST_DRILLS,
  NO_OUTLINE,
  type Outline,
  outlineText,
  readDrills,
  readOutline,
} from './outline.ts'

/** The sport on the screen, and its drills as far as they are read. */
export interface Shelf {
  sport: SportKey
  library: Library
}

/** One coach's outline at one school, kept on this device. */
export interface OutlineSession {
  outline: ReadonlySignal<Outline>
  /** What an earlier version kept, for nobody in particular. */
  offered: ReadonlySignal<readonly Drill[]>
  load(): void
  add(drill: Drill, sport: SportKey): Promise<void>
  restore(shelf: Shelf): Promise<void>
  clear(): Promise<void>
  copy(shelf: Shelf): Promise<void>
}

type Services = Pick<PageServices, 'identity' | 'overlays' | 'copyShareText'>

const OLD_KEY = 'drill_draft'

export async function readLibrary({ client }: Pick<PageServices, 'client'>, sport: string): Promise<Library> {
  const reply = await client.get<ApiEnvelope<Library>>('/sports/drills', { params: { sport } })
  return listOf(succeeded(reply, '内容库暂未取得').data)
}

export function createOutlineSession(
  services: Services,
  { userId, schoolId, current }: SchoolScope,
): OutlineSession {
  const { overlays } = services
  const { appStorage } = services.identity
  // Stays empty without a user or a school. Nothing is then loaded or kept.
  const key = userId && schoolId && `${OLD_KEY}:v1:${ownerScope({ userId, schoolId })}`
  const outline = signal(NO_OUTLINE)
  const offered = signal<readonly Drill[]>([])

  // Says whether `next` was kept, so that `restore` withdraws its offer only after a successful
  // write.
  function keep(next: Outline): boolean {
    if (!key || !current()) return false
    try {
      // Storage comes first: if it throws, the outline on screen stays at what was last kept.
      appStorage.set(key, next)
      outline.value = next
      return true
    } catch {
      overlays.toast('提纲未保存，请检查存储空间后重试')
      return false
    }
  }

  return {
    outline,
    offered,
    load() {
      if (!key) return
      try {
        const stored = appStorage.get(key)
        outline.value = readOutline(stored)
        // Only a missing entry brings up the old drills. An outline that was cleared is stored
        // with no items, so it counts as present and later loads do not offer them.
        if (stored == null) offered.value = readDrills(appStorage.get(OLD_KEY))
      } catch {
        overlays.toast('无法读取本机提纲，请检查存储空间')
      }
    },
    async add(drill, sport) {
      const { sport: held, items } = outline.peek()
      if (items.length >= MOST_DRILLS) return overlays.toast('草稿最多 20 项，先复制或清空')
      // An empty outline takes the new drill's sport without asking. With three football drills
      // held, a fourth football drill is appended, while a basketball drill leads to the question
      // below.
      if (items.length === 0 || held === sport) return void keep({ sport, items: [...items, drill] })
      const content = `草稿里已有${SPORT_LABELS[held]}的内容，切换将清空重建${SPORT_LABELS[sport]}草稿。继续？`
      if (await overlays.confirm({ title: '切换项目草稿', content, confirmText: '重建' }))
        keep({ sport, items: [drill] })
    },
    async restore({ sport, library }) {
      const items = offered.peek()
      // A `Drill` names no sport, so the shelf's library has to vouch for it: one key that the
      // library lacks refuses the whole restore. While the library is still empty, no drill
      // passes.
      if (items.length > MOST_DRILLS || items.some((drill) => categoryOf(library, drill) === undefined)) {
        return overlays.toast('请切换到旧提纲对应项目后再恢复')
      }
      const content = `将旧提纲作为${SPORT_LABELS[sport]}内容保存到当前账号和学校？`
      if ((await overlays.confirm({ title: '恢复此设备旧提纲', content })) && keep({ sport, items }))
        offered.value = []
    },
    async clear() {
      const agreed = await overlays.confirm({
        title: '清空草稿',
        content: '确定清空当前提纲草稿吗？',
        bad: true,
      })
      // Reads the outline after the dialog and keeps its sport; only the items go.
      if (agreed) keep({ ...outline.peek(), items: [] })
    },
    async copy({ sport, library }) {
      const held = outline.peek()
      if (held.items.length === 0) return overlays.toast('草稿为空，先点练习卡上的 +')
      try {
        // Headings come from the library of the outline's own sport. With another sport on screen
        // an empty one is passed, and all drills fall under the general heading.
        await services.copyShareText(outlineText(held, held.sport === sport ? library : []))
      } catch (error) {
        if (current()) overlays.toast(failureText(error, '复制未完成，请重试'))
      }
    },
  }
}
