/*
 * Reads the class pet walls from the cloud and turns each snapshot into ready text and numbers for
 * the card. `readPetWalls` fetches, `petWallView` converts one class and may give nothing, and
 * `summaryOf` words the counts. Snapshot fields are treated as optional throughout, so a missing
 * one falls back to a default and does not break the wall.
 */
import { clamp } from '../../../../kit/numbers.ts'
import { listOf } from '../../../../kit/plain-data.ts'
import { asParent } from '../../../api/endpoints/parent.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import type { Training } from '../../../create-training.ts'

interface Snapshot {
  className?: string
  pets?: { kind: number; name: string; lv: number }[]
  petCount?: number
  avgLv?: number
  maxLv?: number
  graduations?: number
  tank?: { stage?: number; total?: number; story?: string; pct?: number } | null
  syncedAt?: string | null
}

interface ClassPetWall {
  className?: string
  snapshot?: Snapshot | null
}

export interface PetWallView {
  title: string
  pets: { name: string; emoji: string; level: number }[]
  summary: string
  tank: string
  /** From 0 to 100. */
  filled: number
  /** Month, day and time as the cloud wrote them; empty when it did not. */
  synced: string
}

/** A pet's `kind` is its place here. */
const PET_KINDS = [
  ['子鼠', '🐭'],
  ['丑牛', '🐮'],
  ['寅虎', '🐯'],
  ['卯兔', '🐰'],
  ['辰龙', '🐲'],
  ['巳蛇', '🐍'],
  ['午马', '🐴'],
  ['未羊', '🐐'],
  ['申猴', '🐵'],
  ['酉鸡', '🐔'],
  ['戌狗', '🐶'],
  ['亥猪', '🐷'],
  ['青岚龙', '🐲'],
  ['曜金麒麟', '🦌'],
  ['赤焰凤凰', '🔥'],
  ['霜牙狼', '🐺'],
  ['雷纹虎', '🐯'],
  ['疾风猎犬', '🐕'],
  ['竹甲守卫', '🛡️'],
  ['星火精灵', '✨'],
  ['苍穹机甲', '🤖'],
  ['赤曜机甲', '🤖'],
] as const

/**
 * A rejected request passes through to the caller as an error, whereas a reply without `success`
 * gives an empty list.
 */
export async function readPetWalls(
  { client }: Pick<Training, 'client'>,
  token: string,
): Promise<PetWallView[]> {
  const { success, data } = await client.get<ApiEnvelope<ClassPetWall[]>>(
    '/parent/class-pet-wall',
    asParent(token),
  )
  // `flatMap` with `?? []` leaves out the classes for which `petWallView` gives undefined.
  return success ? listOf(data).flatMap((wall) => petWallView(wall) ?? []) : []
}

/** Nothing for a class whose wall has never been published. */
export function petWallView({ className, snapshot }: ClassPetWall): PetWallView | undefined {
  // Covers a null snapshot, a missing one and one without pets. An empty array passes, giving a
  // wall with no pets on it.
  if (!Array.isArray(snapshot?.pets)) return undefined
  // `?? {}` handles a null tank, and the defaults then lead to the text for a tank not yet lit.
  const { stage = 0, total = 7, story, pct = 0 } = snapshot.tank ?? {}
  // `synced` is cut by position: YYYY-MM-DDTHH:MM:SS becomes MM-DD HH:MM, with no time zone
  // conversion.
  return {
    title: `${snapshot.className || className || ''}宠物墙`,
    pets: snapshot.pets.flatMap(({ kind, name, lv }) => {
      // The order of `PET_KINDS` is part of the data format, and the name must agree with the
      // place. Kind 4 named 辰龙 gets 🐲; kind 4 named 青岚龙, or a kind past the end of the table, is
      // left out.
      const known = PET_KINDS[kind]
      return known && known[0] === name ? { name, emoji: known[1], level: lv } : []
    }),
    summary: `${summaryOf(snapshot)}（只读 · 不显示个人积分）`,
    tank:
      stage > 0
        ? `班级能量罐 ${stage}/${total} 关${story ? ` · ${story}` : ''}`
        : '班级能量罐还未点亮，继续加油攒经验',
    filled: clamp(pct, 0, 100),
    synced: snapshot.syncedAt ? `${snapshot.syncedAt.replace('T', ' ').slice(5, 16)} 更新` : '',
  }
}

/**
 * Uses the snapshot's own `petCount`, not the number of pets drawn, so the two can differ when a
 * pet was left out. A count of 3, average 2, highest 5 and no graduations gives 3 只宠物 · 平均 Lv2 ·
 * 最高 Lv5.
 */
function summaryOf({ petCount = 0, avgLv = 0, maxLv = 0, graduations = 0 }: Snapshot): string {
  if (petCount <= 0) return '还没有小宠物'
  return `${petCount} 只宠物 · 平均 Lv${avgLv} · 最高 Lv${maxLv}${graduations > 0 ? ` · 毕业 ${graduations} 次` : ''}`
}
