import type { ComponentChildren, FunctionComponent, VNode } from 'preact'
import type { Fields } from '../plain-data.ts'
import { escapeText } from '../text/escape-text.ts'

const VOID = new Set(['br', 'hr', 'img', 'input'])

/**
 * What a component draws, as HTML text, for callers that put markup together. Only for components that
 * neither keep state nor answer presses; every text in them is escaped.
 */
export function markup(node: ComponentChildren): string {
  if (node === null || node === undefined || typeof node === 'boolean') return ''
  if (Array.isArray(node)) return node.map(markup).join('')
  if (typeof node !== 'object') return escapeText(node)
  const { type, props } = node as VNode<Fields>
  if (typeof type === 'function') return markup((type as FunctionComponent<typeof props>)(props))
  const open = `<${type}${Object.entries(props).map(attribute).join('')}>`
  return VOID.has(type) ? open : `${open}${markup(props.children)}</${type}>`
}

function attribute([name, value]: [string, unknown]): string {
  if (name === 'children' || name === 'key' || name === 'ref' || typeof value === 'function') return ''
  if (value === null || value === undefined) return ''
  if (typeof value === 'boolean' && !/^(?:aria|data)-/.test(name)) return value ? ` ${name}` : ''
  return ` ${name}="${escapeText(value)}"`
}
