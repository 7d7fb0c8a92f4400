import { useLayoutEffect } from 'preact/hooks'
import type { HubConfig } from '../../hub/records.ts'
import { SelectionBar } from '../score-entry.tsx'
import { blockedSpec } from '../selection/blocked.ts'
import { EmptyStateCard } from '../selection/card.tsx'
import { ScopeCard } from './card.tsx'
import { PEClassScope } from './pe-class-scope.tsx'
import { type ClassScope, switchTargets } from './resolve.ts'
import { blockedKind, type CurrentClass, classEntries } from './score-classes.ts'

export interface ClassRefusalProps {
  config: HubConfig
  /** What the page's address says. */
  current: CurrentClass
  /** The class is certain, but the computer does not list it among its PE classes. */
  scope?: ClassScope | undefined
  /** The page that opens for another class, such as `rollcall`. */
  page: string
  /** The page in words. */
  label: string
  /** What it does with a class: 登记, 点名. */
  verb: string
  token: string
}

/** Stands in place of a recording page whose class is in doubt: why, and the ways to another one. */
export function ClassRefusal({ config, current, scope, page, label, verb, token }: ClassRefusalProps) {
  useLayoutEffect(() => PEClassScope.bindRefresh(document.body), [])
  if (scope) {
    const context = { className: current.name, classId: current.id, label }
    return (
      <ScopeCard scope={scope} context={context} page={page} token={token} targets={switchTargets(config)} />
    )
  }
  const entries = classEntries(config)
  const kind = blockedKind(config, current.name, current.id, current.name ? 'ambiguous' : 'no-class')
  const localMode = config.__local === true
  return (
    <>
      <SelectionBar domain={page} step="class" entries={entries} current={current} localMode={localMode} />
      <EmptyStateCard {...blockedSpec(kind, { current, token, entries, localMode, verb })} />
    </>
  )
}
