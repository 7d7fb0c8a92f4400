/*
 * Shows the sheet in which a recorded result is given to its student or students. AssignBox
 * chooses between two bodies: OneTap, where a tap on a student assigns at once, and Selection,
 * where taps collect keys until the confirm button hands them over. Both draw eligible students
 * with the same Cell and leave the assigning and cancelling to `item.assigning`. The row comes in
 * with `box`, and an error text appears under the grid in either body.
 */
import './box.css'
import '../../../../../kit/ui/scores/student.css'
import { useSignal } from '@preact/signals'
import { useEffect, useState } from 'preact/hooks'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { PE_PINYIN } from '../../../score-entry/pinyin/pinyin.ts'
import type { ItemProps } from '../item-test.ts'
import type { Pupil } from '../opening/pupils.ts'
import { PE_FITNESS_TASK_MODE } from '../opening/task-mode.ts'
import { Choice } from '../screen/choice.tsx'
import { useLongPress } from '../screen/use-long-press.ts'
import type { AssignDialog } from '../voice.ts'
import { completionText } from '../work/standing.ts'

interface Props extends ItemProps {
  box: AssignDialog
  error: string | undefined
}

const SORTS = [
  { value: 'plan', label: '按当前测试顺序' },
  { value: 'name', label: '按姓名' },
  { value: 'initial', label: '按首字母' },
]

/** Whose result is it? A time may be shared by several, who are chosen and confirmed; all else takes one tap. */
export function AssignBox({ item, box, error }: Props) {
  const { desk, sheet } = item
  const { row, skipped } = box
  // The row is found by identity, so the place is right only while `box.row` is the very object
  // that the sheet lists. For the third row indexOf gives 2 and the title says 3.
  const place = sheet.rows.value.indexOf(row) + 1
  // `skipped` is tested in two ways: being defined is enough for one tap, while its truth decides
  // the wording and whether there is a skip button. A defined but falsy value therefore takes one
  // tap with the ordinary cancel button.
  const oneTap = skipped !== undefined || !sheet.project.timing
  const what = row.assigned ? '更正学生' : skipped ? '按名次归属' : '选择学生保存'
  const title = oneTap ? `${what} · 第 ${place} 条` : `归属第 ${place} 条`
  const tapDoes = row.assigned ? '点学生只替换本条' : '点学生即保存'
  // Closing only empties the dialog signal. The row is not changed here.
  const close = () => {
    desk.dialog.value = undefined
  }
  return (
    <Sheet title={title} cancel={skipped ? '结束归属' : '稍后再选'} onClose={close}>
      <div class="m-block fitness-assign" id="assignbox">
        <p class="m-muted fitness-assigned">
          （<b>{row.text}</b>，{oneTap ? tapDoes : '点选学生后确认'}）
        </p>
        {oneTap ? (
          <OneTap item={item} box={box} error={error} />
        ) : (
          <Selection item={item} box={box} error={error} />
        )}
      </div>
    </Sheet>
  )
}

function OneTap({ item, box, error }: Props) {
  const { desk, sheet, groups, assigning } = item
  const [query, setQuery] = useState('')
  const pinyin = useSignal<'waiting' | 'there' | 'missing'>('waiting')
  // State outlives a change of props, so the search that found the last student has to be emptied
  // when the box moves to another row. Otherwise the next result would start with a filtered list.
  useEffect(() => setQuery(''), [box.row])
  // The signal stays the same between renders, so the load is asked for once per mount. Its
  // outcome is read during rendering, so the students are filtered again when the load settles,
  // and a failure changes the hint of the search box.
  useEffect(() => {
    const note = (state: typeof pinyin.value) => () => {
      pinyin.value = state
    }
    PE_PINYIN.load().then(note('there'), note('missing'))
  }, [pinyin])

  // The order is kept on the desk and outlasts this box, unlike the search text. 'plan' is
  // replaced by the order of the testing plan, for example 'roster'; 'name' and 'initial' are
  // passed on as they are.
  const sort = desk.candidateSort.value
  const order = sort === 'plan' ? groups.plan.value.testOrder : sort
  const found = PE_FITNESS_TASK_MODE.filterTestingCandidates(sheet.eligible, [], query, { order })
  const hint = pinyin.value === 'missing' ? '拼音库暂不可用，可搜姓名或学号' : '搜索姓名、学号或首字母'
  const nobody = desk.test.task?.__contract ? '本项目适用学生已归属' : '本项目已全员归属'
  return (
    <>
      <div class="fitness-find">
        <SearchBox label="搜索学生" hint={hint} value={query} onSearch={setQuery} />
        <Choice
          id="assign-sort"
          label="学生排序"
          value={sort}
          options={SORTS}
          onChoose={(chosen) => {
            desk.candidateSort.value = chosen
          }}
        />
      </div>
      <div class="m-stus" id="grid">
        {found.map((pupil) => (
          <Cell key={pupil.key} item={item} box={box} pupil={pupil} onTap={() => assigning.assign([pupil])} />
        ))}
        {found.length === 0 && (
          <EmptyState
            icon="groups"
            title="没有可选学生"
            hint={`${nobody}，或搜索无结果；可点「跳过这条」。`}
          />
        )}
      </div>
      {error && <Notice tone="bad">{error}</Notice>}
      {box.skipped ? (
        <Button id="rankskip" look="small ghost" onPress={assigning.skip}>
          跳过这条
        </Button>
      ) : (
        <Button id="assignno" look="small ghost" onPress={assigning.cancel}>
          取消本次
        </Button>
      )}
    </>
  )
}

/**
 * Taps change only a local list of keys. The confirm button turns it back into students by
 * filtering `pupils`, so they are handed over in the order shown, not the order tapped, and a key
 * that is no longer eligible drops out.
 */
function Selection({ item, box, error }: Props) {
  const { desk, sheet, groups, assigning } = item
  // Starts from the keys the row already has, so a shared time opens with its owners marked.
  const [chosen, setChosen] = useState(box.row.ids)
  const pupils = PE_FITNESS_TASK_MODE.orderTestingStudents(sheet.eligible, {
    order: groups.plan.value.testOrder,
  })
  const toggle = (pupil: Pupil) => {
    const objection = assigning.objection(pupil)
    // Membership is tested before the objection, so a chosen student can be taken off even if
    // there is now something against them. With a and b chosen, a tap on a leaves b; a tap on c
    // then gives b and c, or a refusal and no change.
    if (chosen.includes(pupil.key)) setChosen(chosen.filter((key) => key !== pupil.key))
    else if (objection) desk.refuse(objection)
    else setChosen([...chosen, pupil.key])
  }
  return (
    <>
      <div class="m-stus" id="grid">
        {pupils.map((pupil) => (
          <Cell
            key={pupil.key}
            item={item}
            box={box}
            pupil={pupil}
            chosen={chosen.includes(pupil.key)}
            onTap={() => toggle(pupil)}
          />
        ))}
        {pupils.length === 0 && <NoCandidates classIsEmpty={desk.test.pupils.length === 0} />}
      </div>
      {error && <Notice tone="bad">{error}</Notice>}
      <div class="m-row fitness-actions">
        <Button id="assignno" look="ghost" onPress={assigning.cancel}>
          取消本次
        </Button>
        <Button
          id="assignok"
          onPress={() => assigning.assign(pupils.filter(({ key }) => chosen.includes(key)))}
        >
          确认归属
        </Button>
      </div>
    </>
  )
}

/**
 * An empty class has to be mended in the roster on the computer, whereas an empty range can be
 * mended by the plan, so the two cases get different advice.
 */
const NoCandidates = ({ classIsEmpty }: { classIsEmpty: boolean }) =>
  classIsEmpty ? (
    <EmptyState icon="groups" title="这个班还没有学生" hint="请在电脑端「学生名册」核对并同步名单。" />
  ) : (
    <EmptyState
      icon="groups"
      title="当前范围没有可选学生"
      hint="请调整测试安排、选择其他小组，或撤销该学生已有成绩后再试。"
    />
  )

/**
 * Only Selection gives `chosen`. Left undefined, it keeps `aria-pressed` off the button, so a cell
 * that assigns at once is not announced as a toggle.
 */
interface CellProps extends Pick<Props, 'item' | 'box'> {
  pupil: Pupil
  chosen?: boolean
  onTap(): void
}

/**
 * A long press and the second button open the same menu. `aria-disabled` only announces the state:
 * a tap still reaches `onTap`, which has to deal with a student who cannot be chosen.
 */
function Cell({ item: { desk, standing, menu }, box, pupil, chosen, onTap }: CellProps) {
  const openMenu = () => void menu(pupil)
  const cell = useLongPress(desk.hub, openMenu)
  const state = standing.completion(pupil.key, box.row)
  // A roster issue takes precedence over a completion. With neither, the expression yields the
  // empty state itself, so the label is just the student's name text with nothing appended.
  const note = pupil.issue ? ' · 名册待核对' : state && ` · ✓ ${completionText(state)}`
  return (
    <div class="fitness-cell">
      <button
        type="button"
        class={state ? 'm-stu done' : 'm-stu'}
        ref={cell}
        aria-label={pupil.label + note}
        aria-pressed={chosen}
        aria-disabled={pupil.issue !== undefined || (state !== '' && state !== 'current')}
        onClick={onTap}
      >
        <Avatar name={pupil.name} />
        <b>{pupil.number ? pupil.name : pupil.label}</b>
        <small>
          {pupil.gender} <span class="m-num">{pupil.number}</span>
          {note}
        </small>
      </button>
      <button type="button" aria-label={`更多操作：${pupil.label}`} onClick={openMenu}>
        ⋯
      </button>
    </div>
  )
}
