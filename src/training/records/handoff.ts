/** For whom and what a field tool is opened. */
export interface RecordContext {
  schoolId: string
  teamId: string | null
  sessionId: string
  sport: string
  /** The sub-event's key. */
  event: string
  rosterIds: readonly string[]
}

export interface RecordHandoff extends RecordContext {
  version: 1
  returnPath: '/pages/scores/index'
}

/** In app storage; each hand-off replaces the one before. */
export const RECORD_HANDOFF_KEY = 'pe-training-record-handoff'

/** Fails in words for the teacher when the context is incomplete. */
export function makeRecordHandoff(context: RecordContext): RecordHandoff {
  if (!context.schoolId || !context.sessionId || !context.event) throw new Error('训练记录上下文不完整')
  if (context.rosterIds.length === 0) throw new Error('请先选择队员')
  return { ...context, version: 1, returnPath: '/pages/scores/index' }
}
