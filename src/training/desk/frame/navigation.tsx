/*
 * Draws the desk's side menu from the VIEWS table, one button per view in VIEW_KEYS order. The
 * button of the open view carries aria-current, and a click hands its key to openPage from the
 * desk context.
 */
import { Icon } from '../../../kit/ui/icon.tsx'
import { pendingTotal } from '../local-queue.ts'
import { useDesk } from '../use-desk.ts'
import { VIEW_KEYS, VIEWS } from './views.ts'

export function Navigation() {
  const { choices, queue, openPage } = useDesk()
  // The badge on the sync button appears above zero, so an empty queue shows no number at all.
  const pending = pendingTotal(queue)
  return (
    <nav class="desk-nav" aria-label="澜跃训练台">
      <b>
        <Icon name="fitness_center" />
        澜跃训练台
      </b>
      {VIEW_KEYS.map((key) => (
        <button
          key={key}
          type="button"
          aria-current={key === choices.view.value && 'page'}
          onClick={() => openPage(key)}
        >
          <Icon name={VIEWS[key].icon} />
          {VIEWS[key].title}
          {key === 'sync' && pending > 0 && <span class="m-num">{pending}</span>}
        </button>
      ))}
      <small>电脑管理</small>
    </nav>
  )
}
