/*
 * Lays out the workbench from pieces that all receive the same home context and read its signals
 * themselves. The class card and the quick tools are defined here, the other sections elsewhere.
 * Buttons change nothing locally: they call the context to switch tab, choose a class or open a
 * scene. The queue is mounted only while the home panel is showing.
 */
import { BrandMark } from '../../../../../kit/ui/brand-mark.tsx'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { IconName } from '../../../../../kit/ui/icon-names.ts'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { classLabel } from '../../../score-entry/class-scope/score-classes.ts'
import type { HomeContext, HomePiece } from '../context.ts'
import { TodayLessons } from '../lessons/today.tsx'
import { QueuePlace } from '../queue/place.tsx'
import { Greeting } from './greeting.tsx'
import { TodayTodos } from './today-todos.tsx'

/** What a lesson on the yard mostly needs. */
const quickScenes: readonly { id: string; title: string; icon: IconName }[] = [
  { id: 'go-rollcall', title: '点名签到', icon: 'how_to_reg' },
  { id: 'go-fitness', title: '体质健康', icon: 'favorite_border' },
  { id: 'go-points', title: '积分记录', icon: 'star_border' },
  { id: 'go-snap', title: '随手拍', icon: 'photo_camera' },
]

/** 工作台: what the day brings, and the tools that are needed on the yard. */
export const Workbench: HomePiece = ({ home }) => (
  <>
    <header class="m-row">
      <BrandMark />
      <b class="m-grow">
        澜跃 <span class="m-muted">工作台</span>
      </b>
      <TextButton onPress={() => home.setTab('me')}>我的账号 ›</TextButton>
    </header>
    <TodayLessons home={home} />
    <Greeting home={home} />
    {home.panel.value === 'home' && <QueuePlace home={home} />}
    <CurrentClass home={home} />
    <QuickScenes home={home} />
    <TodayTodos home={home} />
    <Button look="ghost" onPress={() => home.setTab('tools')}>
      查看全部工具 →
    </Button>
    <p class="m-muted home-close">把时间留给课堂，把记录交给澜跃。</p>
  </>
)

/**
 * Tells a teacher without a selected class what to do next. A local roster is tested first, so its
 * hint wins even when classes exist; otherwise the answer depends on whether there is a class to
 * choose from.
 */
function wayToClass({ classes, config }: HomeContext): string {
  if (config.__local) return '可在“我的”管理手机名单'
  return classes.length > 0 ? '请点“切换班级”，选一个班级' : '请先在电脑端保存班级名单'
}

/**
 * Defined after `Workbench`, which is fine because the name is looked up only when the workbench
 * renders.
 */
const CurrentClass: HomePiece = ({ home }) => {
  const { classes, selected } = home
  // Empty until a class is chosen; the head count is then left out and the hint from `wayToClass`
  // appears instead.
  const entry = selected.value
  return (
    <section class="m-lanes home-class-card">
      <div>
        <span class="m-grow">
          <small>当前班级{entry && ` · ${entry.students.length} 人`}</small>
          <b>{entry ? classLabel(entry, classes) : '尚未选择班级'}</b>
          {!entry && <small>{wayToClass(home)}</small>}
        </span>
      </div>
      <button type="button" onClick={home.chooseClass}>
        切换班级 ⇄
      </button>
      <button type="button" onClick={() => home.setTab('register')}>
        进入课堂 →
      </button>
    </section>
  )
}

const QuickScenes: HomePiece = ({ home }) => {
  // Hiding a scene takes its button away and keeps the order of the rest: with `go-fitness`
  // hidden, roll call, points and snapshots remain. Reading the signal here redraws the section
  // when the choice changes.
  const shown = quickScenes.filter(({ id }) => !home.scenes.hidden.value.includes(id))
  return (
    <section class="m-block">
      <SectionHead title="今天先做">
        <span class="m-muted">到场即用的课堂工具</span>
      </SectionHead>
      <div class="m-lanes home-quick">
        {shown.map(({ id, title, icon }) => (
          <button key={id} type="button" onClick={() => home.openScene(id)}>
            <Icon name={icon} />
            {title}
          </button>
        ))}
      </div>
    </section>
  )
}
