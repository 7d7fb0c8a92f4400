/*
 * Defines the status words and the allowed changes between them, and sorts statuses into active,
 * injured, left and cancelled by exact comparison.
 */
import { entryOf, textOf } from '../../kit/plain-data.ts'

export const STATUS: readonly string[] = ['试训', '正式', '伤病', '退出', '毕业']

/**
 * 退出 and 毕业 are final, and 伤病 reaches 毕业 only by way of 正式.
 */
export const TRANSITIONS: Readonly<Record<string, readonly string[]>> = {
  试训: ['正式', '退出'],
  正式: ['伤病', '退出', '毕业'],
  伤病: ['正式', '退出'],
  退出: [],
  毕业: [],
}

/**
 * Staying put is no transition: 正式 to 正式 gives false, as does an unlisted starting status.
 */
export const canTransition = (from: unknown, to: unknown): boolean =>
  entryOf(TRANSITIONS, textOf(from))?.includes(textOf(to)) ?? false

interface WithStatus {
  status?: unknown
}

/**
 * 伤病 counts as neither active nor left.
 */
export const isActive = ({ status }: WithStatus): boolean => status === '正式' || status === '试训'

export const isInjured = ({ status }: WithStatus): boolean => status === '伤病'

export const hasLeft = ({ status }: WithStatus): boolean => status === '退出' || status === '毕业'

/** Of a training session; computers write it in two ways. */
export const isCancelled = ({ status }: WithStatus): boolean => status === '取消' || status === 'cancelled'
