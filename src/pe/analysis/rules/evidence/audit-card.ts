import { escapeText } from '../../../../kit/text/escape-text.ts'

export type Business = 'fitness' | 'final' | 'entrance' | 'team'

/** The records behind one key number. */
export interface AuditGroup {
  /** Letters, digits, hyphens and underscores: it becomes part of an anchor. */
  key: string
  label: string
  note: string
  /** `index`: the record's position in the page's list. `selectable`: its raw values can be shown. */
  rows: readonly { name?: string | null | undefined; selectable: boolean; index: number }[]
}

const LISTED = 80

export const groupAnchor = (kind: Business, key: string): string => `${kind}-audit-${key}`

/** The markup of the card that lists who is behind each number, and who was left out. */
export function groupsHtml(kind: Business, groups: readonly AuditGroup[]): string {
  return cardHtml(kind, groups, (group) => groupBodyHtml(kind, group))
}

/** The card with only the groups' summaries, for a page that adds each body when it is unfolded. */
export function foldedGroupsHtml(kind: Business, groups: readonly AuditGroup[]): string {
  return cardHtml(kind, groups, () => '')
}

function cardHtml(
  kind: Business,
  groups: readonly AuditGroup[],
  bodyOf: (group: AuditGroup) => string,
): string {
  const partOf = (group: AuditGroup) =>
    `<details id="${groupAnchor(kind, group.key)}"><summary>${escapeText(group.label)} ${group.rows.length} 条</summary>${bodyOf(group)}</details>`
  return [
    '<section class="m-card analysis-audit"><h2>核对样本与未纳入记录</h2>',
    '<p>点统计人数可定位到这里，再查看本页原始值。分组只解释当前总评口径，不会改成绩或把缺项计零。</p>',
    ...groups.map(partOf),
    '</section>',
  ].join('')
}

/** What stands under a group's summary. */
export function groupBodyHtml(kind: Business, { note, rows }: AuditGroup): string {
  const listed = rows.slice(0, LISTED).map((row) => rowHtml(kind, row))
  return [
    `<p>${escapeText(note)}</p>`,
    rows.length > 0 ? `<ul class="analysis-audit-rows">${listed.join('')}</ul>` : '<p>当前没有此类记录。</p>',
    rows.length > LISTED
      ? `<p>共 ${rows.length} 条，先列前 80 条；可按班级筛选或使用“查一个学生”继续定位。</p>`
      : '',
  ].join('')
}

function rowHtml(kind: Business, { name, selectable, index }: AuditGroup['rows'][number]): string {
  const way = selectable
    ? `<button type="button" data-analysis-record="${kind}:${index}">本页核对原始值</button>`
    : '<small>身份待核对，请先查原记录</small>'
  return `<li><span>${escapeText(name || '姓名未提供')}</span>${way}</li>`
}
