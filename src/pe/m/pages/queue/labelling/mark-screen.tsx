/*
 * Lets the teacher put names to the heads on a new or reopened line-up photo. A tap goes to
 * `labelling.pointAt`, which sets `asking`; that opens the student sheet, and the choice goes back
 * through `labelling.name`, which adds the point and clears `asking`. Each point shows twice, as a
 * marker on the photo and as a button in the list below, and either removes it. Nothing is sent
 * before `MarkActions` calls `labelling.save`.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { namesLike, usePinyin } from '../../../score-entry/pinyin/search.ts'
import type { Pupil } from '../line-up-class.ts'
import { LineUpPhoto, NameLabel, NameList, placeOf } from '../photo.tsx'
import type { LineUpSession } from '../session.ts'
import { type LineUpView, photoNumber } from '../view.ts'

interface Props {
  session: LineUpSession
  view: LineUpView
}

export function MarkScreen({ session: { group, labelling }, view: { photo, points } }: Props) {
  // The place is in percent, but the photo wants a part of its height: a y of 45 is handed on as
  // 0.45.
  const asking = labelling.asking.value
  usePinyin(asking !== undefined)
  // Keeps the point object itself, not a copy: `labelling.remove` finds it by identity. So one of
  // two labels for the same student can go without the other.
  const labels = points.map((point) => ({ point, number: photoNumber(group.value.pupils, point.key) }))
  return (
    <section class="m-block">
      <h2 class="queue-step">② 标注：点照片上的每个人头，弹出名单选人</h2>
      <LineUpPhoto photo={photo} onPoint={labelling.pointAt} askedDown={asking && asking.y / 100}>
        {labels.map(({ point, number }, at) => (
          <button
            key={at}
            type="button"
            class="queue-marker"
            style={placeOf(point)}
            aria-label={`${point.name || '未命名学生'}，删除标注`}
            onClick={() => labelling.remove(point)}
          >
            <span>{number}</span>
          </button>
        ))}
        {asking && <i class="queue-marker asked" style={placeOf({ key: '', name: '', ...asking })} />}
      </LineUpPhoto>
      <p class="m-muted" role="status">
        已标 {points.length} 人 · 照片编号对应下方全名，点编号或姓名可删除标注
      </p>
      <NameList>
        {labels.map(({ point, number }, at) => (
          <button key={at} type="button" onClick={() => labelling.remove(point)}>
            <NameLabel number={number} name={point.name} word="删除标注" />
          </button>
        ))}
      </NameList>
      {asking && (
        <StudentSheet
          pupils={group.value.pupils}
          labelled={new Set(points.map(({ key }) => key))}
          onPick={labelling.name}
        />
      )}
    </section>
  )
}

/**
 * With no points there is nothing to save, and `objectionTo` would refuse it anyway. The methods
 * of `labelling` use no `this`, so they can be passed on as they are.
 */
export const MarkActions = ({ session: { work, labelling }, view }: Props) => (
  <>
    <Button look="small ghost" onPress={labelling.retake}>
      重拍
    </Button>
    <Button disabled={view.points.length === 0} busy={work.submitting.value} onPress={labelling.save}>
      保存队列视图
    </Button>
  </>
)

interface SheetProps {
  pupils: readonly Pupil[]
  /** Keys of those who have a head already; they can be chosen again. */
  labelled: ReadonlySet<string>
  /**
   * Called without a student when the sheet is closed; `labelling.name` then forgets the place and
   * adds no point.
   */
  onPick(pupil?: Pupil): void
}

/** The list keeps the roster's order, and opens at the first student who has no head yet. */
function showFirstOpen(list: HTMLElement | null): void {
  // As a ref this must stay a function outside the component. One made anew at each render would
  // run again at every letter typed and move the list. When all offered students have a head,
  // nothing is found and the list is left as it is.
  const first = list?.querySelector<HTMLElement>('button:not(.labelled)')
  if (list && first) list.scrollTop = first.offsetTop
}

function StudentSheet({ pupils, labelled, onPick }: SheetProps) {
  const [typed, setTyped] = useState('')
  const text = typed.trim().toLowerCase()
  const alike = namesLike(
    text,
    pupils.map(({ name }) => name),
  )
  // Empty text is part of every name, so the whole roster is offered until something is typed.
  // `alike` holds names, so students who share one are offered together, and the number on the
  // button tells them apart.
  const offered = pupils.filter(({ name }) => name.toLowerCase().includes(text) || alike.has(name))
  return (
    <Sheet title="这是哪位学生？" cancel="取消这个点" onClose={() => onPick()}>
      <SearchBox label="姓名/拼音筛选" value={typed} onSearch={setTyped} />
      <div class="queue-choices" ref={showFirstOpen}>
        {offered.map((pupil, at) => (
          <button
            key={`${pupil.key} ${at}`}
            type="button"
            class={labelled.has(pupil.key) ? 'm-chip labelled' : 'm-chip'}
            onClick={() => onPick(pupil)}
          >
            {pupil.number ? `${pupil.name} · ${pupil.number}` : pupil.name}
          </button>
        ))}
      </div>
    </Sheet>
  )
}
