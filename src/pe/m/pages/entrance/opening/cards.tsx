/*
 * Turns each reason for having no exam into a page. A blocked task gets its own view and a blocked
 * class gets a card inside the score frame, both returned early. A primary class and a missing
 * standard share one layout: class bar, a timing left behind, and a card whose text and first
 * actions depend on the reason. The missing-standard card leads to the region picker through the
 * callback handed in by the page's start.
 */
import { readClassAddress } from '../../../recording/class/roster.ts'
import { homeUrl } from '../../../score-entry/class-scope/links.ts'
import { type ClassEntry, isPrimaryClassName } from '../../../score-entry/class-scope/score-classes.ts'
import type { EmptyStateAction, EmptyStateSpec } from '../../../score-entry/selection/blocked.ts'
import { EmptyStateCard } from '../../../score-entry/selection/card.tsx'
import {
  ClassBar,
  ClassBlocked,
  ScoreFrame,
  type ScorePlace,
  TaskBlocked,
} from '../../../score-page/frame.tsx'
import { TimingLeftHere } from '../../../score-page/run/left-here.tsx'
import type { NoExam } from './exam.ts'
import type { StandardChoice } from './standard-choice.ts'

interface Props {
  place: ScorePlace
  why: NoExam
  changeRegion(choice: StandardChoice): void
}

const NOT_FOR_PRIMARY = '小学没有体育中考'

/**
 * An empty string means that there is nothing to remark about the class.
 */
export const classNote = ({ name }: ClassEntry): string => (isPrimaryClassName(name) ? NOT_FOR_PRIMARY : '')

/** The whole page where nothing can be recorded: why not, and the ways on. */
export function NoExamPage({ place: opened, why, changeRegion }: Props) {
  if (why.state === 'task-blocked') return <TaskBlocked place={opened} />
  // The primary state carries no task field, so it has to be ruled out before the task is read;
  // its underTask is false.
  const place = { ...opened, underTask: why.state !== 'primary' && why.task !== undefined }
  if (why.state === 'class-blocked') {
    return (
      <ScoreFrame place={place}>
        <ClassBlocked place={place} kind={why.kind} classNote={classNote} />
      </ScoreFrame>
    )
  }
  const { className: name, classId: id } = readClassAddress(place.address)
  // These follow the card's own actions: a primary class sees these two, a missing standard sees
  // the region button first and three in all.
  const waysOut: EmptyStateAction[] = [
    { label: '回到课堂', href: homeUrl({ name, id }, place.hub.navigationToken()) },
    { label: '换个班级', action: 'pick-class' },
  ]
  // The early returns leave two states here, which is why the other branch can read the choice.
  const card = why.state === 'primary' ? primaryCard(name) : noStandardCard(why.choice, changeRegion)
  return (
    <ScoreFrame place={place}>
      <ClassBar place={place} step={why.state === 'primary' ? 'class' : 'project'} classNote={classNote} />
      <TimingLeftHere />
      <EmptyStateCard {...card} icon="info" alert={false} actions={[...card.actions, ...waysOut]} />
    </ScoreFrame>
  )
}

function primaryCard(className: string): EmptyStateSpec {
  return {
    kind: 'primary-no-entrance',
    title: NOT_FOR_PRIMARY,
    message: `${className} 是小学班级。体育中考只针对初中毕业年级；小学班请回课堂登记体质健康或期末成绩，要登记中考请在上方切换到初中班级。`,
    actions: [],
  }
}

/**
 * The whole choice goes back to changeRegion, since the picker starts from its standard's region
 * and cohort.
 */
function noStandardCard(choice: StandardChoice, changeRegion: Props['changeRegion']): EmptyStateSpec {
  const { region_name, cohort_year } = choice.standard
  return {
    kind: 'no-standard',
    title: '当前地区还没有内置评分标准',
    message:
      `${region_name} · ${cohort_year} 届：本机没有这届的官方评分表。` +
      '请在电脑端「体育中考 → 标准」选择该地区，或导入教育局官方文件（Excel/PDF/图片都行），保存后手机刷新再登记；' +
      '也可以让电脑端把地区切换到已内置标准的城市。这里不会借用其他地区的标准判分。',
    actions: [{ label: '在手机上换个地区', onPress: () => changeRegion(choice) }],
  }
}
