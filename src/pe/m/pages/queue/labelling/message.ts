import type { LocalRosterEntry } from '../../../hub/records.ts'
import type { LineUpClass } from '../line-up-class.ts'
import { hasPlace, isViewPhoto, type LineUpView, namesClass } from '../view.ts'
import { type ViewVersion, viewId } from '../view-id.ts'

/** Why the view cannot be saved as it is; `roster` is the phone's own, as it stands now. */
export function objectionTo(
  { photo, points }: LineUpView,
  { local, className, pupils }: LineUpClass,
  roster: readonly LocalRosterEntry[],
): string | undefined {
  if (points.length === 0) return '还没有标注任何学生'
  if (!isViewPhoto(photo)) return '照片格式无效或过大，请重新拍摄后保存'
  if (!points.every(hasPlace)) return '照片标注位置无效，请删除异常标注后重试'
  if (!local) return undefined
  const rows = roster.filter((row) => (row.className || '未分班') === className)
  if (JSON.stringify(byUid(rows)) !== JSON.stringify(byUid(pupils))) return '本机名单已变化，请刷新后重新核对'
  return namesClass(points, pupils) ? undefined : '请先把当前班级每位学生都标注到照片上，再保存队列视图'
}

/** The `queueview` message; `base` is the version that the edit began with. */
export function viewPayload(
  { photo, points }: LineUpView,
  group: LineUpClass,
  base: ViewVersion | undefined,
) {
  const { className, classId, peClassId, local, pupils } = group
  const payload = { className, classId, peClassId, photo, points }
  if (local) return { ...payload, rosterUids: byUid(pupils).map(({ uid }) => uid) }
  return base ? { ...payload, baseViewId: viewId(base) } : payload
}

const byUid = (students: readonly { uid: string; name: string }[]) =>
  students.map(({ uid, name }) => ({ uid, name })).sort((a, b) => a.uid.localeCompare(b.uid))
