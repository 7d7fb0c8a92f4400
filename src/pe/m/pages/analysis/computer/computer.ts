/*
 * Runs reads over the app's bridge one at a time, each under an identity lease. The public methods
 * go through `operate`, which calls the bridge and gives the reply to an accept function from the
 * replies module. The shared `running` marks the current operation; a cancel, or a change away
 * from a known identity, rejects it, and a reply that comes later is dropped.
 */
import type { IdentityLease } from '../../../../analysis/lease.ts'
import type { QueueProjection } from '../../../../analysis/native-queue/project.ts'
import type { IdentityClient } from '../identity/identity.ts'
import {
  type ApprovedComputer,
  acceptDevices,
  acceptQueue,
  acceptSnapshot,
  isHandle,
  type QueueEntry,
  type SnapshotEntry,
} from './replies.ts'

/** The app's `peAnalysisHistory`. It does all transport, to approved computers only. */
export interface HistoryBridge {
  call(method: 'devices' | 'read' | 'queueRead', params: object): Promise<unknown>
  cancel(): void
  /** 1 where it can deliver entrance records that are bound by a snapshot key. */
  entranceSnapshotKey?: unknown
}

export interface ComputerDeps {
  bridge: HistoryBridge | undefined
  identity: Pick<IdentityClient, 'run' | 'snapshot' | 'onChange'>
  queue?: { project(input: unknown, lease: IdentityLease): Promise<QueueProjection> }
  entranceCore?: { standardSnapshotKey?: unknown; resolveStandardSnapshot?: unknown }
  now(): number
}

/** Reads through the app, one thing at a time, and delivers only to the teacher who asked. */
export interface ComputerReader {
  available(): boolean
  devices(): Promise<ApprovedComputer[]>
  /** `address` is empty, or like `http://192.168.1.50:8765`; else it fails with `TRANSFER_ENDPOINT_INVALID`. */
  read(requestId: string, address: string): Promise<SnapshotEntry>
  queueRead(requestId: string): Promise<QueueEntry>
  /** Fails the running read at once, without waiting for the app. */
  cancel(): void
}

const CANCELLED = '读取已取消'
const BAD_ADDRESS = 'TRANSFER_ENDPOINT_INVALID'
/**
 * Tests the shape alone: four groups of one to three digits and a port of four or five, with no
 * path and no slash at the end.
 */
const ADDRESS = /^http:\/\/\d{1,3}(\.\d{1,3}){3}:\d{4,5}$/

export function createComputerReader({
  bridge,
  identity,
  queue,
  entranceCore,
  now,
}: ComputerDeps): ComputerReader {
  // A bridge that lacks either method counts as no bridge, so `available` gives false.
  const usable =
    typeof bridge?.call === 'function' && typeof bridge.cancel === 'function' ? bridge : undefined
  const readsBoundRecords =
    usable?.entranceSnapshotKey === 1 &&
    entranceCore?.standardSnapshotKey &&
    entranceCore.resolveStandardSnapshot
  // Holds an object and not a flag, so that an old read which ends late is not mistaken for a
  // newer one.
  let running: { reject(error: Error): void } | undefined

  function operate<T>(
    method: Parameters<HistoryBridge['call']>[0],
    params: object,
    accept: (reply: unknown, lease: IdentityLease) => T | Promise<T>,
  ): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      // A throw inside the executor rejects the promise, so `devices` fails the same way as the
      // async methods.
      if (!usable) throw new Error('请使用支持电脑分析读取的 APP')
      if (running) throw new Error('正在读取，请稍候或取消')
      const operation = { reject }
      running = operation
      const ask = async (lease: IdentityLease) => {
        // Repeated before the call and after each wait, since a cancel can come while the bridge
        // or `accept` is still at work.
        const goOn = () => {
          lease.check()
          if (running !== operation) throw new Error(CANCELLED)
        }
        goOn()
        const reply = await usable.call(method, params)
        goOn()
        const accepted = await accept(reply, lease)
        goOn()
        return accepted
      }
      identity
        .run(ask)
        .finally(() => {
          // After a cancel a newer read may hold the slot. Clearing it without this test would let
          // a third start beside that one.
          if (running === operation) running = undefined
        })
        .then(resolve, reject)
    })
  }

  function cancel(): void {
    // This settles the caller's promise, so whatever `identity.run` yields afterwards has no
    // effect on it.
    running?.reject(new Error(CANCELLED))
    running = undefined
    usable?.cancel()
  }

  let teacher = identity.snapshot()
  identity.onChange((next) => {
    // A read that begins without an identity fetches one, and must not end by its arrival.
    if (teacher || !next) cancel()
    teacher = next
  })

  return Object.freeze({
    available: () => usable !== undefined,
    devices: () => operate('devices', {}, acceptDevices),
    async read(requestId: string, entered: string) {
      if (
        typeof requestId !== 'string' ||
        !requestId ||
        typeof entered !== 'string' ||
        entered.length > 256
      ) {
        throw new Error('请选择电脑并核对地址')
      }
      // Blanks alone become the empty address, which skips the pattern. The limit of 256 applies
      // to the text before trimming.
      const address = entered.trim()
      if (address && !ADDRESS.test(address))
        throw Object.assign(new Error(BAD_ADDRESS), { code: BAD_ADDRESS })
      const params = { requestId, address, ...(readsBoundRecords ? { entranceSnapshotKey: '1' } : {}) }
      // The clock is read once the reply is in, so expiry is judged at acceptance and not at the
      // request.
      return operate('read', params, (reply, lease) => acceptSnapshot(reply, lease, now()))
    },
    async queueRead(requestId: string) {
      if (!isHandle(requestId) || !requestId.trim()) throw new Error('请选择已批准的电脑')
      if (!queue) throw new Error('本机登记分析组件尚未就绪，请更新 APP 后重试')
      // The projection runs inside `accept`, so the slot stays taken meanwhile and a cancel during
      // it still discards the result.
      return operate('queueRead', { requestId }, async (reply, lease) =>
        acceptQueue(reply, await queue.project(reply, lease), lease),
      )
    },
    cancel,
  })
}
