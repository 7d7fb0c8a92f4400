/*
 * Draws the roster editor around one `LocalRosterSession`. The signal `session.view` picks between
 * typing a list and importing one, while the saved classes stand above both. Both views share
 * `session.editor`, so the class name and the typed text live in the session and outlast a switch
 * of views. Sending to the computer is offered only beside the typed list.
 */
import '../../../../kit/ui/controls/field.css'
import './local-roster.css'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { readClassAddress } from '../../recording/class/roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { ClassNameField } from './class-name-field.tsx'
import type { Editor } from './editor.ts'
import { ImportPanel } from './import-panel.tsx'
import { SendingPanel } from './sending/panel.tsx'
import type { LocalRosterSession } from './session.ts'
import { Status } from './status.tsx'

interface Props {
  session: LocalRosterSession
  address: URL
  token: string
}

/**
 * `as const` keeps each `view` a literal type, so that it can be assigned to `session.view` and
 * compared with the names used below.
 */
const VIEWS = [
  { view: 'manual', label: '手工输入' },
  { view: 'import', label: '从表格导入' },
] as const

const LIST_HINT = ['每行一人：学号,姓名,性别,年级', '无学号：姓名,性别,年级', '例如：03,小明,男,五年级'].join(
  '\n',
)

export function LocalRosterPage({ session, address, token }: Props) {
  // Reading the signal while drawing subscribes the component, so a press on a switch button draws
  // the page again without any local state.
  const shown = session.view.value
  return (
    <PageFrame
      page="local-roster"
      title="编辑手机名单"
      address={address}
      token={token}
      back={wayBack(address, token)}
    >
      {session.ended.value && <Notice tone="warn">{session.ended.value}</Notice>}
      <h2 class="m-unseen">手机名单</h2>
      <p class="m-muted">先保存到这台手机，就能用于课堂点名；要送电脑，再核对已保存的班级与目标。</p>
      <fieldset class="m-switch editor-views" aria-label="名单录入方式">
        {VIEWS.map(({ view, label }) => (
          <button
            key={view}
            type="button"
            class={view === shown ? 'on' : ''}
            aria-pressed={view === shown}
            onClick={() => {
              session.view.value = view
            }}
          >
            {label}
          </button>
        ))}
      </fieldset>
      <SavedClasses session={session} />
      {shown === 'manual' && <ManualEditor editor={session.editor} />}
      {shown === 'manual' && <SendingPanel sending={session.sending} token={token} />}
      {shown === 'import' && <ImportPanel editor={session.editor} fileImport={session.fileImport} />}
      <Question />
    </PageFrame>
  )
}

/**
 * Gives a link only to someone who came from the roster page; for others `back` is undefined. The
 * class name and id are read from the address, not from the editor, so the link leads to the class
 * the teacher came from even after another one was loaded here.
 */
function wayBack(address: URL, t: string) {
  if (address.searchParams.get('from') !== 'roster') return undefined
  const { className: c, classId: cid } = readClassAddress(address)
  return { href: pageLink('roster', { c, cid, back: 'local', t }), label: '返回学生名册' }
}

function SavedClasses({ session }: Pick<Props, 'session'>) {
  const classes = session.classes.value
  // A chip is marked by comparing names, not by remembering a press: typing the name of a saved
  // class marks its chip too, though its list has not been loaded. Trimming keeps a stray blank
  // from unmarking it.
  const typed = session.editor.className.value.trim()
  return (
    <section class="m-block">
      <SectionHead title="已存本机名单">
        {classes.length === 0 && <span class="m-muted">目前没有已保存班级。</span>}
      </SectionHead>
      {classes.length > 0 && (
        <div class="editor-classes">
          {classes.map(([name, count]) => (
            <Chip key={name} chosen={name === typed} onPress={() => session.load(name)}>
              {name} · {count} 人
            </Chip>
          ))}
        </div>
      )}
    </section>
  )
}

/**
 * The textarea is controlled by `editor.text`, so whatever sets that signal replaces what is
 * shown, and `editor.save` needs no argument.
 */
const ManualEditor = ({ editor }: { editor: Editor }) => (
  <section class="m-block">
    <ClassNameField editor={editor} />
    <label class="editor-field">
      学生名单
      <textarea
        class="m-input"
        rows={6}
        placeholder={LIST_HINT}
        spellcheck={false}
        value={editor.text.value}
        onInput={({ currentTarget }) => {
          editor.text.value = currentTarget.value
        }}
      />
    </label>
    <Button onPress={editor.save}>保存到本机</Button>
    <Status message={editor.status.value} />
    <p class="m-muted">体测名单请填写性别和年级；可用逗号分隔，也支持原有的“姓名”或“学号＋制表符＋姓名”。</p>
  </section>
)
