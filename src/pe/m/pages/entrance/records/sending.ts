import type { Unsent } from '../../../score-page/sending.ts'
import type { Numbered } from '../work/state.ts'

/** What a draft has to hand over. `forget` takes out of it what the outbox has, or throws why it could not. */
export function unsentOf(unsent: readonly Numbered[], forget: (qid: string) => void): Unsent[] {
  return unsent.map((record) => {
    const { className, student_uid, name, project_id, project_name } = record.payload
    const label = 'deleted' in record.payload ? `删除 ${project_name}` : `体育中考 · ${project_name}`
    return {
      type: 'entrance',
      record,
      meta: { cls: className, n: 1, label },
      chain: `${student_uid || name}:${project_id}`,
      given: () => forget(record.qid),
    }
  })
}
