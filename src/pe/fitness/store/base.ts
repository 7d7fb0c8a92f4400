import { connect, type FitnessDatabase, type RecoveryJournalEntry } from './database.ts'
import { codedError, messageOf } from './errors.ts'
import { createJournal, type Journal } from './journal.ts'
import { type StoreWorld, timeStamp } from './world.ts'

/** What every operation of the store stands on: one connection, one lock, one journal. */
export interface StoreBase {
  readonly world: StoreWorld
  readonly journal: Journal
  /** The database, with nothing in it of a write that was interrupted before this page came. */
  open(): Promise<FitnessDatabase>
  /** Runs the work while no other page writes, after any interrupted write is taken back. Not re-entrant. */
  withLock<T>(work: () => T | Promise<T>): Promise<T>
  /** Takes an interrupted write back; false when there was none. */
  recover(): Promise<boolean>
  recoverLocked(): Promise<boolean>
}

export type TakeBack = (base: StoreBase, entry: RecoveryJournalEntry) => Promise<void>

/** One for the whole store: the index is one stored text and cannot be guarded batch by batch. */
const LOCK = 'mingtai:fitness-store'

export function createBase(world: StoreWorld, takeBack: TakeBack): StoreBase {
  let handle: Promise<FitnessDatabase> | undefined
  let recovered = false
  let holding = false

  const forget = () => {
    handle = undefined
    recovered = false
  }
  const connection = async () => {
    if (!world.databases) throw new Error('当前浏览器没有可用的本地数据库')
    handle ??= connect(world.databases, forget).catch((error: unknown) => {
      forget()
      throw error
    })
    return handle
  }
  const journal = createJournal(connection, () => timeStamp(world))

  /** After a failure the next use begins anew, with another look at the journal. */
  async function orStartOver<T>(work: Promise<T>): Promise<T> {
    try {
      return await work
    } catch (error) {
      const dropped = handle
      forget()
      await dropped?.then((database) => database.close())
      throw error
    }
  }

  async function hold<T>(work: () => Promise<T>, refusal: string): Promise<T> {
    if (!world.locks) throw codedError(refusal, 'FITNESS_BATCH_LOCK_UNAVAILABLE')
    return world.locks.hold(LOCK, {}, work)
  }

  const base: StoreBase = {
    world,
    journal,
    async open() {
      if (!recovered && !journal.active) await base.recover()
      return connection()
    },
    withLock: (work) =>
      hold(async () => {
        if (!journal.active) await base.recoverLocked()
        holding = true
        try {
          return await work()
        } finally {
          holding = false
        }
      }, '当前浏览器不支持安全的多窗口体测写入，请升级客户端后重试'),
    async recover() {
      if (holding) return base.recoverLocked()
      // The entry may be that of a write still running in another page: under the lock it is read again.
      if (await orStartOver(journal.read())) {
        return hold(base.recoverLocked, '检测到中断的体测操作，但当前浏览器无法安全恢复')
      }
      recovered = true
      return false
    },
    async recoverLocked() {
      const replay = journal.replay((entry) =>
        takeBack(base, entry).catch((cause: unknown) => {
          throw new Error(`检测到上次中断的体测操作，但自动恢复失败：${messageOf(cause)}`, { cause })
        }),
      )
      const replayed = await orStartOver(replay)
      recovered = true
      return replayed
    },
  }
  return base
}
