/*
 * Shows the matches of one sport and kind, with the form for a new one above them and the league
 * table and season figures below. The chosen sport and kind go into `useMatches`, whose book
 * supplies the lists and the writes that the cards and the form call. Creating a match closes the
 * form and opens the detail page of the new one. The form's text is held here, so it outlives a
 * closed form until the scope's identity changes.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import type { MatchKind } from '../../../api/endpoints/matches.ts'
import { SPORTS, type SportKey } from '../../../catalogue/sports.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useTraining } from '../../../use-training.ts'
import { PageHead } from '../../../widgets/page-head.tsx'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { Skeleton } from '../../../widgets/skeleton.tsx'
import { SportChips } from '../../../widgets/sport-chips.tsx'
import { Switch } from '../../../widgets/switch.tsx'
import { CreateForm } from './create-form.tsx'
import { EMPTY_FORM, type MatchForm } from './entries.ts'
import { MatchCard } from './match-card.tsx'
import { LeagueTable, Season } from './season.tsx'
import { useMatches } from './use-matches.ts'
import './matches.css'

/**
 * The keys are the values of `MatchKind` passed to `useMatches`, and they also pick the text in
 * `NO_MATCHES`.
 */
const KINDS = [
  { key: 'scrimmage', label: '队内教学赛' },
  { key: 'official', label: '正式比赛' },
] as const

const NO_MATCHES = {
  scrimmage: {
    title: '还没有教学赛记录',
    hint: '队内教学赛实时记分、技术统计与上场时间\n点右上角「+」开一场',
  },
  official: {
    title: '还没有正式比赛记录',
    hint: '登记对外校比赛：实时记分、赛后录比分进战绩榜\n点右上角「+」开始',
  },
}

export function Matches() {
  useRequireAuth()
  const { store, overlays, navigation } = useTraining()
  const scope = useSchoolScope()
  const [sport, setSport] = useSport()
  const [kind, setKind] = useState<MatchKind>('scrimmage')
  const [form, setForm] = useState(EMPTY_FORM)
  const [formOpen, setFormOpen] = useState(false)
  const book = useMatches(scope, sport, kind)
  // An undefined `matches` means nothing has been loaded, which shows the retry strip or the
  // skeleton; an empty list shows the empty state instead. The error may come from the season's
  // read alone, so the strip is shown only when the matches themselves are absent.
  const { value: matches, error, reload } = book.list
  // The id is encoded because it is placed in a query string, where a character such as & would
  // otherwise cut it short.
  const open = (id: string) =>
    navigation.navigateTraining(`/packages/matches/detail?id=${encodeURIComponent(id)}`)

  // `void` keeps the effect from returning the result of the fetch, which Preact would take for a
  // cleanup function. Without a current scope no teams are asked for.
  useLayoutEffect(() => void (scope.current() && store.fetchTeams()), [store, scope])
  // A half-filled form belongs to the identity it was typed under, so a change of identity closes
  // and empties it.
  useLayoutEffect(() => {
    setFormOpen(false)
    setForm(EMPTY_FORM)
  }, [scope.identity])

  async function create(filled: MatchForm): Promise<void> {
    const id = await book.create(filled)
    // No id means that the match was not created. The form then stays open with its text, ready
    // for another try.
    if (!id) return
    setFormOpen(false)
    await open(id)
  }

  return (
    <div class="m-main matches">
      <PageHead label="BOX SCORE" title="对抗赛">
        <button
          type="button"
          class="m-btn small matches-round"
          aria-label="新建比赛"
          onClick={() => (scope.current() ? setFormOpen(true) : overlays.toast('正在恢复账号，请稍候'))}
        >
          <Icon name="add" />
        </button>
      </PageHead>
      <SportChips sports={SPORTS} chosen={sport} onChoose={setSport} />
      <Switch options={KINDS} chosen={kind} onChoose={setKind} />
      {formOpen && (
        <CreateForm
          sport={sport}
          kind={kind}
          form={form}
          creating={book.creating}
          onChange={setForm}
          onCreate={create}
          onCancel={() => setFormOpen(false)}
        />
      )}
      {!matches &&
        (error ? <RetryStrip onPress={reload}>比赛记录未取得，点此重试</RetryStrip> : <Skeleton rows={2} />)}
      {matches?.length === 0 && <EmptyState icon="sports" {...NO_MATCHES[kind]} />}
      {matches?.map((match) => (
        <MatchCard key={match.id} match={match} book={book} onOpen={() => open(match.id)} />
      ))}
      <LeagueTable leagues={book.leagues} />
      <Season sport={sport} players={book.players} />
    </div>
  )
}

/** Each new current team brings its sport. */
function useSport() {
  const team = useTraining().store.currentTeam.value
  const teamSport = SPORTS.find((one) => one === team?.sport)
  // The fallback covers a first render without a team, or with a team whose sport is not in
  // `SPORTS`.
  const [sport, setSport] = useState<SportKey>(teamSport ?? 'basketball')
  // The dependencies are the team and its sport, not the chosen sport, so a chip pressed by hand
  // holds until the team changes. A team without a known sport leaves the choice as it was.
  useLayoutEffect(() => teamSport && setSport(teamSport), [team?.id, teamSport])
  return [sport, setSport] as const
}
