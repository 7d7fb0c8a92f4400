/*
 * Publishes the roster rules and the panel's mount function under one name for other scripts of
 * the page.
 */
import { publish, published } from '../../../../kit/publish.ts'
import type { SheetSource } from '../action-sheet.ts'
import { volumeKeys } from '../device/page-volume-keys.ts'
import { mountRoster } from './panel.tsx'
import { indexOfKey, matchNumber, nextOpen, planTap, scoreTimingTable, sortStudents } from './rules.ts'

/**
 * A function and not a value, so the hub is looked up when a sheet is needed and may be published
 * after the panel is mounted.
 */
const hub = () => published<SheetSource>('MHUB')

/** Brings the times of a heat and its runners together. */
export const PE_RUN_ROSTER = publish('PE_RUN_ROSTER', {
  nextOpen,
  indexOfKey,
  planTap,
  matchNumber,
  sortStudents,
  scoreTimingTable,
  mount: mountRoster(hub),
  volumeKeys: (isActive: () => boolean, onHint?: (text: string) => void) => volumeKeys(isActive, { onHint }),
})
