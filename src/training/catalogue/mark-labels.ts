/** A mark in one word, where marks are counted or listed. In the order in which they are shown. */
export const MARK_LABELS = { on_time: '准时', late: '迟到', absent: '缺勤', leave: '请假' } as const
