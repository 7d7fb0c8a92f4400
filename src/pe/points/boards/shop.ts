/*
 * Keeps a prize list for each class and works out what a student may buy with points. Spending is
 * an ordinary ledger row with a negative delta, so a balance is simply a sum of rows. A purchase
 * saves nothing: it returns the new row and the new item list, and the caller must store both, or
 * the balance or the stock stays as it was.
 */
import { mapsIn, trimmed } from '../../../kit/plain-data.ts'
import { timeOrNow } from '../days.ts'
import { uid } from '../ids.ts'
import type { PointsLedgerRecord, StoredRow } from '../ledger.ts'
import {
  classList,
  pageStorage,
  type ReadableStorage,
  saveClassList,
  type WritableStorage,
} from '../storage.ts'
import { whole } from '../values.ts'
import { filterRows, type Period } from './periods.ts'

export interface ShopItem {
  item_id: string
  name: string
  cost: number
  icon: string
  /** How many are left; without end when negative or missing. */
  stock?: number
}

export interface BalanceOptions {
  class_id?: string
  range?: Partial<Period>
}

/**
 * The class both limits the balance and is written to the record. Without it the balance spans all
 * classes, and the record belongs to none.
 */
export interface RedeemOptions extends BalanceOptions {
  student_name?: string
  now?: Date | number | string
}

export type Redemption =
  | { ok: true; record: PointsLedgerRecord; balance: number; items: ShopItem[]; item: ShopItem }
  | { ok: false; reason: 'no_item' }
  | { ok: false; reason: 'out_of_stock'; item: ShopItem }
  | { ok: false; reason: 'insufficient'; balance: number; item: ShopItem }

export const SHOP_KEY = 'mingtai.pe-points-shop.v1'
/**
 * Rankings recognise redemptions by this id; if it changed, rows already stored would count as
 * ordinary deductions.
 */
export const SHOP_RULE_ID = 'shop_redeem'

/**
 * Any negative stock means the same, and a sale leaves it as it is.
 */
const UNLIMITED = -1

export const DEFAULT_SHOP: readonly Readonly<ShopItem>[] = [
  { item_id: 'sp_book', name: '优先借阅图书', cost: 10, icon: '📗', stock: UNLIMITED },
  { item_id: 'sp_hw', name: '免一次抄写作业', cost: 15, icon: '📝', stock: UNLIMITED },
  { item_id: 'sp_seat', name: '同桌自选券', cost: 20, icon: '💺', stock: UNLIMITED },
  { item_id: 'sp_photo', name: '和老师合影', cost: 20, icon: '📸', stock: UNLIMITED },
  { item_id: 'sp_run', name: '免一次跑圈', cost: 25, icon: '🏃', stock: UNLIMITED },
  { item_id: 'sp_music', name: '选课堂音乐', cost: 30, icon: '🎵', stock: UNLIMITED },
  { item_id: 'sp_leader', name: '当一天体育委员', cost: 50, icon: '🎖', stock: UNLIMITED },
  { item_id: 'sp_box', name: '大礼包盲盒', cost: 100, icon: '🎁', stock: UNLIMITED },
]

/** The items of a class; the built-in ones while it has no list, or an empty one. */
export function shopFromLS(storage: ReadableStorage | null | undefined, classId: string): ShopItem[] {
  const saved = classList<ShopItem>(storage ?? pageStorage(), SHOP_KEY, classId)
  // Copies, so that a caller who edits an item does not alter the shared defaults. Saving an empty
  // list therefore brings the built-in items back.
  if (!saved.length) return DEFAULT_SHOP.map((item) => ({ ...item }))
  return mapsIn(saved).filter((item) => trimmed(item.item_id))
}

/** Saves the items of one class; false when the storage refused. */
export function shopToLS(
  storage: WritableStorage | null | undefined,
  classId: string,
  items?: readonly ShopItem[],
): boolean {
  return saveClassList(storage ?? pageStorage(), SHOP_KEY, classId, mapsIn(items))
}

/** What a student can spend: all points of all time unless a range is given, less what was spent. */
export function balanceOf(
  rows: readonly StoredRow[],
  studentUid: string,
  options: BalanceOptions = {},
): number {
  // Even without a range, a row with an unreadable time does not count.
  return filterRows(rows, { ...options.range, class_id: options.class_id })
    .filter((row) => trimmed(row.student_uid) === trimmed(studentUid))
    .reduce((sum, row) => sum + whole(row.delta), 0)
}

/** The row and the item list after a purchase, for the caller to save, or why there is none. */
export function redeem(
  rows: readonly StoredRow[],
  items: readonly ShopItem[],
  itemId: string,
  studentUid: string,
  options: RedeemOptions = {},
): Redemption {
  // The search and the new list use this one array, because the item sold is found again by
  // identity.
  const shop = mapsIn(items)
  const item = shop.find((offered) => trimmed(offered.item_id) === trimmed(itemId))
  if (!item) return { ok: false, reason: 'no_item' }
  const stock = Number(item.stock ?? UNLIMITED)
  // Checked before the balance, so a sold-out item is reported as such even to a student who could
  // not pay.
  if (stock === 0) return { ok: false, reason: 'out_of_stock', item }
  // The record holds `0 - cost`, which makes a free item 0 and not -0.
  const cost = whole(item.cost)
  const balance = balanceOf(rows, studentUid, options)
  // An exact match is enough: 20 points buy an item for 20 and leave 0.
  if (balance < cost) return { ok: false, reason: 'insufficient', balance, item }
  return {
    ok: true,
    record: {
      point_id: uid(),
      class_id: trimmed(options.class_id),
      student_uid: trimmed(studentUid),
      student_name: trimmed(options.student_name),
      rule_id: SHOP_RULE_ID,
      rule_name: '商城兑换',
      delta: 0 - cost,
      note: `兑换:${trimmed(item.name)}`,
      at: timeOrNow(options.now).toISOString(),
      source: 'classroom',
      count: 1,
    },
    balance: balance - cost,
    items: shop.map((offered) => (offered === item && stock > 0 ? { ...item, stock: stock - 1 } : offered)),
    item,
  }
}
