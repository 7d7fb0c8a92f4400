/*
 * Times the analysis code of the phone pages on an otherwise empty page. `prepare` loads the
 * rendering code, generates one school feed and returns two functions that share its records. The
 * run filters, renders with Preact and lays out twice, into the same element; the reference scores
 * the girls and then all the records, without drawing anything.
 */
import { generate } from '../../../src/pe/analysis/demo/generate.ts'
import { candidateOf } from '../../../src/pe/analysis/rules/fitness/candidate.ts'
import { autoScoreBatch } from '../../../src/pe/fitness/batch/auto-score.ts'
import type { CodeMeasure } from '../../measure.ts'

/** From a change of filter to the laid-out figures of a school's batch, against scoring that batch alone. */
const analysisFilter: CodeMeasure = {
  of: 'a change of filter over 550 records',
  limit: { times: 3 },
  async prepare() {
    const { h, render } = await import('preact')
    const { show } = await import('../../../src/pe/m/pages/analysis/shown.ts')
    const { AuditCard } = await import('../../../src/pe/m/pages/analysis/views/audit-card.tsx')
    const { KeyNumbers, Sections } = await import('../../../src/pe/m/pages/analysis/views/story.tsx')
    const feed = generate('fitness-school-1000')
    const records = feed?.fitness.batches[1]?.records
    if (!feed || !records) throw new Error('The school demo has no autumn batch')
    const place = document.body.appendChild(document.createElement('main'))
    const draw = (sex: string) => {
      const { findings } = show({ feed, remarks: [] }, 'fitness', { sex })
      if (!findings) throw new Error('The school demo shows nothing')
      const audit = h(AuditCard, { business: 'fitness', findings, onOpen() {} })
      render([h(KeyNumbers, { numbers: findings.keyNumbers }), h(Sections, findings), audit], place)
      // Reading the height makes the browser lay out the new content at once, so that the layout
      // falls within the measured time.
      return place.offsetHeight
    }
    const score = (some: typeof records) => autoScoreBatch(some.map((record) => candidateOf(record)))
    // There and back, so that every run has everything to redraw.
    const girls = records.filter(({ gender }) => gender === 2)
    return { run: () => [draw('女生'), draw('')], reference: () => [score(girls), score(records)] }
  },
}

export default analysisFilter
