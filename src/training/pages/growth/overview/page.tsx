/*
 * Lays out the growth page: shortcuts at the top, then the season's matches and the attendance
 * section, both under the same school scope. The page itself loads only the athletes, into the
 * store, where the attendance section finds the classes for its chips. Its own state is whether
 * the menu of record pages is open.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useLaterShow, usePullDown } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { AttendanceSection } from './attendance-section.tsx'
import { SeasonSection } from './season-section.tsx'
import '../growth.css'

/**
 * Used by both a shortcut button and a menu entry, so the two cannot lead to different pages.
 */
const PROGRESS = '/packages/scoreAnalysis/index'
const REPORT = '/packages/report/index'

/**
 * Pairs of label and route, in the order of the menu. Labels serve as keys and must differ.
 */
const GROWTH_ENTRIES = [
  ['成绩历史', '/packages/scoreHistory/index'],
  ['进步分析', PROGRESS],
  ['比赛数据', '/packages/matches/index'],
  ['待确认提交', '/packages/pendingRecords/index'],
  ['训练报告', REPORT],
  ['核对旧成绩', '/packages/scoreEntry/index'],
] as const

export function Analysis() {
  useRequireAuth()
  const { store, navigation } = useTraining()
  const scope = useSchoolScope()
  const [menuOpen, setMenuOpen] = useState(false)
  // The match shortcut scrolls to this section, whereas the menu entry of the same label opens a
  // separate page.
  const season = useRef<HTMLElement>(null)

  const refreshAthletes = () => store.fetchAthletes(true)
  // Runs at mount and again for each new scope, so the athletes follow a change of school. The
  // void keeps the effect from returning the call's result, since an effect may return only a
  // cleanup function.
  useLayoutEffect(() => void store.fetchAthletes(), [store, scope])
  useLaterShow(refreshAthletes)
  usePullDown(refreshAthletes)

  return (
    <div class="m-main">
      <TeamContextBar />
      <div class="growth-actions">
        <Button look="small ghost" icon="history" onPress={() => setMenuOpen(!menuOpen)}>
          成绩记录
        </Button>
        <Button look="small ghost" icon="trending_up" onPress={() => navigation.navigateTraining(PROGRESS)}>
          进步对比
        </Button>
        <Button
          look="small ghost"
          icon="emoji_events"
          onPress={() => season.current?.scrollIntoView({ behavior: 'smooth' })}
        >
          比赛数据
        </Button>
        <Button look="small ghost" icon="assignment" onPress={() => navigation.navigateTraining(REPORT)}>
          训练报告
        </Button>
      </div>
      {menuOpen && (
        <nav class="m-lanes" aria-label="成绩记录操作">
          {GROWTH_ENTRIES.map(([label, route]) => (
            <ListRow key={label} title={label} onPress={() => navigation.navigateTraining(route)} />
          ))}
        </nav>
      )}
      <section class="m-block growth-season" aria-label="比赛数据回读" ref={season}>
        <SeasonSection scope={scope} />
      </section>
      <AttendanceSection scope={scope} />
    </div>
  )
}
