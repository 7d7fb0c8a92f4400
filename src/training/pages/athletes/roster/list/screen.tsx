/*
 * Draws the roster's main screen: search box, heading with actions, notices, event filter and the
 * grid of cards. The box and the filter write to the signals of `roster.search`, and the grid
 * reads the athletes that match. Counts and the empty state come from the store's whole list
 * instead, so a search without matches is not taken for a school without athletes. The card at the
 * grid's end leads to adding, importing and backups.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { EVENT_OPTIONS } from '../../../../catalogue/sports.ts'
import type { Backups } from '../../../../page-kit/backup/use-training-backup.ts'
import { useCurrentSchool } from '../../../../page-kit/role.ts'
import { useTraining, useTrainingStore } from '../../../../use-training.ts'
import { ChipChoice } from '../../../../widgets/form/chip-choice.tsx'
import { Heading, IconButton } from '../../../../widgets/form/heading.tsx'
import { Skeleton } from '../../../../widgets/skeleton.tsx'
import { PageError } from '../fields.tsx'
import type { Notices } from '../notices.ts'
import type { RosterSession } from '../session.ts'
import { CardGrid } from './card-grid.tsx'
import type { Search } from './search.ts'

/**
 * `manual` and `batch` are also modes of the page, so `offer` can pass them to `roster.show`
 * unchanged; the two backup keys are handled before that. `as const` keeps the keys as literal
 * types, which lets the compiler check this.
 */
const ADDITIONS = [
  { key: 'manual', label: '单个添加学员' },
  { key: 'batch', label: '批量导入名单' },
  { key: 'export', label: '导出备份' },
  { key: 'import', label: '导入备份' },
] as const

interface ListProps {
  roster: RosterSession
  backups: Backups
}

export function ListScreen({ roster, backups }: ListProps) {
  const store = useTrainingStore()
  const school = useCurrentSchool()?.name || '我的队伍'
  // Counts the whole list, whatever the search or the filter.
  const count = store.athletes.value.length
  const loading = store.loading.value
  // At a count of 0 the skeleton and the empty state exclude each other by `loading`, so nobody is
  // told that the school is empty during a first read. The grid is drawn even then, because it
  // carries the add card.
  return (
    <>
      <SearchField search={roster.search} />
      <Heading title="在训名册" note={`${count} 名学生 · ${school}`}>
        <Button look="small ghost" busy={loading} disabled={loading} onPress={roster.reload}>
          刷新
        </Button>
        <IconButton icon="person_add" label="单个添加学员" onPress={() => roster.show('manual')} />
        <IconButton icon="face" label="批量注册人脸" onPress={roster.wizard.start} />
      </Heading>
      <Vanished notices={roster.notices} />
      <PageError roster={roster} />
      <EventFilter search={roster.search} />
      {count === 0 && loading && <Skeleton rows={3} />}
      {count === 0 && !loading && (
        <EmptyState
          icon="group"
          title="当前学校还没有学员"
          hint="如果你确定已有学员，可能是读取失败或账号/学校不对：点上方“刷新”重试，或从右下“添加学员”新建 / 批量导入。"
        />
      )}
      <CardGrid roster={roster} last={<AddCard roster={roster} backups={backups} />} />
      {count > 0 && <NoMatch search={roster.search} />}
      {count > 0 && (
        <p class="m-muted roster-hint">点卡操作 · 长按删除 · 右下虚线卡可批量导入 / 导出 / 导入备份</p>
      )}
    </>
  )
}

/**
 * Shows `typed`, not the settled text, so the box keeps up with the keys while the list follows
 * later.
 */
const SearchField = ({ search }: { search: Search }) => (
  <SearchBox label="搜索学生姓名或班级" value={search.typed.value} onSearch={search.type} />
)

/**
 * Lines gather here until the coach dismisses them, which empties the list of lines for all of
 * them at once.
 */
function Vanished({ notices: { lines } }: { notices: Notices }) {
  if (lines.value.length === 0) return null
  return (
    <Notice tone="warn" action={<TextButton onPress={() => (lines.value = [])}>知道了</TextButton>}>
      <span class="roster-lines">{lines.value.join('\n')}</span>
    </Notice>
  )
}

function EventFilter({ search: { filter } }: { search: Search }) {
  const athletes = useTrainingStore().athletes.value
  // Counts by event alone and ignores the search text: with 30 athletes, 12 of them in sprint, the
  // chip says 12 even if the text matches 2.
  const countOf = (key: string) => athletes.filter(({ event }) => event === key).length
  const options = [
    { value: 'all', label: `全部 (${athletes.length})` },
    ...EVENT_OPTIONS.map(({ value, label }) => ({ value, label: `${label} (${countOf(value)})` })),
  ]
  return (
    <ChipChoice
      label="训练项目"
      layout="rail"
      options={options}
      chosen={filter.value}
      onChoose={(event) => (filter.value = event)}
    />
  )
}

function NoMatch({ search }: { search: Search }) {
  // An event filter that matches nobody brings no notice while the box is empty, since there is no
  // text to clear. Clearing empties `typed` at once, so the notice goes before the list has
  // settled.
  if (search.shown.value.length > 0 || !search.typed.value) return null
  return (
    <Notice action={<TextButton onPress={() => search.type('')}>清空搜索</TextButton>}>
      {`没有匹配「${search.typed.value}」的学生`}
    </Notice>
  )
}

function AddCard({ roster, backups }: ListProps) {
  const { overlays } = useTraining()
  async function offer(): Promise<void> {
    // A sheet closed without a choice falls through all three branches and changes nothing.
    const chosen = await overlays.actionSheet({ title: '添加学员', actions: ADDITIONS })
    if (chosen === 'export') await backups.exportBackup()
    else if (chosen === 'import') await backups.importBackup()
    else if (chosen) roster.show(chosen)
  }
  return (
    <button type="button" class="roster-add" aria-busy={backups.busy} onClick={offer}>
      <Icon name="add" />
      添加学员
    </button>
  )
}
