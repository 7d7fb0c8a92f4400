import { useEffect, useMemo, useRef } from 'preact/hooks'
import { Notice } from '../../../kit/ui/status/notice.tsx'
import type { MHub } from '../hub/mhub-api.ts'
import type { HubConfig } from '../hub/records.ts'
import { type ClassRoster, readClassAddress, unassignedNotice } from '../recording/class/roster.ts'
import { PageFrame, type PageFrameProps } from '../recording/start-page.tsx'
import {
  type BlockedKind,
  type CurrentClass,
  classEntries,
} from '../score-entry/class-scope/score-classes.ts'
import { PE_SCORE_INPUT } from '../score-entry/input/score-input.ts'
import { PE_PINYIN } from '../score-entry/pinyin/pinyin.ts'
import { PE_SCORE_ENTRY, SelectionBar } from '../score-entry/score-entry.tsx'
import type { SelectionBarOptions } from '../score-entry/selection/bar.tsx'
import { blockedSpec, type EmptyStateAction, TASK_BLOCKED } from '../score-entry/selection/blocked.ts'
import { EmptyStateCard } from '../score-entry/selection/card.tsx'
import { PE_CONFIG_REFRESH } from '../shell/config-refresh/config-refresh.tsx'
import type { ScoreDomain } from './opening.ts'
import { TimingLeftHere } from './run/left-here.tsx'

/** What a score page was opened for. Every piece of its frame is handed this. */
export interface ScorePlace {
  domain: ScoreDomain
  hub: MHub
  config: HubConfig
  address: URL
  /** Once the class is certain. */
  roster?: ClassRoster | undefined
  /** A task of the computer decides on the class. */
  underTask?: boolean | undefined
  /** Without one, as on a blocked card, nothing holds the teacher. */
  guard?: LeaveGuard | undefined
}

/** The one guard of all ways off the page. */
export interface LeaveGuard {
  /** Why the page may neither turn to another class nor open anew with a new roster; empty when it may. */
  refusal(): string
  /** Something on the screen is no score yet, typed or timed (`isRoundLeftBehind`): the way back asks first. */
  hasInput(): boolean
  /** What stands on the screen is in the draft: only then the way back lets go of it. */
  isKept(): boolean
}

interface FrameProps extends Pick<PageFrameProps, 'actions' | 'foot' | 'children'> {
  place: ScorePlace
  /** Asks the computer for news of the roster at once, not only after a minute. */
  checkNow?: boolean | undefined
}

/**
 * Header and queue bar around a score page, with the notices of unassigned students and of a changed configuration.
 * Draw it once, around whichever screen the page shows.
 */
export function ScoreFrame({ place, checkNow, actions, foot, children }: FrameProps) {
  const { domain, hub, config, address, roster } = place
  const guard = useRef(place.guard)
  guard.current = place.guard
  useEffect(() => {
    PE_SCORE_INPUT.guardReturn(
      () => guard.current?.hasInput() ?? false,
      () => guard.current?.isKept() ?? true,
    )
    // Students are searched by their initials on the playground too.
    PE_PINYIN.load().catch(() => undefined)
    return PE_CONFIG_REFRESH.mount(config, { hub, checkNow, guard: () => guard.current?.refusal() ?? '' })
      .destroy
  }, [config, hub, checkNow])
  const unassigned = roster && unassignedNotice(roster)
  return (
    <PageFrame
      page={domain}
      title={PE_SCORE_ENTRY.titleOf(domain)}
      address={address}
      token={hub.navigationToken()}
      actions={actions}
      foot={foot}
    >
      {unassigned && <Notice tone="warn">{unassigned}</Notice>}
      {children}
    </PageFrame>
  )
}

type BarProps = Omit<SelectionBarOptions, 'domain' | 'entries' | 'current' | 'lockClass' | 'localMode'>

/** The class with the way to another one, and whatever the page adds: its projects, its batch. */
export function ClassBar({ place, ...bar }: BarProps & { place: ScorePlace }) {
  const { domain, config, underTask, guard } = place
  const entries = useMemo(() => classEntries(config), [config])
  return (
    <SelectionBar
      {...bar}
      domain={domain}
      entries={entries}
      current={currentClass(place)}
      lockClass={underTask}
      localMode={config.__local === true}
      guard={guard?.refusal}
    />
  )
}

interface ClassBlockedProps extends Pick<BarProps, 'classNote'> {
  place: ScorePlace
  kind: BlockedKind
  /** Ways out that stand before the usual ones. */
  first?: readonly EmptyStateAction[] | undefined
}

/**
 * In a `ScoreFrame`, in place of the work: why there is no class to work with. A card of the page's own is a
 * `ClassBar` and an `EmptyStateCard` in the same way.
 */
export function ClassBlocked({ place, kind, first = [], classNote }: ClassBlockedProps) {
  const { domain, hub, config } = place
  const card = blockedSpec(kind, {
    current: currentClass(place),
    token: hub.navigationToken(),
    entries: classEntries(config),
    localMode: config.__local === true,
    verb: domain === 'fitness' ? '测试' : '登记',
  })
  return (
    <>
      <ClassBar place={place} step="class" classNote={classNote} />
      <TimingLeftHere />
      <EmptyStateCard {...card} actions={[...first, ...card.actions]} />
    </>
  )
}

/** The whole page, frame and all, when its task cannot be gone on with. Drafts and records stay as they are. */
export function TaskBlocked({ place: { domain, hub, address } }: { place: ScorePlace }) {
  useEffect(() => hub.showState('任务待核对', 'warn'), [hub])
  return (
    <PageFrame page={domain} title="成绩登记" address={address} token={hub.navigationToken()}>
      <TimingLeftHere />
      <EmptyStateCard {...TASK_BLOCKED} />
    </PageFrame>
  )
}

function currentClass({ roster, address }: ScorePlace): CurrentClass {
  const asked = readClassAddress(address)
  return { name: roster?.className ?? asked.className, id: roster?.classId || asked.classId }
}
