/*
 * Checks where the back link of a page leads and what is stripped from its title.
 */
import { expect, test } from 'vitest'
import { backLink, plainTitle } from './page-frame.tsx'

/**
 * The `cid` is read as `c&1` and must be escaped again, or its ampersand would split the link's
 * query.
 */
const CLASS_PAGE = new URL('http://192.168.1.20:8765/m/points.html?c=五(1)班&cid=c%261&t=abc')

test.each([
  ['points', 'abc', './index.html?tab=class&c=%E4%BA%94(1)%E7%8F%AD&cid=c%261&t=abc', '返回课堂'],
  ['team', 'abc', './index.html?tab=training&t=abc', '返回训练'],
  ['todo', '', './index.html?tab=home', '返回工作台'],
  ['records', '', './index.html?tab=me', '返回我的'],
  ['constructor', '', './index.html?tab=me', '返回我的'],
])('%s leads back to its tab', (active, token, href, label) => {
  expect(backLink(active, CLASS_PAGE, token)).toEqual({ href, label })
})

// Signs go only from the beginning, so a title made of nothing else becomes empty.
test.each([
  ['\u{1F3C3} 课堂点名', '课堂点名'],
  ['\u2192\uFE0F\u200D ', ''],
  ['50米跑 \u{1F3C3}', '50米跑 \u{1F3C3}'],
])('%j is shown as %j', (title, plain) => {
  expect(plainTitle(title)).toBe(plain)
})
