/*
 * Shows how test results developed, for the current team or for the whole school. The filter
 * signals and the team state are folded into one text, view, which reloads the series and restarts
 * the paging when it changes. Series rows and athletes are narrowed to the team here, after
 * loading. Each source has its own failure and retry, so a failed honour board does not hide the
 * series.
 */
import { type Signal, signal } from '@preact/signals'
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import { ALL, classLabelsOf } from '../../../catalogue/class-labels.ts'
import { EventOrder } from '../../../catalogue/sports.ts'
import { eventLabel, getSubEvents } from '../../../catalogue/sub-events.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useLaterShow, usePullDown } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStore } from '../../../use-training.ts'
import { HBars } from '../../../widgets/charts/h-bars.tsx'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { ChoiceChips } from '../choice-chips.tsx'
import { HonourCard, SeriesCards, StarsCard } from './cards.tsx'
import { defaultEventFilter, improvementBars, improvementNote } from './figures.ts'
import { readHonourBoard, readSeries, type ScoreFilters } from './session.ts'
import './analysis.css'

type EventFilter = Pick<ScoreFilters, 'event' | 'subEvent'>

/** What became of the tests of a team, or of the whole school. */
export function ScoreAnalysis() {
  useRequireAuth()
  const training = useTraining()
  const { store, navigation } = training
  const scope = useSchoolScope()
  const integrated = navigation.isIntegratedTraining()
  const teamId = store.currentTeamId.value
  const team = store.currentTeam.value
  const teamStatus = store.teamStatus.value
  const memberIds = store.teamMemberIds.value
  // True when there is no team and the page is outside integrated training. It decides both
  // whether the honour board is asked for and whether rows go unfiltered by membership.
  const ofSchool = !teamId && !integrated

  // A new signal for each scope identity puts the class back to all, so a class picked in one
  // school does not carry over into another.
  const className = useMemo(() => signal(ALL), [scope.identity])
  // Made anew when the team's id changes, so each team opens with the default of its sport. A
  // choice the user makes within the same team is kept.
  const event = useMemo(() => signal({ event: defaultEventFilter(team?.sport), subEvent: ALL }), [team?.id])
  const filters = { className: className.value, ...event.value }
  // Compares by content: filters is a new object at each render, and as a dependency it would
  // count as changed every time. The text also serves as the key of SeriesCards, which sends the
  // list back to its first thirty.
  const view = JSON.stringify([scope.identity, filters, teamId, memberIds, teamStatus])

  const series = useLoad(scope, [view], () => readSeries(training, filters))
  // Outside the school view this resolves to undefined without a request, and the honour card is
  // then not drawn.
  const board = useLoad(scope, [ofSchool], async () => (ofSchool ? readHonourBoard(training) : undefined))
  // Asks for the roster and the events once the scope is current, and again when the scope or
  // store changes. Neither call is awaited; their results reach the page through the store.
  useLayoutEffect(() => {
    if (!scope.current()) return
    void store.fetchAthletes()
    void store.fetchEventUniverse()
  }, [store, scope])
  useLaterShow(() => store.fetchAthletes(true))
  usePullDown(() => store.fetchAthletes(true))

  // Until the roster is ready, memberIds cannot be relied on to say who belongs to the team, so no
  // series rows are shown.
  const waitsForRoster = teamId !== null && teamStatus !== 'ready'
  // An error or an unready roster empties the list, even if an earlier load left a value behind.
  // The message below then stands alone, not beside old rows.
  const kept = series.error || waitsForRoster ? [] : (series.value ?? [])
  // The loaded series covers the whole school, so this is where it is cut to the team. In
  // integrated training the membership filter applies even when no team is chosen.
  const rows = kept.filter(({ athleteId }) => ofSchool || memberIds.includes(athleteId))
  const athletes = store.athletes.value.filter(({ id }) => !teamId || memberIds.includes(id))
  const toEntry = () =>
    navigation.navigateTraining(integrated ? '/pages/scores/index' : '/packages/scoreEntry/index')

  // The empty hint appears only after the series has loaded without error and the roster is not
  // awaited. Otherwise "no results" would be claimed while the answer is still open. A failed
  // roster gets its own retry, which sets the same team again.
  return (
    <div class="m-main">
      <TeamContextBar />
      <div class="m-row">
        <h2 class="m-grow">
          成绩分析
          <small class="score-analysis-subtitle">按小项查看趋势 · 光荣榜 · 进步对比</small>
        </h2>
        <Button look="small ghost" icon="edit" onPress={toEntry}>
          成绩录入
        </Button>
      </div>
      <Filters className={className} event={event} />
      {board.error && <Hint tone="bad" text="光荣榜加载失败" action="点此重试" onPress={board.reload} />}
      {board.value && !board.error && <HonourCard board={board.value} />}
      <StarsCard athletes={athletes} />
      <Card title="成绩进步对比" note={improvementNote(rows)}>
        <HBars items={improvementBars(rows)} emptyText="暂无可对比的测试记录（需≥2 次测试）" />
      </Card>
      <SeriesCards key={view} rows={rows} />
      {series.loading && rows.length === 0 && <Wait>加载成绩数据...</Wait>}
      {series.error && (
        <Button look="ghost" bad onPress={series.reload}>
          成绩读取失败，点此重试
        </Button>
      )}
      {waitsForRoster && teamStatus !== 'error' && <Wait>正在读取本队名单…</Wait>}
      {waitsForRoster && teamStatus === 'error' && (
        <Hint
          tone="bad"
          text="本队名单读取失败，成绩暂不能按队显示"
          action="点此重新读取名单"
          onPress={() => store.setCurrentTeam(teamId)}
        />
      )}
      {!series.error && !series.loading && !waitsForRoster && rows.length === 0 && (
        <Hint text="暂无测试成绩" action="点此去录入 →" onPress={toEntry} />
      )}
    </div>
  )
}

/**
 * Writes straight into the two signals owned by the page. The page reads them while rendering, so
 * a choice changes view and so starts a new load.
 */
function Filters({ className, event }: { className: Signal<string>; event: Signal<EventFilter> }) {
  // The classes come from all loaded athletes and not just from the current team.
  const classes = classLabelsOf(useTrainingStore().athletes.value).map((name) => ({ key: name, label: name }))
  const chosen = event.value
  function chooseClass(name: string): void {
    className.value = name
  }
  // Event and item are replaced together in one write. Picking another event passes ALL as the
  // item, so an item of the previous event cannot stay behind and filter everything out.
  function chooseEvent(filter: EventFilter): void {
    event.value = filter
  }
  return (
    <>
      <ChipRail label="班级">
        <ChoiceChips
          options={[{ key: ALL, label: '全部班级' }, ...classes]}
          chosen={className.value}
          onChoose={chooseClass}
        />
      </ChipRail>
      <ChipRail label="项目">
        <ChoiceChips
          options={[
            { key: ALL, label: '全部项目' },
            ...EventOrder.map((key) => ({ key, label: eventLabel(key) })),
          ]}
          chosen={chosen.event}
          onChoose={(key) => chooseEvent({ event: key, subEvent: ALL })}
        />
      </ChipRail>
      {chosen.event !== ALL && (
        <ChipRail label="小项">
          <ChoiceChips
            options={[{ key: ALL, label: '全部小项' }, ...getSubEvents(chosen.event)]}
            chosen={chosen.subEvent}
            onChoose={(subEvent) => chooseEvent({ ...chosen, subEvent })}
          />
        </ChipRail>
      )}
    </>
  )
}

function Hint({
  tone,
  text,
  action,
  onPress,
}: {
  tone?: 'bad'
  text: string
  action: string
  onPress: () => void
}) {
  // Built first because Notice takes its button as a prop.
  const button = (
    <Button look="small" onPress={onPress}>
      {action}
    </Button>
  )
  return (
    <Notice tone={tone} action={button}>
      {text}
    </Notice>
  )
}
