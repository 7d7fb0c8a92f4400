/*
 * Lets a teacher load a class list from a file, look it over and store it on the phone. The chosen
 * file goes to `fileImport.read`, and `fileImport.shown` then decides what stands below the
 * button: a preview with its save button, or a plain status message. The class name field belongs
 * to the same editor as the typed list, so a name entered in either view counts in both.
 */
import { useEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { FileButton } from '../../../../kit/ui/controls/file-button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { LocalRosterEntry } from '../../hub/records.ts'
import { ClassNameField } from './class-name-field.tsx'
import type { Editor } from './editor.ts'
import type { FileImport, Preview } from './file-import.ts'
import { bringIntoView, Status } from './status.tsx'

/**
 * Issues beyond the twelfth are left off the notice, which keeps the order in which they were
 * found. With 30 faulty rows the teacher reads the first 12 and sees the others after correcting
 * those and choosing the file again.
 */
const MOST_ISSUES = 12

export function ImportPanel({ editor, fileImport }: { editor: Editor; fileImport: FileImport }) {
  const shown = fileImport.shown.value
  // `shown` is either something for `Status` or an object that carries a `preview`. This test also
  // narrows the type for the uses of `shown.preview` below.
  const previewed = shown && 'preview' in shown
  // The class may have been changed where a list is typed.
  useEffect(() => void fileImport.followClass(), [fileImport])
  return (
    <section class="m-block">
      <SectionHead title="从表格导入名单" />
      <p class="m-muted">
        支持 Excel、CSV、Word 表格。先预览班级、学号和姓名，确认后才保存到本机；不会自动上传。
      </p>
      <ClassNameField editor={editor} onNamed={fileImport.followClass} />
      <FileButton
        label="选择学生名单文件"
        accept=".xlsx,.xls,.csv,.docx"
        look={previewed && shown.preview.ok ? 'm-btn ghost' : 'm-btn'}
        onOpen={() => {
          fileImport.open()
          return true
        }}
        onFile={fileImport.read}
      >
        选择名单文件
      </FileButton>
      <p class="m-muted">{fileImport.fileName.value || '尚未选择文件'}</p>
      {previewed ? (
        <PreviewBox preview={shown.preview} onSave={fileImport.save} />
      ) : (
        <Status message={shown} />
      )}
    </section>
  )
}

/**
 * The rows stay open to inspection even when there are issues, but the list of removals and the
 * save button depend on `ok`, so a faulty file can't be saved from here.
 */
function PreviewBox({ preview, onSave }: { preview: Preview; onSave: () => void }) {
  const { ok, rows, issues, notes, removed } = preview
  // Sorted as plain text, by code unit, so 10班 stands before 2班.
  const classes = Object.keys(preview.classes)
    .sort()
    .map((name) => `${name} ${preview.classes[name]} 人`)
  return (
    <div class="m-block" ref={bringIntoView}>
      <p role="status">
        <b>
          识别 {rows.length} 人，{classes.length} 个班级：{classes.join('、')}
        </b>
      </p>
      {notes.length > 0 && <Notice tone="warn">班名核对：{notes.join('；')}</Notice>}
      {issues.length > 0 && <Notice tone="bad">请先修正：{issues.slice(0, MOST_ISSUES).join('；')}</Notice>}
      <Fold
        title={`逐人核对全部 ${rows.length} 名学生`}
        lines={rows.map((row) => (row.gender ? `${lineOf(row)} / ${row.gender}` : lineOf(row)))}
      />
      {ok && (
        <Fold title={`将从当前名单移除 ${removed.length} 人（原成绩保留）`} lines={removed.map(lineOf)} />
      )}
      {ok && <Button onPress={onSave}>核对无误，保存到本机</Button>}
    </div>
  )
}

/**
 * Asks for no `uid`, so that rows fresh from a file and entries already stored are written alike.
 */
const lineOf = ({ className, number, name }: Omit<LocalRosterEntry, 'uid'>) =>
  `${className} / ${number || '无学号'} / ${name}`

/**
 * The lines are one text joined by line breaks, which HTML would run together; the `editor-lines`
 * style has to keep them apart.
 */
const Fold = ({ title, lines }: { title: string; lines: readonly string[] }) => (
  <details class="m-fold">
    <summary>
      {title}
      <Icon name="expand_more" />
    </summary>
    <p class="editor-lines">{lines.join('\n')}</p>
  </details>
)
