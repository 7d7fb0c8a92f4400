import { openDB, unwrap } from 'idb'
import { FitCore } from '../../../src/pe/fitness/fitness-core.ts'
import { primarySchool } from '../../../stand-ins/computer/school/fitness/samples.ts'
import type { CodeMeasure } from '../../measure.ts'

/** Saving a batch over itself with lock and journal, against a bare write of its rows. */
const fitnessSave: CodeMeasure = {
  of: 'saving 2,400 students',
  // A desktop's work: phones never hold so many.
  limit: { times: 7 },
  async prepare() {
    const rows = primarySchool()
    const run = () => FitCore.STORE.saveBatch({ batch_id: 'b1' }, rows)
    await run()
    const bare = await openDB('bare', 1, {
      upgrade: (made) => void made.createObjectStore('rows', { keyPath: 'pk' }),
    })
    const reference = () => {
      const transaction = bare.transaction('rows', 'readwrite')
      const store = unwrap(transaction).objectStore('rows')
      for (const row of rows) store.put(row)
      return transaction.done
    }
    return { run, reference }
  },
}

export default fitnessSave
