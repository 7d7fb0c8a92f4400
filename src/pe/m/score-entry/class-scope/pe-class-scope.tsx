import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish, published } from '../../../../kit/publish.ts'
import { markup } from '../../../../kit/ui/markup.ts'
import { ScopeCard, type ScopeCardOptions } from './card.tsx'
import { blockedMessage, explainScope, type ScopeContext } from './explain.ts'
import { bindRefresh } from './refresh.ts'
import { type ClassScope, resolveScope, switchTargets } from './resolve.ts'

/** What is used of the hub, where the page has one. */
interface ScopeHub {
  navigationToken(given?: string): string
  getConfig(force?: boolean): Promise<unknown>
}

const hub = () => published<ScopeHub>('MHUB')

/** Decides whether a class is one of the computer's PE classes, and tells the teacher what to do when not. */
export const PEClassScope = publish('PEClassScope', {
  version: '1.1.0',
  resolve: resolveScope,
  explain: explainScope,
  blockedMessage,
  switchTargets,
  cardHtml(scope: ClassScope | null | undefined, context: ScopeContext, options: ScopeCardOptions): string {
    const token = hub()?.navigationToken(options.token ?? '') ?? options.token
    return markup(<ScopeCard scope={scope} context={context} {...options} token={token} />)
  },
  /** Makes the card's refresh button read the computer's classes and open the page anew. */
  bindRefresh(root: ParentNode): void {
    const reader = hub()
    bindRefresh(root, reader && (() => reader.getConfig(true)), () => browserEnv().page.reload())
  },
})
