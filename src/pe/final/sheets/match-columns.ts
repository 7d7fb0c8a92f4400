import { fieldsOf, listOf, trimmed } from '../../../kit/plain-data.ts'
import { normName } from './name-key.ts'

const RESULT_SUFFIX = /(原始成绩|原始|成绩|分数|得分|等第|等级)$/

/** The name of the item that each header belongs to; headers of no item are left out. */
export function matchItemColumns(headers: unknown, items: unknown): Record<string, string> {
  const names = listOf(items).map((item) => trimmed(fieldsOf(item)['name']))
  return Object.fromEntries(
    listOf(headers).flatMap((header) => {
      const name = itemOf(normName(header).replace(RESULT_SUFFIX, ''), names)
      return name ? [[String(header), name]] : []
    }),
  )
}

/** A whole name goes before a part of one, or the column 50米x8往返跑 would land on 50米. */
function itemOf(subject: string, names: readonly string[]): string | undefined {
  if (!withoutSex(subject)) return undefined
  const pieces = subject.split(/[/／、,，和]/).filter(Boolean)
  const fragments = (pieces.length > 0 ? pieces : [subject]).map(withoutSex).filter(Boolean)
  return (
    names.find((name) => normName(name) === subject) ??
    names.find((name) => withoutSex(name) === withoutSex(subject)) ??
    names.find((name) => fragments.some((fragment) => overlaps(fragment, withoutSex(name))))
  )
}

function overlaps(fragment: string, key: string): boolean {
  return fragment === key || (key.length >= 2 && (key.includes(fragment) || fragment.includes(key)))
}

function withoutSex(name: string): string {
  return normName(name).replace(/[男女][子生]/g, '')
}
