import { isPhoto } from '../../../../kit/photo/photo-text.ts'
import { entryOf, fieldsOf, isMap, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { LineUpClass, Pupil } from './line-up-class.ts'
import type { ViewVersion } from './view-id.ts'

/** A labelled head. Its place is in percent of the photo's width and height; without a photo it has none. */
export interface LineUpPoint {
  key: string
  name: string
  x?: unknown
  y?: unknown
}

export interface LineUpView {
  photo: string
  points: readonly LineUpPoint[]
  /** Made from the class list, for signing without a photo. */
  direct?: true
}

/** The view that a visit begins with. */
export interface FoundView {
  view?: LineUpView
  /** The computer's version of it. */
  base?: ViewVersion
  /** Why a view that the phone holds is not used. */
  notice?: string
}

const LONGEST_PHOTO = 1_500_000

export const isViewPhoto = (photo: unknown): photo is string => isPhoto(photo, LONGEST_PHOTO)

export const hasPlace = ({ x, y }: LineUpPoint): boolean =>
  [x, y].every((percent) => typeof percent === 'number' && percent >= 0 && percent <= 100)

export function directView(pupils: readonly Pupil[]): LineUpView {
  return { direct: true, photo: '', points: pupils.map(({ key, name }) => ({ key, name })) }
}

/** The number on a label: the student's place in the roster. */
export function photoNumber(pupils: readonly Pupil[], key: string): string {
  return String(pupils.findIndex((pupil) => pupil.key === key) + 1 || '—')
}

/** Whether every student is labelled exactly once, and nobody else. */
export function coversClass(points: readonly LineUpPoint[], pupils: readonly Pupil[]): boolean {
  const keys = new Set(points.map(({ key }) => key))
  return (
    points.length === pupils.length && keys.size === points.length && pupils.every(({ key }) => keys.has(key))
  )
}

/** As `coversClass`, and each under the name that the roster has now. */
export function namesClass(points: readonly LineUpPoint[], pupils: readonly Pupil[]): boolean {
  const isNamed = (point: LineUpPoint) =>
    pupils.some(({ key, name }) => key === point.key && name === point.name)
  return coversClass(points, pupils) && points.every(isNamed)
}

export function computerView(config: HubConfig, { classId, className, uniqueName }: LineUpClass): FoundView {
  const keys = [...(classId ? [`id:${classId}`] : []), ...(uniqueName ? [`k:${className}`, className] : [])]
  const held = keys.map((key) => entryOf(fieldsOf(config['queueViews']), key)).find(isMap)
  if (!held) return {}
  const { photo, points } = held
  return { view: { photo: textOf(photo), points: pointsIn(points) }, base: { photo, points } }
}

/** The newest view that waits on the phone, if it still shows the class as it is. */
export function localView(
  hub: Pick<MHub, 'localTransferEntries'>,
  { className, pupils }: LineUpClass,
): FoundView {
  try {
    const [newest] = hub
      .localTransferEntries()
      .filter(({ type, data }) => type === 'queueview' && data['className'] === className)
      .sort((a, b) => (a.qid < b.qid ? 1 : -1))
    if (!newest) return {}
    const { photo, rosterUids } = newest.data
    const points = pointsIn(newest.data['points'])
    const sorted = (uids: readonly unknown[]) => JSON.stringify([...uids].sort())
    const sameClass = sorted(listOf(rosterUids)) === sorted(pupils.map(({ uid }) => uid))
    if (sameClass && isViewPhoto(photo) && namesClass(points, pupils) && points.every(hasPlace)) {
      return { view: { photo, points } }
    }
    return { notice: '本机旧照片与当前名单不一致，原件仍保留待电脑核对；请重新拍摄或改用列表点名' }
  } catch {
    return { notice: '本机队列照片暂时无法读取，请改用列表点名；旧资料未删除' }
  }
}

/** Members that this page does not know go back to the computer as they came. */
function pointsIn(list: unknown): LineUpPoint[] {
  return listOf(list)
    .map(fieldsOf)
    .map((point) => ({ ...point, key: textOf(point['key']), name: textOf(point['name']) }))
}
