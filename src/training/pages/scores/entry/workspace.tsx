/*
 * Lays out the score entry page and turns presses into moves, draft edits and saves. A change of
 * date, item or team scope goes through `moves` and comes back as a new `entry`, for which
 * recovery, turns and tools are made anew. Inside a host the paste mode gives way to the smart
 * entry sheet, and the item picker and filters fold away. The small components at the end read the
 * roster's signals themselves, so a new count redraws them alone.
 */
import type { Signal } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { EVENT_SPORT } from '../../../catalogue/sports.ts'
import { DatePicker } from '../../../runtime/device/pickers.tsx'
import { TrainingToolGrid } from '../../../widgets/tool-grid.tsx'
import { FailureCard } from '../failure-card.tsx'
import { cnDateDisplay } from '../record-date.ts'
import { type ItemChoice, itemOf } from './choice.ts'
import { RetainedDrafts } from './draft/original-view.tsx'
import type { EarlierScores } from './earlier-scores.ts'
import { ContinuousEntry } from './modes/continuous-entry.tsx'
import { fillSameValue, saveList } from './modes/list.ts'
import { ModeSwitch } from './modes/mode-switch.tsx'
import { createOneByOne } from './modes/one-by-one.ts'
import { importPastedList } from './modes/paste.ts'
import { PasteBox } from './modes/paste-box.tsx'
import { RecoveryLink, RecoveryPanel } from './old-drafts/panel.tsx'
import { createLegacyRecovery } from './old-drafts/recovery.ts'
import { EventPicker, filterSummary, RosterFilters } from './pickers.tsx'
import { ScoreRows } from './rows/score-rows.tsx'
import type { Entry } from './session.ts'
import { ToolOverlays, useFieldTools } from './tools/use-tools.tsx'
import { TopRow } from './top-row.tsx'
import type { EntryView } from './use-entry.ts'

export type EntryMode = 'list' | 'continuous'

interface WorkspaceProps extends EntryView {
  /** With continuous entry and the field tools. */
  full: boolean
  /**
   * A signal owned by the caller, so the chosen way of entry outlives a change of entry.
   */
  entryMode: Signal<EntryMode>
  modeSwitch: ComponentChildren
}

/** Reads nothing that a key changes: the rows, the counts and the save button follow the inputs themselves. */
export function Workspace(props: WorkspaceProps) {
  const { entry, isToday, earlier, moves, full, entryMode, modeSwitch } = props
  const { services, place, draft, saving } = entry
  const integrated = services.navigation.isIntegratedTraining()
  const recovery = useMemo(() => createLegacyRecovery(entry), [entry])
  const turns = useMemo(() => createOneByOne(entry), [entry])
  // Once smart entry has taken its text, the page turns to the list, where the new values can be
  // checked.
  const tools = useFieldTools(props, () => chooseMode('list'))
  const [pickerOpen, setPickerOpen] = useState(false)
  const [filtersOpen, setFiltersOpen] = useState(false)
  // Paste mode belongs to the draft and wins over the chosen way. With 'continuous' chosen and
  // `pasteMode` true the page shows 'paste'; when it turns false, 'continuous' is back.
  const mode = draft.pasteMode.value ? 'paste' : entryMode.value
  const notice = draft.notice.value
  // The session whose finishes are to open once its entry is here. A ref, because setting it must
  // not draw anything.
  const finishes = useRef<string>(undefined)
  const teamName = services.store.currentTeam.value?.name

  function check(left: EarlierScores): void {
    // A refused move leaves the ref empty, so no stopwatch opens over the old entry.
    if (moves.check(left)) finishes.current = left.sessionId
  }
  // Runs after the drawing with the new entry, since `tools.pick` works on the entry it was made
  // with; called straight from `check` it would open the laps of the place being left.
  useLayoutEffect(() => {
    // The rows say nothing of finishes.
    if (finishes.current !== undefined) tools.pick({ id: 'stopwatch' }, finishes.current)
    // Cleared after use, or the next change of entry would open the stopwatch again.
    finishes.current = undefined
  }, [entry])

  /** A new day may bring a line above the rows: a field that moved from under the finger would be another athlete's. */
  function touch({ target }: Event): void {
    // A press on an input is left to the focus that follows it, which calls `followDay` through
    // `onFocusCapture`.
    if (!(target instanceof HTMLInputElement)) moves.followDay()
  }

  function chooseMode(chosen: EntryMode | 'paste'): void {
    // Inside a host 'paste' only opens the sheet: neither `pasteMode` nor `entryMode` changes, so
    // closing it shows the page as it was. Elsewhere `pasteMode` is set, and any other choice
    // clears it.
    if (chosen === 'paste' && integrated) tools.openScoreSheet()
    else draft.edit({ pasteMode: chosen === 'paste' })
    if (chosen !== 'paste') entryMode.value = chosen
  }

  function chooseItem(choice: ItemChoice): void {
    moves.chooseItem(choice)
    // A choice without a key leaves the picker open, so that an item can still be picked.
    if (choice.key) setPickerOpen(false)
  }

  function save(): void {
    // List and continuous entry are saved the same way, from the inputs they share. A draft still
    // in paste mode goes to the sheet inside a host, and is otherwise imported from its text.
    if (mode !== 'paste') void saveList(entry)
    else if (integrated) tools.openScoreSheet()
    else void importPastedList(entry)
  }

  return (
    <>
      <div class="m-main entry-page" onPointerDownCapture={touch} onFocusCapture={moves.followDay}>
        <TopRow modeSwitch={modeSwitch}>
          <RecoveryLink recovery={recovery} />
        </TopRow>
        {notice && <Notice>{notice}</Notice>}
        <RecoveryPanel recovery={recovery} place={place} />
        <FailureCard title="成绩没有提交成功，输入已保留" shown={saving.failure} />
        {earlier && <EarlierNotice earlier={earlier} onCheck={() => check(earlier)} />}
        <RetainedDrafts key={`${draft.key}`} texts={draft.retained.value} />
        <div class="entry-line">
          <DatePicker kind="date" label="记录日期" value={place.date} onPick={moves.chooseDate}>
            {`${isToday ? '今日' : '记录日期'} ${cnDateDisplay(place.date)}`}
          </DatePicker>
          {integrated && (
            <>
              <b class="m-grow">{`${place.item.label} · 单位：${place.item.unit}`}</b>
              <TextButton onPress={() => setPickerOpen(!pickerOpen)}>
                {pickerOpen ? '收起项目' : '切换项目'}
              </TextButton>
            </>
          )}
        </div>
        {(!integrated || pickerOpen) && <EventPicker place={place} onChoose={chooseItem} />}
        <ModeSwitch label="录入方式" modes={entryModes(full, integrated)} mode={mode} onChange={chooseMode} />
        {mode === 'continuous' && <ContinuousEntry entry={entry} turns={turns} />}
        {full && mode !== 'paste' && (
          <div class="entry-tools">
            <TrainingToolGrid
              sport={EVENT_SPORT[place.group] ?? ''}
              event={place.item.key}
              onPick={tools.pick}
            />
          </div>
        )}
        {(!integrated || !place.teamOnly) && place.teamId && teamName && (
          <ChipRail label="学员范围">
            <Chip
              chosen={place.teamOnly}
              onPress={() => moves.chooseTeamOnly(true)}
            >{`仅「${teamName}」`}</Chip>
            <Chip chosen={!place.teamOnly} onPress={() => moves.chooseTeamOnly(false)}>
              全部学员
            </Chip>
          </ChipRail>
        )}
        {!integrated && <RosterFilters entry={entry} />}
        <div class="entry-line">
          {integrated && <span class="m-grow m-muted">{filterSummary(entry)}</span>}
          {mode === 'list' && <SameValue entry={entry} always={!integrated} />}
          {integrated && (
            <TextButton onPress={() => setFiltersOpen(!filtersOpen)}>
              {filtersOpen ? '收起筛选' : '筛选名单'}
            </TextButton>
          )}
        </div>
        {integrated && filtersOpen && <RosterFilters entry={entry} />}
        {mode === 'paste' && <PasteBox entry={entry} />}
        {integrated && <HiddenInputs entry={entry} />}
        {mode === 'list' && <ScoreRows entry={entry} />}
      </div>
      <SaveButton entry={entry} main={mode !== 'continuous'} onPress={save} />
      <ToolOverlays entry={entry} tools={tools} />
    </>
  )
}

const EarlierNotice = ({ earlier, onCheck }: { earlier: EarlierScores; onCheck: () => void }) => (
  <div class="entry-line entry-earlier" role="status">
    <b class="m-grow">{`${cnDateDisplay(earlier.date)}的${itemOf(earlier.choice).label}成绩还没有保存`}</b>
    <TextButton onPress={onCheck}>去核对</TextButton>
  </div>
)

/**
 * Without `full` there is no continuous entry, and the list keeps its key under another label. The
 * constant tuples keep the keys literal for `chooseMode`.
 */
function entryModes(full: boolean, integrated: boolean) {
  const paste = { key: 'paste', label: integrated ? '智能录入' : '粘贴名单' } as const
  return full
    ? ([{ key: 'list', label: '名单录入' }, { key: 'continuous', label: '连续录入' }, paste] as const)
    : ([{ key: 'list', label: '逐行录入' }, paste] as const)
}

/**
 * Offered only when there are rows to fill. Unless `always` is set it also waits for a first
 * score: with five visible athletes and none filled it stays away, with one filled it appears.
 */
function SameValue({ entry, always }: { entry: Entry; always: boolean }) {
  const { visible, filled } = entry.roster
  if (visible.value.length === 0 || (!always && filled.value === 0)) return null
  return <TextButton onPress={() => fillSameValue(entry)}>一键同值</TextButton>
}

/**
 * Counts drafts that the filters hide, so that the coach does not take them for submitted.
 */
function HiddenInputs({ entry }: { entry: Entry }) {
  const hidden = entry.roster.hidden.value
  return hidden > 0 ? (
    <Notice tone="warn">{`筛选外有 ${hidden} 人的草稿，本次只提交可见成绩。`}</Notice>
  ) : null
}

/**
 * Pressable in paste mode even with no row filled, because the scores are still in the text.
 * Otherwise it needs at least one filled row, and in either mode it is disabled while a save runs.
 */
function SaveButton({ entry, main, onPress }: { entry: Entry; main: boolean; onPress: () => void }) {
  const { services, place, draft, roster, saving } = entry
  const filled = roster.filled.value
  const pasting = draft.pasteMode.value

  // The order matters: a running save hides all else, and paste mode hides the row count. With
  // three rows filled in list mode the label ends in （3 项）.
  function label(): string {
    if (saving.busy.value) return '保存中...'
    if (pasting) return '录入粘贴成绩'
    if (filled > 0) return `保存${place.item.label}成绩（${filled} 项）`
    return services.navigation.isIntegratedTraining() ? '请先录入成绩' : '保存本次测试（0 项）'
  }

  return (
    <div class="m-foot">
      <Button
        look={main ? 'main' : 'ghost'}
        disabled={saving.busy.value || (!pasting && filled === 0)}
        onPress={onPress}
      >
        {label()}
      </Button>
    </div>
  )
}
