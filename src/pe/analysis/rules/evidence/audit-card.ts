import { escapeText } from '../../../../kit/escape-text.ts'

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

/** The markup of the card that lists who is behind each number, and who was left out. */
export function groupsHtml(kind: Business, groups: readonly AuditGroup[]): string {
  return [
    '<section class="m-card analysis-audit"><h2>核对样本与未纳入记录</h2>',
    '<p>点统计人数可定位到这里，再查看本页原始值。分组只解释当前总评口径，不会改成绩或把缺项计零。</p>',
    ...groups.map((group) => groupHtml(kind, group)),
    '</section>',
  ].join('')
}

function groupHtml(kind: Business, { key, label, note, rows }: AuditGroup): string {
  const listed = rows.slice(0, LISTED).map((row) => rowHtml(kind, row))
  return [
    `<details id="${kind}-audit-${key}"><summary>${escapeText(label)} ${rows.length} 条</summary>`,
    `<p>${escapeText(note)}</p>`,
    rows.length > 0 ? `<ul class="analysis-audit-rows">${listed.join('')}</ul>` : '<p>当前没有此类记录。</p>',
    rows.length > LISTED
      ? `<p>共 ${rows.length} 条，先列前 80 条；可按班级筛选或使用“查一个学生”继续定位。</p>`
      : '',
    '</details>',
  ].join('')
}

function rowHtml(kind: Business, { name, selectable, index }: AuditGroup['rows'][number]): string {
  const way = selectable
    ? `<button type="button" data-analysis-record="${kind}:${index}">本页核对原始值</button>`
    : '<small>身份待核对，请先查原记录</small>'
  return `<li><span>${escapeText(name || '姓名未提供')}</span>${way}</li>`
}
