/*
 * Offers the ways into a sign-in for a class that has no line-up photo yet. The two rows go
 * straight to `signing.withoutPhoto`, each with its own way of working, while the folded part
 * gives the chosen file to `labelling.take`. When that succeeds it sets `work.screen` to mark
 * mode, and the page then shows the marking screen instead of this one. The component keeps no
 * state of its own and follows the session's signals.
 */
import { FileButton } from '../../../../../kit/ui/controls/file-button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { LineUpSession } from '../session.ts'
import { SignDate } from '../signing/sign-date.tsx'

/** A class without a view: sign it in from its list, or take the photo. */
export function CaptureScreen({ session }: { session: LineUpSession }) {
  const { group, work, labelling, signing } = session
  // `take` clears this only once a photo is made, so an unreadable file leaves the old notice
  // standing.
  const notice = work.notice.value
  // While one photo is being made small the button is disabled, so that a second file cannot
  // overtake the first.
  const processing = labelling.processing.value
  return (
    <>
      <SectionHead title={group.value.className || '未选择班级'}>
        <SignDate signing={signing} />
      </SectionHead>
      {notice && <Notice tone={notice.tone}>{notice.text}</Notice>}
      <section class="m-block">
        <SectionHead title="怎么签到？" />
        <div class="m-lanes">
          <ListRow
            icon="how_to_reg"
            title={<b>先核对缺席</b>}
            note="默认到齐，点出没到的人再提交"
            onPress={() => signing.withoutPhoto('all-present')}
          />
          <ListRow
            icon="face"
            title={<b>逐人认人</b>}
            note="按名单或头像逐个确认"
            onPress={() => signing.withoutPhoto('one-by-one')}
          />
        </div>
      </section>
      <details class="m-fold">
        <summary>
          拍横队照片认人
          <Icon name="expand_more" />
        </summary>
        <div class="m-card">
          <h2>拍摄横队照片</h2>
          <p>让学生按平时队形站好（四列），拍一张能看清每个人的照片。</p>
          <FileButton camera label="横队照片" accept="image/*" disabled={processing} onFile={labelling.take}>
            {processing ? '正在处理照片…' : '拍摄 / 选择照片'}
          </FileButton>
        </div>
      </details>
      <p class="m-muted">
        {session.viewUnknown.value
          ? '队列照片要连上电脑才能显示'
          : '新班级第一次使用：拍一张四列横队，逐个点人头标注姓名（约 3 分钟，一次搞定）'}
      </p>
    </>
  )
}
