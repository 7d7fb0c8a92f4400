import { browserEnv } from '../../../src/kit/env/browser-env.ts'
import { createServices } from '../../../src/pe/m/hub/create-services.ts'
import type { CodeMeasure, Work } from '../../measure.ts'

/** From handing over a score until it is stored and read back, against writing and reading the same text. */
const submit: CodeMeasure = {
  of: 'submit',
  prepare: () => ({ run: submitOnce(), reference: writeAndRead }),
}

export default submit

const score = {
  className: '五年级1班',
  classId: 'c1',
  peClassId: '',
  date: '2026-09-07',
  projectName: '50米跑',
  unit: '秒',
  scores: [{ student_uid: 'u1', name: '李明', score: 8.3 }],
}

/** Work that leaves the outbox as it was, so that the last run has no more to carry than the first. */
export function submitOnce(): Work['run'] {
  const hub = createServices(browserEnv(), () => ({ show() {} }))
  return async () => {
    const { queued, qid } = await hub.submission.submit('classscore', score, null, undefined, true)
    if (!queued) throw new Error('The record was not stored')
    localStorage.removeItem(`pe-m-queue-item:${qid}`)
  }
}

function writeAndRead(): void {
  const key = 'pe-m-queue-item:q-bench'
  const text = JSON.stringify({ qid: 'q-bench', type: 'classscore', data: score, ownerScope: 'web-local' })
  localStorage.setItem(key, text)
  if (localStorage.getItem(key) !== text) throw new Error('The text was not stored')
  localStorage.removeItem(key)
}
