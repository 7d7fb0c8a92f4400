/*
 * Shows why the draft is not open for entry and offers the ways onward. Without a notice it shows
 * a waiting line; with one it shows the text and a button to read again. When a draft is under
 * review, its old values stand beside the current item and unit, with a button that keeps it and
 * starts from blank. The work itself is done by `review`, whose signals redraw the screen.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice, Wait } from '../../../../../kit/ui/status/notice.tsx'
import { useTrainingStore } from '../../../../use-training.ts'
import { TrainingTeamState, useTeamBlocked } from '../../../../widgets/team/team-state.tsx'
import type { Entry } from '../session.ts'
import { OriginalDraftView, RetainedDrafts } from './original-view.tsx'

/** Stands in place of the rows for as long as the stored draft cannot be taken onto the page. */
export function DraftReviewScreen({ entry: { place, draft, review } }: { entry: Entry }) {
  const athletes = useTrainingStore().athletes.value
  const blocked = useTeamBlocked()
  const notice = draft.notice.value
  // Can be empty while a notice is shown, for example when reading failed or a save is still being
  // verified.
  const old = draft.underReview.value
  const checking = review.checking.value
  return (
    <div class="m-main" role="status">
      {blocked && <TrainingTeamState />}
      {notice ? <Notice tone="warn">{notice}</Notice> : <Wait>正在读取本队本项目草稿…</Wait>}
      {old && (
        <section class="m-block">
          <h2>{review.heading()}</h2>
          <OriginalDraftView raw={old.raw} draft={old.draft} athletes={athletes} />
          <h2>{`现在录入：${place.item.label} · 单位：${place.item.unit}`}</h2>
          <p class="m-muted">核对后可保留旧稿，再从空白重新录入。旧数值不会按新单位转换。</p>
          <Button busy={checking} disabled={blocked} onPress={review.keepAndStartOver}>
            {checking ? '正在确认保存…' : '保留旧稿，重新录入'}
          </Button>
        </section>
      )}
      <RetainedDrafts texts={draft.retained.value} />
      {notice && (
        <Button look="ghost" disabled={checking || blocked} onPress={() => review.rereadDraft()}>
          重新读取草稿
        </Button>
      )}
    </div>
  )
}
