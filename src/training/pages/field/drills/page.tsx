/*
 * Draws the drill library of one sport, from which a coach adds drills to an outline and copies it
 * as text. The chosen sport decides which library is loaded, and that library goes along to the
 * session when drills are restored or copied. The outline itself lives in the session's signals,
 * so changing the sport on screen leaves it as it is. Storing, asking for agreement and the limit
 * on drills are the session's work, not the page's.
 */
import { useLayoutEffect, useMemo, useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import { SPORTS, type SportKey } from '../../../catalogue/sports.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useTraining } from '../../../use-training.ts'
import { PageHead } from '../../../widgets/page-head.tsx'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { SportChips } from '../../../widgets/sport-chips.tsx'
import type { Drill, Library } from './outline.ts'
import { createOutlineSession, readLibrary } from './session.ts'
import './drills.css'

const iconOf = (sport: SportKey) =>
  sport === 'basketball' ? 'sports_basketball' : sport === 'football' ? 'sports_soccer' : 'speed_fill'

export function Drills() {
  useRequireAuth()
  const services = useTraining()
  const scope = useSchoolScope()
  const [picked, pick] = useState<SportKey>()
  const teamSport = services.store.currentTeam.value?.sport
  // The coach's own pick wins, then the team's sport if it is one of `SPORTS`, then basketball.
  // With no pick and a football team it is football; a team sport outside the list gives
  // basketball.
  const sport = picked ?? SPORTS.find((one) => one === teamSport) ?? 'basketball'
  const {
    value: library = [],
    loading,
    error,
    reload,
  } = useLoad(scope, [sport], () => readLibrary(services, sport))
  // A session starts with an empty outline and is tied to one user and school. It has to last
  // across renders, and a new scope needs a new one.
  const session = useMemo(() => createOutlineSession(services, scope), [services, scope])
  // `load` can be passed bare because it does not use `this`, and it returns nothing that would be
  // taken for a cleanup. As a layout effect it runs before the browser paints, so a stored outline
  // does not first flash as empty.
  useLayoutEffect(session.load, [session])
  const count = session.outline.value.items.length
  // Outside a current scope the page does not claim to be waiting, even if the load still says so.
  const waiting = loading && scope.current()

  return (
    <div class="m-main">
      <PageHead label="DRILL LIBRARY" title="训练内容库">
        {count > 0 && <TextButton onPress={session.clear}>清空草稿</TextButton>}
      </PageHead>
      <SportChips sports={SPORTS} chosen={sport} iconOf={iconOf} onChoose={pick} />
      {count === 0 && session.offered.value.length > 0 && (
        <Button look="small ghost" onPress={() => session.restore({ sport, library })}>
          恢复此设备旧提纲（先选择原项目）
        </Button>
      )}
      {error && (
        <RetryStrip onPress={reload}>{`${failureText(error, '内容库加载失败')} · 点此重试`}</RetryStrip>
      )}
      {library.length > 0 && (
        <Categories key={sport} library={library} onAdd={(drill) => session.add(drill, sport)} />
      )}
      {library.length === 0 && waiting && <Wait>加载训练内容…</Wait>}
      {library.length === 0 && !waiting && !error && (
        <EmptyState
          icon="menu_book"
          title="这个项目还没有内容"
          hint="可切换上方项目，或在电脑工作台的训练计划里补充练习；本页会按队伍项目自动读取。"
        />
      )}
      <div class="m-foot">
        <Button onPress={() => session.copy({ sport, library })}>{`复制提纲(${count})`}</Button>
      </div>
    </div>
  )
}

/**
 * Shows at most one category open at a time; pressing the open one closes it. The page keys this
 * component by sport, so another sport mounts it anew.
 */
function Categories({ library, onAdd }: { library: Library; onAdd(drill: Drill): void }) {
  // The first category starts open. This initial value is read on mounting only, which is why the
  // page renders the component only once the library has content.
  const [open, setOpen] = useState(library[0]?.category)
  return (
    <>
      {library.map(({ category, drills }) => (
        <section key={category} class="m-lanes drills-category">
          <button
            type="button"
            aria-expanded={category === open}
            onClick={() => setOpen(category === open ? undefined : category)}
          >
            <b class="m-grow">{category}</b>
            <span class="m-muted">{`${drills.length} 项`}</span>
            <Icon name="expand_more" />
          </button>
          {category === open &&
            drills.map((drill) => <DrillRow key={drill.key} drill={drill} onAdd={onAdd} />)}
        </section>
      ))}
    </>
  )
}

/**
 * One drill with its facts and the button that adds it. Intensity is drawn as three flames, of
 * which those up to its value are lit: 2 lights the first two. The label gives the number in
 * words, since the flames alone say nothing to a screen reader.
 */
const DrillRow = ({ drill, onAdd }: { drill: Drill; onAdd(drill: Drill): void }) => (
  <div>
    <div class="m-grow">
      <b>{drill.name}</b>
      <p>{drill.points}</p>
      <p class="m-muted drills-facts">
        <span>{`${drill.minutes}分钟`}</span>
        <span role="img" aria-label={`强度 ${drill.intensity}`}>
          {[1, 2, 3].map((level) => (
            <span key={level} class={level <= drill.intensity ? 'lit' : undefined}>
              <Icon name="local_fire_department" />
            </span>
          ))}
        </span>
        <span>{drill.group}</span>
      </p>
    </div>
    <button
      type="button"
      class="m-btn small"
      aria-label={`加入提纲：${drill.name}`}
      onClick={() => onAdd(drill)}
    >
      <Icon name="add" />
    </button>
  </div>
)
