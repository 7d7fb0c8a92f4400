/*
 * Renders the selection bar and the empty-state card to text and checks the markup: that names
 * cannot become tags or break out of attributes, and which title and actions each blocked state
 * offers.
 */
import { expect, test } from 'vitest'
import { markup } from '../../../../kit/ui/markup.ts'
import { SelectionBarView } from './bar.tsx'
import { blockedSpec } from './blocked.ts'
import { EmptyStateCard } from './card.tsx'

test('names are drawn as text, whatever signs they hold', () => {
  const name = '<img src=x>"1\'班'
  const html = markup(
    <SelectionBarView
      domain="entrance"
      entries={[{ id: 'k"1', name, count: 45 }]}
      current={{ id: 'k"1', name }}
      classNote={() => '<i>'}
      lockClass
      projects={{ chips: [{ label: '<b>跳绳</b>', on: true, attrs: { 'data-i': '"0"' } }] }}
    />,
  )
  expect(html).not.toMatch(/<img|<b>跳绳|<i>/)
  expect(html).toContain('data-i="&quot;0&quot;"')
  // encodeURIComponent turns the angle brackets and the double quote into percent codes but leaves
  // the apostrophe, which the markup then has to escape.
  expect(html).toContain(`data-c="${encodeURIComponent(name).replace("'", '&#39;')}" data-cid="k&quot;1"`)
  expect(html).toMatch(/id="se-class-btn" disabled.*电脑任务锁定/)
})

const entries = [{ id: 'k1', name: '一班', count: 1 }]

// For 'no-class', a missing list is treated like one with classes; only an empty list changes the
// title and the actions.
test.each([
  ['no-class', { entries }, '还没有选择班级', '去选班级 返回课堂'],
  ['no-class', {}, '还没有选择班级', '去选班级 返回课堂'],
  ['no-class', { entries: [] }, '还没有可用的班级名单', '去连接电脑 在手机导入班级名单 返回课堂'],
  [
    'unavailable-class',
    { entries: [], localMode: true },
    '当前班级不可用，请重新选班级',
    '在手机导入班级名单 去连接电脑 返回课堂',
  ],
  ['ambiguous', { entries: [] }, '同名班级需要重新选择班级', '在手机导入班级名单 返回课堂'],
  ['no-roster', { entries }, '请先选好班级和名单', '去连接电脑 在手机导入班级名单 返回课堂 去选班级'],
  ['no-roster', { entries, localMode: true }, '请先选好班级和名单', '在手机导入班级名单 返回课堂'],
])('%s with %j: %s', (kind, options, title, actions) => {
  const html = markup(<EmptyStateCard {...blockedSpec(kind, options)} />)
  expect(html).toContain(`<h2>${title}</h2>`)
  // Joins the labels in the order drawn, so the order of the actions is tested too.
  expect([...html.matchAll(/<(?:a|button)[^>]*>([^<]+)/g)].map(([, label]) => label).join(' ')).toBe(actions)
})
