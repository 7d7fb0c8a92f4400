/*
 * Draws the top bar in two forms: on a local tab with the team slot and the row of tabs, on a
 * sub-page as a compact bar. Both have a way back, whose meaning depends on the place. Until the
 * place is ready that button leads out of the application, and the row of tabs is not drawn.
 */
import { isLocalTab, returnLabel, TRAINING_LOCAL_TABS, tabOf } from '../../routes/local-tabs.ts'
import { shellTitle } from '../../routes/shell-titles.ts'
import { TeamBarPlaceholder, TeamContextBar } from '../../widgets/team/context-bar.tsx'
import { useHeaderHeight } from '../header-height.ts'
import type { Moves } from './moves.ts'
import type { Place } from './place.ts'

interface Props {
  place: Place
  moves: Moves
}

export function Header({ place, moves }: Props) {
  const header = useHeaderHeight()
  const { title, subtitle } = shellTitle(place.path.value)
  const onTab = isLocalTab(place.path.value)
  return (
    <header
      class={`training-header ${onTab ? 'training-header-main' : 'training-header-compact'}`}
      ref={header}
    >
      <WayBack place={place} moves={moves} />
      <h1>
        {title}
        <small>{subtitle}</small>
      </h1>
      {/* Hidden rather than taken down: it would read the roster anew after every sub-page, also out of reach. */}
      <div class="training-team-slot" hidden={!onTab}>
        {place.active.value ? <TeamContextBar integratedHeader /> : <TeamBarPlaceholder />}
      </div>
      {onTab && place.ready.value && <LocalTabs place={place} moves={moves} />}
    </header>
  )
}

/**
 * On a sub-page of a ready place the button names the match or tab that it returns to, and a press
 * does nothing unless the place is active. In all other cases it leaves, so a sub-page that is not
 * ready yet still has a way out.
 */
function WayBack({ place, moves }: Props) {
  const ready = place.ready.value
  if (ready && !isLocalTab(place.path.value)) {
    return (
      <button type="button" class="m-link" onClick={() => place.active.value && moves.back()}>
        {`‹ 返回${place.overMatch.value ? '比赛' : returnLabel(place.backTo.value)}`}
      </button>
    )
  }
  return (
    <button
      type="button"
      class={ready ? 'm-link training-exit-workbench h5-training-return' : 'm-link h5-training-return'}
      disabled={moves.leaving.value}
      onClick={() => moves.leave()}
    >
      {ready ? '返回工作台' : '‹ 返回澜跃'}
    </button>
  )
}

/**
 * The tabs stay in sight but disabled while the place is not active, when `go` would do nothing,
 * and while the page is being left.
 */
const LocalTabs = ({ place, moves }: Props) => (
  <nav class="training-local-tabs" aria-label="训练功能">
    {TRAINING_LOCAL_TABS.map(({ label, route }) => {
      const current = route === tabOf(place.path.value)
      return (
        <button
          key={route}
          type="button"
          class={current ? 'training-tab-button on' : 'training-tab-button'}
          aria-current={current ? 'page' : undefined}
          disabled={!place.active.value || moves.leaving.value}
          onClick={() => moves.go(route)}
        >
          {label}
        </button>
      )
    })}
  </nav>
)
