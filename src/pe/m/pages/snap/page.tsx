/*
 * Draws the snapshot page from one SnapSession and keeps no form state of its own. Picking a
 * photo, typing and pressing chips go to the session or its form, whose signals are read while
 * rendering, so each change redraws the parts that read it. The same lock closes the photo button
 * and the detail fields, while the foot shows messages and starts the submission.
 */
import './snap.css'
import { useEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { FileButton } from '../../../../kit/ui/controls/file-button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { ChoiceField, TextField } from '../../recording/forms/fields.tsx'
import { ClasslessDraft, Said } from '../../recording/forms/foot.tsx'
import type { PageLife } from '../../recording/page-life.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { PEPageFeedback } from '../../shell/feedback/page-feedback.ts'
import type { SnapSession } from './session.ts'
import { CATEGORIES } from './snap.ts'

interface Props {
  session: SnapSession
}

interface PageProps extends Props {
  life: PageLife
  address: URL
  token: string
}

/**
 * session.place is plain data, not a signal, so the warning stays as it was when the session was
 * made. The token goes to the frame and into the link for a classless draft.
 */
export const SnapPage = ({ session, life, address, token }: PageProps) => (
  <PageFrame
    page="snap"
    title="随手拍"
    address={address}
    token={token}
    foot={<Foot session={session} life={life} />}
  >
    {session.place.warning && <Notice tone="warn">{session.place.warning}</Notice>}
    <ClasslessDraft form={session.form} href={pageLink('snap', { t: token })} />
    <Photo session={session} />
    <Details session={session} />
    <p class="m-muted">先存本机，提交后交给配对电脑；配对前留下的草稿，连接后可以继续。</p>
  </PageFrame>
)

/**
 * One button serves the first shot and a replacement; whether a photo is present decides its look
 * and caption. It is closed while the form is locked, and choosePhoto checks the lock again for a
 * file that arrives later.
 */
function Photo({ session }: Props) {
  const { photo } = session.form.fields.value
  const restored = session.restored.value
  const preview = useRef<HTMLImageElement>(null)
  // The shutter effect is for a picture chosen now, so a photo restored from the draft does not
  // set it off. Effects run after rendering, when the ref already points to the preview image.
  useEffect(() => {
    if (photo && !restored) PEPageFeedback.shutter(preview.current)
  }, [photo, restored])

  const help = photo ? '已选照片，核对记录类型和备注后再提交。' : '先选照片，再核对记录类型和备注。'
  return (
    <section class="m-block">
      {photo && <img ref={preview} class="snap-preview" src={photo} alt="待提交照片预览" />}
      <FileButton
        label="拍照或选择照片"
        accept="image/*"
        camera
        look={photo ? 'm-btn small ghost' : 'snap-shoot'}
        disabled={session.form.locked.value}
        onFile={session.choosePhoto}
      >
        <Icon name="photo_camera" />
        {photo ? '重拍 / 更换照片' : '拍照 / 选照片'}
      </FileButton>
      <p class="m-muted">{restored ? '已恢复本机照片草稿，核对后可继续提交。' : help}</p>
    </section>
  )
}

/**
 * Students are linked by the chips, not by the text field: pressing a chip toggles the link. With
 * an empty search the only chip is the linked student, if there is one, so the link can still be
 * undone.
 */
function Details({ session }: Props) {
  const { form, search } = session
  const { category, student, note } = form.fields.value
  const disabled = form.locked.value
  return (
    <section class="m-block">
      <div class="form-pair snap-pair">
        <ChoiceField
          label="记录类型"
          value={category}
          options={CATEGORIES.map((name) => [name, name])}
          disabled={disabled}
          onChange={(chosen) => form.keep({ category: chosen })}
        />
        <TextField
          label="关联学生"
          spoken="搜索要关联的学生"
          placeholder="可选 · 搜索学生"
          value={search.value}
          disabled={disabled}
          onChange={(typed) => {
            // The search text lives only in the session; typing here changes the chips but leaves
            // the form's fields alone.
            search.value = typed
          }}
        />
      </div>
      <div class="form-chips">
        {session.chips.value.map((each) => (
          <Chip
            key={each.uid}
            chosen={session.isLinked(each)}
            disabled={disabled}
            onPress={() => session.toggle(each)}
          >
            {each.label}
          </Chip>
        ))}
      </div>
      {student && <p class="m-muted">{`已关联：${student.name}（再点一次可取消）`}</p>}
      <TextField
        label="照片备注"
        placeholder="记录这一刻（可选）"
        rows={2}
        limit={200}
        counted
        value={note}
        disabled={disabled}
        onChange={(typed) => form.type({ note: typed })}
      />
    </section>
  )
}

/**
 * The button is busy while the form is busy or at least one photo is still being shrunk, so the
 * earlier picture is not sent in place of the one just chosen. Without a photo it is disabled.
 */
function Foot({ session, life }: Props & { life: PageLife }) {
  const { form } = session
  return (
    <>
      <Said
        life={life}
        message={session.message.value}
        trouble={form.trouble.value}
        unsaved="随手拍草稿保存失败，照片未标记为已保存"
      />
      <Button
        id="sub"
        busy={form.busy.value || session.shrinking.value > 0}
        disabled={!form.fields.value.photo}
        onPress={session.send}
      >
        保存并提交
      </Button>
    </>
  )
}
