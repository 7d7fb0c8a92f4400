/*
 * Puts together the coach's profile page and keeps its athlete list loaded. The athletes in the
 * store are reduced to one set of figures, which the card, the counts and the pets share. Coach
 * actions and exports come from session objects tied to the school scope. The toolbox sheet is the
 * way to exports, backups and sign-out; picking an export only sets `exports.open`, and
 * `ExportSheets` at the end of the page reacts to it.
 */
import { useComputed } from '@preact/signals'
import { useLayoutEffect } from 'preact/hooks'
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { useTrainingBackup } from '../../../page-kit/backup/use-training-backup.ts'
import { isManager, useCurrentSchool } from '../../../page-kit/role.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { useLaterShow, usePageShow, usePullDown } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { PetAvatar } from '../../../widgets/avatars/pet-avatar.tsx'
import { Counts } from '../../../widgets/counts.tsx'
import { createCoach } from './coach.ts'
import { CoachCard } from './coach-card.tsx'
import { ExportSheets } from './export-sheets.tsx'
import { type CoachFigures, coachFigures } from './figures.ts'
import { createSheetExports } from './sheet-exports.ts'
import { gridTools, sheetTools } from './tools.ts'
import './profile.css'

const PROFILE_TAB = 4

export function Profile() {
  useRequireAuth()
  const { store, navigation, overlays } = useTraining()
  const scope = useSchoolScope()
  // The row for switching schools needs this one to be known and more than one school in the
  // store.
  const school = useCurrentSchool()
  const coach = useSession(scope, [], createCoach)
  const exports = useSession(scope, [], createSheetExports)
  const backups = useTrainingBackup()
  // Computed from the store's signal, so a finished fetch updates the figures without further
  // wiring.
  const figures = useComputed(() => coachFigures(store.athletes.value)).value
  // Managers get extra tools in the grid and a different target behind one sheet entry; see
  // tools.ts.
  const editor = isManager(school?.role)
  // Taken off its object and called bare, so `navigateTraining` must not depend on `this`.
  const open = navigation.navigateTraining

  // Loads at the start and again when the scope changes. `void` drops the promise, because an
  // effect may return only a cleanup function or nothing.
  useLayoutEffect(() => void store.fetchAthletes(), [store, scope])
  // Choosing a school on the page above empties the store, also when it is the same school.
  useLaterShow(() => store.fetchAthletes())
  usePullDown(() => store.fetchAthletes(true))
  usePageShow(() => store.setActiveTab(PROFILE_TAB))

  // Builds the entries afresh on each press, so they follow the present role. Nothing runs until
  // one is chosen: each `act` is a function, and the handlers passed by name are called as methods
  // of their entry, not of `backups` or `coach`.
  async function offerToolbox(): Promise<void> {
    const entries = [
      ...sheetTools(editor).map(({ label, route }) => ({ label, act: () => open(route) })),
      { label: '导出签到表格', act: () => (exports.open.value = 'attendance') },
      { label: '导出成绩表格', act: () => (exports.open.value = 'scores') },
      { label: '数据备份导出', act: backups.exportBackup },
      { label: '数据恢复导入', act: backups.importBackup },
      { label: '退出登录', act: coach.signOut, bad: true },
    ]
    // The label doubles as the key by which the answer is matched below. Two entries with the same
    // label would both lead to the first, so labels must differ across `sheetTools` and this list.
    const actions = entries.map((entry) => ({ ...entry, key: entry.label }))
    const chosen = await overlays.actionSheet({ title: '教练工具箱', actions })
    // An answer that matches no label finds no entry, and nothing happens.
    await entries.find(({ label }) => label === chosen)?.act()
  }

  return (
    <div class="m-main">
      <CoachCard coach={coach} figures={figures} onToolbox={offerToolbox} />
      <Figures figures={figures} />
      <Pets pets={figures.pets} onShowAll={() => open('/pages/roster/index')} />
      <section class="m-block">
        <SectionHead title="教练工具箱" />
        <div class="coach-tools">
          {gridTools(editor).map(({ label, icon, route }) => (
            <button key={label} type="button" onClick={() => open(route)}>
              <Icon name={icon} />
              {label}
            </button>
          ))}
          <button type="button" aria-busy={backups.busy} onClick={offerToolbox}>
            <Icon name="add" />
            添加工具
          </button>
        </div>
      </section>
      {school && store.schools.value.length > 1 && (
        <div class="m-lanes">
          <ListRow icon="school" title={school.name} onPress={() => open('/packages/school/index')}>
            切换
          </ListRow>
        </div>
      )}
      <ExportSheets exports={exports} />
    </div>
  )
}

/**
 * The plus sign can be fixed text because the improvement rate is a share of athletes and cannot
 * fall below zero.
 */
const Figures = ({ figures }: { figures: CoachFigures }) => (
  <div class="coach-figures">
    <Counts
      counts={[
        { label: '学员数', value: figures.athletes },
        { label: '班级数', value: figures.classes },
        { label: '活跃率', value: figures.activeRate, unit: '%' },
        { label: '累计进步', value: `+${figures.improvementRate}`, unit: '%' },
      ]}
    />
  </div>
)

/**
 * Pets that no athlete has stay in the list at level 1 and carry the `locked` class.
 */
const Pets = ({ pets, onShowAll }: { pets: CoachFigures['pets']; onShowAll: () => void }) => (
  <section class="m-block">
    <SectionHead title="队伍伙伴">
      <TextButton onPress={onShowAll}>查看全部</TextButton>
    </SectionHead>
    <ul class="coach-pets">
      {pets.map(({ type, level, unlocked }) => (
        <li key={type} class={unlocked ? undefined : 'locked'}>
          <small>{`等级 ${level}`}</small>
          <PetAvatar type={type} level={level} size={88} interactive={false} />
          <b>{type}</b>
        </li>
      ))}
    </ul>
  </section>
)
