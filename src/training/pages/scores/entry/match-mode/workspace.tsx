/*
 * Shows a team's matches and a form for a new one, and opens the match that is tapped or just
 * created. The workspace owns the loaded list, the write and the error text; the form keeps its
 * own fields and hands them up in `onCreate`, and the list only draws what was loaded. After a
 * successful create the list is reloaded and the new match is opened.
 */
import { useMemo, useState } from 'preact/hooks'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice, Wait } from '../../../../../kit/ui/status/notice.tsx'
import type { MatchRecord } from '../../../../api/endpoints/matches.ts'
import { useSchoolScope } from '../../../../page-kit/scope.ts'
import { type Load, useLoad } from '../../../../page-kit/use/load.ts'
import { useWrite } from '../../../../page-kit/use/write.ts'
import { DatePicker } from '../../../../runtime/device/pickers.tsx'
import { useLaterShow } from '../../../../runtime/page/life.ts'
import { useTraining } from '../../../../use-training.ts'
import { ChoiceChips } from '../../choice-chips.tsx'
import { createRecordDay } from '../../record-day.ts'
import {
  createMatch,
  LIST_FAILED,
  type MatchTeam,
  matchDetailRoute,
  type NewMatchForm,
  NOT_CREATED,
  readTeamMatches,
} from './session.ts'

/**
 * The key goes to the API as the match's kind; the label is only for the chips.
 */
const KINDS = [
  { key: 'scrimmage', label: '教学赛' },
  { key: 'official', label: '正式赛' },
]

/** The team's matches and the way into a new one. Nothing here touches scores or drafts. */
export function MatchRecordWorkspace({ sessionLabel, ...team }: MatchTeam & { sessionLabel: string }) {
  const training = useTraining()
  const scope = useSchoolScope()
  // Team and sport are the keys of this load, as the request depends on both.
  const matches = useLoad(scope, [team.teamId, team.teamSport], () => readTeamMatches(training, team))
  const write = useWrite(scope, [team.teamId])
  const [refusal, setRefusal] = useState('')
  // A refused creation takes precedence over a failed load, as there is one notice for both. Its
  // retry button only reloads the list and never sends the creation again.
  const error = refusal || (matches.error && failureText(matches.error, LIST_FAILED))
  const open = (id: string) => training.navigation.navigateTraining(matchDetailRoute(id))

  function reload(): void {
    setRefusal('')
    void matches.reload()
  }

  async function create(form: NewMatchForm): Promise<void> {
    setRefusal('')
    // The form is checked inside the write, so a missing opponent or a bad date is reported in the
    // same way as a failed request.
    const outcome = await write.run(() => createMatch(training, team, form))
    if (!outcome) return
    if (!outcome.ok) return setRefusal(failureText(outcome.error, NOT_CREATED))
    // The list is not waited for, so a slow reload cannot hold up opening the match.
    reload()
    await open(outcome.value)
  }

  const retry = (
    <Button look="small" onPress={reload}>
      点此重试
    </Button>
  )
  return (
    <div class="m-block">
      <Card
        title={`${team.teamName || '当前队伍'} · ${sessionLabel}`}
        note="比赛统计只记录比赛本身，不写入日常成绩或个人 PB。"
      />
      <NewMatch creating={write.busy} onCreate={create} />
      {error && (
        <Notice tone="bad" action={retry}>
          {error}
        </Notice>
      )}
      <SectionHead title="本队比赛" />
      <MatchList matches={matches} onOpen={open} />
    </div>
  )
}

function NewMatch({ creating, onCreate }: { creating: boolean; onCreate: (form: NewMatchForm) => void }) {
  const { clock } = useTraining().env
  const [opponent, setOpponent] = useState('')
  // Kept across renders, since a day made anew each time would lose the date that was picked.
  const day = useMemo(() => createRecordDay(clock, 'for the day'), [clock])
  const date = day.date.value
  const [kind, setKind] = useState('scrimmage')
  // The form stays open for days. What else is filled in belongs to no day.
  const followDay = () => day.follow(() => false)
  // The day is followed when the page shows again and, in the capture phase, on every touch or
  // focus within the form. That comes before the button's own press, which is why the press reads
  // the date with `peek` and not from the last render.
  useLaterShow(followDay)
  return (
    <section class="m-block" onPointerDownCapture={followDay} onFocusCapture={followDay}>
      <SectionHead title="新建教学赛" />
      <label class="m-row">
        <b>对手</b>
        <input
          class="m-input m-grow"
          placeholder="输入对手队名（可留空）"
          value={opponent}
          onInput={({ currentTarget }) => setOpponent(currentTarget.value)}
        />
      </label>
      <div class="entry-line entry-wrapping">
        <DatePicker kind="date" label="比赛日期" value={date} onPick={day.pick}>
          {`比赛日期 ${date}`}
        </DatePicker>
        <div class="m-row">
          <ChoiceChips options={KINDS} chosen={kind} onChoose={setKind} />
        </div>
      </div>
      <Button busy={creating} onPress={() => onCreate({ opponent, date: day.date.peek(), kind })}>
        {creating ? '创建中…' : '创建并进入比赛'}
      </Button>
    </section>
  )
}

function MatchList({ matches, onOpen }: { matches: Load<MatchRecord[]>; onOpen: (id: string) => void }) {
  const { value: list, loading, error } = matches
  // The wait shows only while there is no list yet; during a reload the old one stays in place.
  if (!list && loading) return <Wait>读取比赛…</Wait>
  // With an error the notice above already says what failed, so nothing is repeated here.
  if (!list) return error ? null : <p class="m-muted">比赛列表读取失败，请点重试。</p>
  if (list.length === 0) return <p class="m-muted">还没有比赛，先新建一场教学赛。</p>
  return (
    <div class="m-lanes">
      {list.map(({ id, teamAName, teamBName, date = '', status, displayScoreA, displayScoreB }) => (
        <ListRow
          key={id}
          title={`${teamAName || '本校队'} vs ${teamBName || '对手'}`}
          note={`${date}${status === 'ended' ? ' · 已结束' : ''}`}
          onPress={() => onOpen(id)}
        >
          <span class="m-num">{`${displayScoreA ?? '-'}:${displayScoreB ?? '-'}`}</span>
        </ListRow>
      ))}
    </div>
  )
}
