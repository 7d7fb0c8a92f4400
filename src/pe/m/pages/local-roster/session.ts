/*
 * Builds the state behind the local roster page and hands it out as one session. The editor, the
 * file import and the sending share one store, so they work on the same saved classes. When
 * another readable scope appears, the editor is cleared, the send is forgotten and the classes are
 * counted again.
 */
import { type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { FileReaders } from '../../../standard-file/collaborators.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createEditor, type Editor } from './editor.ts'
import { createFileImport, type FileImport } from './file-import.ts'
import { createSending, type Sending } from './sending/sending.ts'
import { createRosterStore, type RosterStore } from './store.ts'

export interface LocalRosterSession {
  readonly view: Signal<'manual' | 'import'>
  readonly classes: RosterStore['classes']
  readonly ended: PageLife['ended']
  readonly editor: Editor
  readonly fileImport: FileImport
  readonly sending: Sending
  /** Shows a saved class in the editor. */
  load(className: string): Promise<void>
}

interface Deps {
  env: Env
  hub: MHub
  life: PageLife
  readersFor(fileName: string): Promise<FileReaders>
  ask(question: string): Promise<boolean>
}

export function createSession({ env, hub, life, readersFor, ask }: Deps): LocalRosterSession {
  const view = signal<'manual' | 'import'>(env.page.address().hash === '#import' ? 'import' : 'manual')
  const store = createRosterStore(env, { hub, life })
  const editor = createEditor({ store, ask })
  // Passed as a function, so that the import gets the class name as it stands when it asks, not as
  // it was at the start.
  const fallbackClass = () => editor.className.peek().trim()
  const fileImport = createFileImport({ store, life, fallbackClass, readersFor, ask })
  const sending = createSending(env, { hub, life, store, editor })

  // The recount is needed because classes holds a finished count: without it the sizes from the
  // former scope would stay on screen.
  watchScope(env, store, () => {
    editor.clear()
    sending.reset('账号或电脑已切换，请重新加载当前名单。')
    store.recount()
  })

  return {
    view,
    classes: store.classes,
    ended: life.ended,
    editor,
    fileImport,
    sending,
    async load(className) {
      if (await editor.load(className)) view.value = 'manual'
    },
  }
}

/** A scope that cannot be read is no other one: the page is covered while the teacher copies a list elsewhere. */
function watchScope({ page }: Pick<Env, 'page'>, store: RosterStore, changed: () => void): void {
  // The last scope that could be read. A, empty, A changes nothing; A, empty, B calls changed
  // once, at B. If it starts empty, the first readable scope counts as a change.
  let shown = store.scope()
  const look = () => {
    const scope = store.scope()
    if (!scope || scope === shown) return
    shown = scope
    changed()
  }
  // Several of these events may tell of one switch. The first look has already stored the new
  // scope, so later ones do nothing.
  for (const event of ['pe-account-exit', 'pe-account-state', 'pe-m-hub']) page.listen(event, look)
  page.on('visibilitychange', look)
}
