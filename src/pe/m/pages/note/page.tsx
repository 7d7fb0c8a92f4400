import '../../../../kit/ui/controls/chip.css'
import './note.css'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { ChoiceField, type Option, TextField } from '../../recording/forms/fields.tsx'
import { ClasslessDraft, NextStep, Said } from '../../recording/forms/foot.tsx'
import type { PageLife } from '../../recording/page-life.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { KINDS, METHODS, type NoteField } from './kinds.ts'
import type { NoteSession } from './session.ts'

interface PageProps {
  session: NoteSession
  life: PageLife
  address: URL
  token: string
}

export function NotePage({ session, life, address, token }: PageProps) {
  const { kind, form } = session.tab.value
  const back = { href: pageLink('index', { tab: 'records', t: token }), label: '返回记录' }
  return (
    <PageFrame
      page="note"
      title="班级记录"
      address={address}
      token={token}
      back={back}
      foot={<Foot session={session} life={life} />}
    >
      <div class="m-switch note-tabs" role="tablist">
        {KINDS.map((each) => (
          <button
            key={each.key}
            type="button"
            role="tab"
            class={each === kind ? 'on' : ''}
            aria-selected={each === kind}
            onClick={() => session.choose(each)}
          >
            {each.tab}
          </button>
        ))}
      </div>
      <ClasslessDraft form={form} href={pageLink('note', { kind: kind.key, t: token })} />
      <section key={kind.key} class="m-block" role="tabpanel">
        {session.place.className && <SectionHead title={session.place.className} />}
        {kind.fields.map((field) => (
          <Field key={field.id} session={session} field={field} />
        ))}
        {kind.tip && <p class="m-muted">{kind.tip}</p>}
      </section>
      <p class="m-muted">输入先存本机草稿；提交后须核对电脑原账。通知只作为电脑草稿，不会自动发给家长。</p>
      <Question />
    </PageFrame>
  )
}

function Field({ session, field }: { session: NoteSession; field: NoteField }) {
  const { form } = session.tab.value
  const { id, label, control, limit, placeholder } = field
  const shared = {
    id,
    label,
    value: form.fields.value.values[id] ?? '',
    disabled: form.locked.value,
    onChange: (value: string) => session.type(id, value),
  }
  switch (control) {
    case 'student': {
      const students = session.place.students.map((student): Option => [student.uid, student.label])
      return <ChoiceField {...shared} options={[['', '请选择学生'], ...students]} />
    }
    case 'method':
      return <ChoiceField {...shared} options={METHODS.map((method) => [method, method])} />
    case 'date':
      return <TextField {...shared} type="date" />
    default:
      return (
        <TextField
          {...shared}
          rows={control === 'box' ? 5 : undefined}
          limit={limit}
          placeholder={placeholder}
        />
      )
  }
}

function Foot({ session, life }: Pick<PageProps, 'session' | 'life'>) {
  const { form } = session.tab.value
  const trouble = form.trouble.value
  return (
    <>
      <Said
        life={life}
        message={form.message.value}
        trouble={trouble}
        unsaved={`本机草稿未保存，请留在本页重试：${trouble}`}
      />
      <NextStep form={form} label="提交班级记录" onSend={session.send} />
    </>
  )
}
