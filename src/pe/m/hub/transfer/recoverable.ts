/** Has the teacher confirm by hand that the computer is the one that the records were first meant for. */
export const MANUAL_RECOVERY = 'manual-original-computer'

/** The records that may go back to their first computer, and what it must say that it can do. */
export const RECOVERABLE: ReadonlyMap<string, { label: string; capability: string }> = new Map([
  ['points', { label: '积分', capability: 'pointsRecovery' }],
  ['rollcall', { label: '点名', capability: 'rollcallRecovery' }],
  ['fitness', { label: '体测', capability: 'fitnessRecovery' }],
  ['entrance', { label: '中考', capability: 'entranceRecovery' }],
  ['final', { label: '期末成绩', capability: 'finalRecovery' }],
])
