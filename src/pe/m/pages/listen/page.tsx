/*
 * Draws the form for notes on a colleague's lesson, while the session owns the fields, the photos
 * and the sending. Input goes to the session or its form, and the changed signals redraw the parts
 * that read them. A locked form disables the text fields and the photo button and takes away
 * dictation and photo removal. The foot shows messages and holds back sending until there is
 * content and no photo is being compressed.
 */
import './listen.css'
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { FileButton } from '../../../../kit/ui/controls/file-button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import { TextField } from '../../recording/forms/fields.tsx'
import { ClasslessDraft, NextStep, Said } from '../../recording/forms/foot.tsx'
import type { PageLife } from '../../recording/page-life.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import type { ListenSession } from './session.ts'

interface Props {
  session: ListenSession
}

interface PageProps extends Props {
  life: PageLife
  address: URL
  token: string
}

export const ListenPage = ({ session, life, address, token }: PageProps) => (
  <PageFrame
    page="listen"
    title="听课速记"
    address={address}
    token={token}
    foot={<Foot session={session} life={life} />}
  >
    <ClasslessDraft form={session.form} href={pageLink('listen', { t: token })} />
    <Texts session={session} />
    <Photos session={session} />
    <p class="m-muted">仅同步到原配对电脑；提交后仍需在电脑听课记录页逐张核对照片</p>
    <Question />
  </PageFrame>
)

function Texts({ session: { form } }: Props) {
  // Binds one text field to the form. The name serves as element id as well as field key, so
  // `field('note')` yields the id that `dictate` looks for.
  const field = (name: 'school' | 'teacher' | 'date' | 'note') => ({
    id: name,
    value: form.fields.value[name],
    disabled: form.locked.value,
    // Only the named field is passed on; the others are not repeated, so a stale render cannot
    // bring back their old values.
    onChange: (value: string) => form.type({ [name]: value }),
  })
  const dictate = () => {
    // Focus brings the cursor to the notes, where the keyboard's own microphone can then type; no
    // recording is started here.
    document.getElementById('note')?.focus()
    form.say(undefined, '请使用手机键盘上的麦克风输入，应用不录音')
  }
  return (
    <section class="m-block">
      <TextField {...field('school')} label="学校" placeholder="学校" />
      <div class="form-pair">
        <TextField {...field('teacher')} label="授课教师" spoken="授课教师姓名" placeholder="姓名" />
        <TextField {...field('date')} label="听课日期" type="date" />
      </div>
      <TextField
        {...field('note')}
        label="课堂观察"
        spoken="听课点评或备注"
        placeholder="写几句听课点评…"
        rows={6}
        limit={1000}
        counted
      />
      {!form.locked.value && (
        <TextButton onPress={dictate}>
          <Icon name="mic" />
          用键盘语音输入
        </TextButton>
      )}
    </section>
  )
}

/**
 * Places in the list serve as keys and as the argument of `removePhoto`, so both refer to the
 * order in `session.photos`. `addPhoto` is handed over without its object, which works because it
 * never uses `this`; the same holds for `send` in the foot.
 */
function Photos({ session }: Props) {
  const locked = session.form.locked.value
  return (
    <section class="m-block">
      <SectionHead title="课堂照片（可选）" />
      <div class="listen-photos">
        {session.photos.value.map((photo, at) => (
          <div key={at}>
            <img src={photo} alt="待提交听课照片" decoding="async" />
            {!locked && (
              <button type="button" aria-label="删除附件" onClick={() => session.removePhoto(at)}>
                <Icon name="close" />
              </button>
            )}
          </div>
        ))}
        <FileButton
          label="添加听课照片"
          accept="image/*"
          camera
          look="listen-add"
          disabled={locked}
          onFile={session.addPhoto}
        >
          <Icon name="photo_camera" />
          添加照片
        </FileButton>
      </div>
      {session.shrinking.value > 0 && <Wait>照片正在压缩…</Wait>}
    </section>
  )
}

function Foot({ session, life }: Props & { life: PageLife }) {
  const { form } = session
  // While sending, this label gives way to the progress text, also on a second attempt.
  const label = form.retry.value ? '重新提交' : '提交听课记录'
  return (
    <>
      <Said
        life={life}
        message={form.message.value}
        trouble={form.trouble.value}
        unsaved="草稿未保存，请重试；当前内容仍保留在此页。"
      />
      <NextStep
        form={form}
        label={form.phase.value === 'sending' ? '提交中…' : label}
        disabled={!session.hasContent.value || session.shrinking.value > 0}
        onSend={session.send}
      />
    </>
  )
}
