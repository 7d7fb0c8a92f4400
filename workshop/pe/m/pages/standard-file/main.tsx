/*
 * Tries out a scoring standard file: the chosen file is read, parsed into projects, and each
 * project scores the same fixed result. Score lines, parse errors and thrown messages all end up
 * in one signal, which the page shows as a list.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import { parseCustomStandard } from '../../../../../src/pe/entrance/import/custom/custom-standard.ts'
import { parseStandardSource } from '../../../../../src/pe/entrance/import/source-file.ts'
import { scoreProject } from '../../../../../src/pe/entrance/scoring/project-score.ts'
import { readFile } from '../../../../../src/pe/standard-file/read-file.ts'
import { readersFor } from '../../../../../src/pe/standard-file/readers.ts'

const TRIAL = '3:40'
const lines = signal<string[]>([])

/** The file's way through the real readers: what blocks it, or what its projects make of one result. */
async function outcomeOf(file: File): Promise<string[]> {
  const draft = parseStandardSource(await readFile(file, await readersFor(file.name)))
  if (!draft.ok) return draft.errors
  // Only a null or undefined score turns into a dash; a score of 0 is printed as 0.
  return parseCustomStandard(draft.rows, draft.structure).projects.map(
    (project) => `${project.name}（${project.gender}）${TRIAL} 得 ${scoreProject(project, TRIAL) ?? '—'} 分`,
  )
}

async function show(file: File | undefined): Promise<void> {
  // Clears the old lines first, so they do not stand beside a file still being read. Without a
  // file the list stays empty.
  lines.value = []
  if (file) lines.value = await outcomeOf(file).catch((error: Error) => [error.message])
}

function Page() {
  return (
    <main>
      <label>
        评分标准文件 <input type="file" onChange={(event) => show(event.currentTarget.files?.[0])} />
      </label>
      <ul>
        {lines.value.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </main>
  )
}

render(<Page />, document.getElementById('page') ?? document.body)
