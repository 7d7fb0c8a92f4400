import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { pageLink } from '../page-link.ts'
import { explainScope, type ScopeContext } from './explain.ts'
import type { ClassScope, SwitchTarget } from './resolve.ts'

const MOST_TARGETS = 6

export interface ScopeCardOptions {
  /** The page that opens for another class, such as `rollcall`. */
  page: string
  /** Goes along in every link when it is not empty. */
  token?: string | undefined
  /** Where the way back leads instead of the class tab. */
  back?: string | undefined
  targets?: readonly SwitchTarget[] | undefined
  extra?: readonly { label: string; href: string }[] | undefined
}

export interface ScopeCardProps extends ScopeCardOptions {
  scope: ClassScope | null | undefined
  context: ScopeContext
}

/** Stands in the page's place when its records would belong to no PE class: why, and every way on. */
export function ScopeCard({ scope, context, page, token, back, targets = [], extra = [] }: ScopeCardProps) {
  const { kind, title, reason, next } = explainScope(scope, context)
  const home = { tab: 'class', c: context.className, cid: context.classId, t: token }
  return (
    <div data-scope-kind={kind}>
      <BlockedState title={title}>
        <p>原因：{reason}</p>
        <p>下一步：{next}</p>
        {kind !== 'removed' &&
          targets.slice(0, MOST_TARGETS).map(({ name, classId, peClassId }, at) => (
            <Button
              key={`${peClassId}|${classId}|${name}`}
              look={at === 0 && kind !== 'local' ? 'main' : 'ghost'}
              href={pageLink(page, { c: name, cid: classId, pcid: peClassId, t: token })}
            >
              改用 {name} ›
            </Button>
          ))}
        {kind === 'local' && <Button href={pageLink('connection', { t: token })}>连接电脑</Button>}
        {kind !== 'local' && kind !== 'noclass' && (
          <button type="button" class="m-btn ghost" data-act="refresh-scope">
            刷新名单
          </button>
        )}
        {extra.map(({ label, href }) => (
          <Button key={href} look="ghost" href={href}>
            {label} ›
          </Button>
        ))}
        <Button look="ghost" href={back || pageLink('index', home)}>
          返回课堂
        </Button>
      </BlockedState>
    </div>
  )
}
