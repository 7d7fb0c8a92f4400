/*
 * Shows one match and lets the coach record data, substitute, add members and end it.
 * useMatchSession ties a session to the scope, the match, the vault and the page's visibility; the
 * components below draw the match from the session's signal and send their actions back to it.
 * Stints are timed on this device, so the session must settle them on leaving and pick them up
 * again once the vault is open or the page returns.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { MatchRecord, MatchSide } from '../../../api/endpoints/matches.ts'
import { matchCapability } from '../../../catalogue/match-capability.ts'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useTrainingDraft } from '../../../page-kit/use/draft.ts'
import { useOnScreen } from '../../../page-kit/use/on-screen.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useLaterShow, usePageHide, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { Skeleton } from '../../../widgets/skeleton.tsx'
import { Switch } from '../../../widgets/switch.tsx'
import { ScoreLine } from '../score-line.tsx'
import { emptyMatchStatsText, showPlayTime } from '../stat-labels.ts'
import { eventScore, matchLine, membersOf, SIDES, sideScore } from './box-score.ts'
import { MemberRow } from './member-row.tsx'
import { createMatchSession, type MatchSession } from './session.ts'
import { AddSheet, StatSheet } from './sheets.tsx'
import './match.css'

interface MatchProps {
  match: MatchRecord
  session: MatchSession
}

const TABS = [
  { key: 'stats', label: '技术统计' },
  { key: 'time', label: '上场时间' },
] as const

export function MatchDetail() {
  useRequireAuth()
  const session = useMatchSession(useRouteQuery().get('id') ?? '')
  // A match at hand wins over loading and failure, so a later read that is slow or fails does not
  // blank the page. The skeleton and the retry strip stand in only when there is none.
  const { value: match, loading } = session.match.value
  return (
    <div class="m-main match">
      {match && <BoxScore match={match} session={session} />}
      {!match &&
        (loading ? <Skeleton /> : <RetryStrip onPress={session.load}>比赛未取得，点此重试</RetryStrip>)}
    </div>
  )
}

function useMatchSession(matchId: string): MatchSession {
  const services = useTraining()
  const scope = useSchoolScope()
  const vaultOpen = useTrainingStorage()
  const onScreen = useOnScreen()
  // Built at each render, but a session keeps the owner that it was made with. Another user or
  // school has to arrive as a new scope, which then makes a new session.
  const owner = { userId: scope.userId ?? '', schoolId: scope.schoolId ?? '' }
  // The check passed in holds only while this session is in use and its scope is current, which
  // lets a late reply be recognised after either has changed.
  const session = useUntilReplaced(
    (inUse) => createMatchSession(services, owner, matchId, () => inUse() && scope.current()),
    [scope, matchId],
  )

  // Runs once for each session, so a new match or scope loads by itself. Nothing is awaited here;
  // the page follows the session's signal.
  useLayoutEffect(() => {
    void session.load()
    if (scope.current()) void services.store.fetchAthletes()
  }, [session])
  // What keepReading returns serves as the cleanup, so the reading ends when the page goes off
  // screen or another session takes over.
  useLayoutEffect(() => (onScreen ? session.keepReading() : undefined), [session, onScreen])
  // A stint ends with every way off the page, while the vault is still open to take it.
  useTrainingDraft(session.settleEveryone)
  // Only leaving the page itself ends the stints. When something merely covers it, resume is
  // called even though the page is being hidden, because the court's resume notes whether the page
  // can be seen at that moment.
  usePageHide((cause) => (cause === 'page' ? session.settleEveryone() : session.resume()))
  useLaterShow(session.resume)
  useLayoutEffect(() => {
    // The clocks lie in the vault, so nothing can resume before it is open. The effect runs again
    // when the vault reopens or the session is replaced, and its cleanup settles through the
    // session that it was set up with, not the new one.
    if (!vaultOpen) return undefined
    void session.resume()
    return () => void session.settleEveryone()
  }, [session, vaultOpen])
  return session
}

function BoxScore({ match, session }: MatchProps) {
  const { navigation } = useTraining()
  // Sports without play time stay on the stats tab, since the switch that could leave it is not
  // drawn for them.
  const [tab, setTab] = useState<'stats' | 'time'>('stats')
  // Holds the id and not the member, so an open sheet gets the member as the latest match has it.
  // If the member is no longer in the match, the lookup finds nothing and the sheet disappears.
  const [recordingId, setRecordingId] = useState<string>()
  // Undefined means closed. The sheet for adding stays mounted and is steered by this value,
  // whereas the stat sheet is mounted only while a member is being recorded.
  const [addingTo, setAddingTo] = useState<MatchSide>()
  const { sport = '' } = match
  const { shotchart, tactics } = matchCapability(sport)
  const recording = match.members?.find(({ athleteId }) => athleteId === recordingId)
  // The id is encoded because it becomes part of a query string, where a character such as & would
  // cut it short.
  const openShots = () =>
    navigation.navigateTraining(`/packages/shotchart/index?matchId=${encodeURIComponent(match.id)}`)

  return (
    <>
      <Head match={match} session={session} />
      {showPlayTime(sport) && <Switch options={TABS} chosen={tab} onChoose={setTab} />}
      {SIDES.map((side) => {
        // Taken from the match at each render, so the heading's count, the empty line and the rows
        // agree. Members can be added only while the match is live.
        const members = membersOf(match, side)
        return (
          <section key={side} class="m-block">
            <SectionHead title={`${match[`team${side}Name`] || `${side}队`} · ${members.length}人`}>
              {match.status === 'live' && <TextButton onPress={() => setAddingTo(side)}>+ 加人</TextButton>}
            </SectionHead>
            <ul class="m-lanes">
              {members.length === 0 && <li class="m-muted">{`还没有${side}队队员`}</li>}
              {members.map((member) => (
                <MemberRow
                  key={member.athleteId}
                  match={match}
                  session={session}
                  member={member}
                  tab={tab}
                  onRecord={() => setRecordingId(member.athleteId)}
                />
              ))}
            </ul>
          </section>
        )
      })}
      {emptyMatchStatsText(match) && <Notice>{emptyMatchStatsText(match)}</Notice>}
      <div class="m-lanes">
        {shotchart && <ListRow icon="sports_basketball" title="投篮热区打点（本场）" onPress={openShots} />}
        {tactics && (
          <ListRow
            icon="schema"
            title="战术板"
            onPress={() => navigation.navigateTraining('/packages/tacticsboard/index')}
          />
        )}
      </div>
      {tab === 'time' && (
        <p class="m-muted">
          点「上场」开始计时、「换下」结算并累计；换人换到忘时也不怕，离开页面会自动结算所有在场球员。
          <br />
          下方条形 = 各球员本场所得出场时间，青训教学赛人人有球踢的公平性一眼可见。
        </p>
      )}
      {recording && (
        <StatSheet
          match={match}
          session={session}
          member={recording}
          onClose={() => setRecordingId(undefined)}
        />
      )}
      <AddSheet match={match} session={session} side={addingTo} onSide={setAddingTo} />
    </>
  )
}

/**
 * Two scores can meet here. The score line shows an official match's final score for each side
 * that has one, while the dialog quotes the sum of the members' points: with a final score of 80
 * and members who add up to 78, the line says 80 and the dialog 78.
 */
function Head({ match, session }: MatchProps) {
  const { overlays, navigation } = useTraining()
  // Only explains where the final score is entered. There is nothing to decide, so the dialog has
  // no cancel button and its answer is not used.
  const explainFinalScore = () =>
    overlays.confirm({
      title: '录入终比分',
      content: `当前事件流计分 ${eventScore(match, 'A')} : ${eventScore(match, 'B')}。请到列表页「录比分」入口录入官方终比分（本页保持实时统计）。`,
      showCancel: false,
    })
  return (
    <section class="m-card match-head">
      <div class="m-row">
        <button type="button" class="m-back" aria-label="返回上一页" onClick={navigation.navigateBack}>
          <Icon name="chevron_left" />
        </button>
        <span class="m-grow m-muted">{matchLine(match)}</span>
        {match.kind === 'official' && <TextButton onPress={explainFinalScore}>录终比分</TextButton>}
        {match.status === 'live' && (
          <Button look="small ghost" onPress={session.end}>
            结束比赛
          </Button>
        )}
      </div>
      <ScoreLine
        nameA={match.teamAName}
        nameB={match.teamBName}
        score={[sideScore(match, 'A'), sideScore(match, 'B')]}
      />
    </section>
  )
}
