/*
 * Draws the part of the page for exams kept on the phone: folds for importing a file, building
 * from the class roster and working on the shown batch. It loads the store once it is drawn, and
 * redraws as the workspace's signals change. A failure takes the place of the whole content, so no
 * action is offered on data that could not be read or checked. When `folds` names an element to
 * lead to, the page scrolls there after drawing.
 */
import type { ComponentChildren } from 'preact'
import { useEffect } from 'preact/hooks'
import { mayMove } from '../../../../../../kit/env/reduced-motion.ts'
import { Notice } from '../../../../../../kit/ui/status/notice.tsx'
import type { FileCheck } from '../file-check.ts'
import type { Folds } from '../folds.ts'
import type { Workspace } from '../workspace.ts'
import { BatchCard } from './batch-card.tsx'
import { FileReview } from './file-review.tsx'
import { FileBuild, RosterBuild } from './new-batch.tsx'
import { FilePicker, Fold, NamedFold } from './pieces.tsx'

interface Props {
  workspace: Workspace
  /** Where an exam of the computer is open. */
  fileCheck?: FileCheck | undefined
  /** Stands at its top. */
  children?: ComponentChildren
}

/** Under the entry screen: whatever is needed seldom, or without a computer. */
export function WorkspaceSection({ workspace, fileCheck, children }: Props) {
  const { folds, store } = workspace
  useEffect(store.load, [store])
  const stored = store.shown.value
  // A string in `shown` is the reason why the store cannot be read. Before loading it is
  // undefined, and the folds are drawn without a batch.
  const failure = workspace.failure.value || (typeof stored === 'string' && stored)
  return (
    <section id="local-final-workspace" class="m-block">
      {failure ? (
        <Notice tone="bad">{failure}</Notice>
      ) : (
        <>
          {children}
          <NamedFold folds={folds} name="tools" title="更多（导入表格、没连电脑时登记）">
            {fileCheck && (
              <Fold id="final-current-file" title="导入当前考试的成绩">
                <FileReview check={fileCheck} />
              </Fold>
            )}
            <NamedFold folds={folds} name="batches" title="导入表格或在手机登记">
              <Batches workspace={workspace} />
            </NamedFold>
          </NamedFold>
          <Leading folds={folds} />
        </>
      )}
    </section>
  )
}

/**
 * Each file that is read is a new object and so a new key: `FileBuild` starts afresh instead of
 * keeping texts typed for the file before.
 */
function Batches({ workspace }: Pick<Props, 'workspace'>) {
  const { folds, roster } = workspace
  const [file, batch, notice] = [workspace.file.value, workspace.batch.value, workspace.notice.value]
  return (
    <>
      <p class="m-muted">这里可新建一次考试；送到电脑后仍需确认保存。上方“导入当前考试”可补录成绩。</p>
      <FilePicker id="local-final-file" label="选择成绩文件" onFile={workspace.readFile} />
      <div id="local-final-status" class={notice && 'final-status'}>
        <Notice tone={notice?.tone}>{notice?.text ?? '文件只在手机读取。'}</Notice>
      </div>
      {roster && roster.students.length > 0 && (
        <NamedFold folds={folds} name="manual" title="用手机名单建考试">
          <RosterBuild workspace={workspace} roster={roster} />
        </NamedFold>
      )}
      {file && <FileBuild key={file} workspace={workspace} file={file} />}
      {batch && <BatchCard workspace={workspace} batch={batch} />}
    </>
  )
}

/** Brings into view what the teacher is led to, once it is drawn. */
function Leading({ folds }: { folds: Folds }) {
  const wanted = folds.wanted.value
  useEffect(() => {
    // Looked up in an effect because a fold that was just opened has its content in the document
    // only after the drawing. Without a matching element nothing happens.
    const target = wanted && document.getElementById(wanted.id)
    target?.scrollIntoView({ block: 'start', behavior: mayMove() ? 'smooth' : 'auto' })
    // `preventScroll` keeps the focus from jumping there and cutting the smooth scroll short.
    target?.querySelector<HTMLElement>('[tabindex], summary')?.focus({ preventScroll: true })
  }, [wanted])
  return null
}
