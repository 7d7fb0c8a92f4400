/*
 * Checks how a reference to a class is resolved against the config, which classes are offered
 * instead, and what the blocked card says and links to. Everything is reached through
 * `PEClassScope`. The card is examined as an HTML string, so escaped characters appear in the
 * expected texts.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { PEClassScope } from './pe-class-scope.tsx'

const { resolve, explain, switchTargets, cardHtml, blockedMessage } = PEClassScope

/**
 * The rows are chosen to clash: r2 belongs to two PE classes, one id is a number, 'both' is listed
 * as present and as removed, and one row is null.
 */
const config = {
  peClasses: [
    { peClassId: 'p1', rosterClassId: 'r1', name: '初一(1)班' },
    { peClassId: 'p2', rosterClassId: 'r2', name: '初一(2)班' },
    { peClassId: 'p3', rosterClassId: 'r2', name: '初一(2)班 提高组' },
    { peClassId: 7, rosterClassId: 'r7', name: '初一(7)班' },
    { peClassId: 'both', rosterClassId: 'r8', name: '初一(8)班' },
    null,
  ],
  removedPeClasses: [
    { peClassId: 'old', rosterClassId: 'r9', name: '初一(9)班' },
    { peClassId: 'both', rosterClassId: 'r8', name: '初一(8)班' },
  ],
}

// The roster id r2 fits p2 and p3, so it is ambiguous until p3 is named. Ids that contradict each
// other are ambiguous too but keep the given PE id, and a name alone is not enough even when it
// fits one class.
it.each([
  [{ rosterClassId: 'r1' }, 'active', 'p1'],
  [{ rosterClassId: 'r2' }, 'ambiguous', ''],
  [{ rosterClassId: 'r2', peClassId: 'p3' }, 'active', 'p3'],
  [{ peClassId: '7' }, 'active', '7'],
  [{ peClassId: 'p1', rosterClassId: 'r2' }, 'ambiguous', 'p1'],
  [{ peClassId: 'both' }, 'ambiguous', 'both'],
  [{ rosterClassId: 'r9' }, 'removed', 'old'],
  [{ className: '初一(1)班' }, 'ambiguous', ''],
])('%j is %s', (reference, state, peClassId) => {
  expect(resolve(config, reference)).toMatchObject({ state, peClassId })
})

it('knows no class before the computer has sent any', () => {
  expect(resolve({ peClasses: 'soon' }, { rosterClassId: 'r1', name: '初一(1)班' })).toEqual({
    state: 'unknown',
    peClassId: '',
    rosterClassId: 'r1',
    name: '初一(1)班',
  })
  expect(resolve(null, null).state).toBe('unknown')
})

it('offers each class once', () => {
  const rows = [
    ...config.peClasses,
    { peClassId: 'p1', rosterClassId: 'r1', name: 'again' },
    { rosterClassId: 'r5', name: '五班' },
    { rosterClassId: 'r5', name: '五班' },
    { name: '没有编号' },
  ]
  // Ten rows give six names. The second p1 and the second r5 fall away, as do the null and the row
  // without ids, while p2 and p3 both stay although they share r2.
  expect(switchTargets({ peClasses: rows }).map(({ name }) => name)).toEqual([
    '初一(1)班',
    '初一(2)班',
    '初一(2)班 提高组',
    '初一(7)班',
    '初一(8)班',
    '五班',
  ])
})

describe('the card', () => {
  // Seven targets are passed so that the limit of six shows, and the names and the token contain
  // characters that need escaping.
  const card = (state: 'removed' | 'unknown' | 'ambiguous', context = {}) =>
    cardHtml(
      { state, peClassId: '', rosterClassId: '', name: '' },
      { className: '初一(3)班', classId: 'r3', label: '点名签到', ...context },
      {
        page: 'rollcall',
        token: 'k&1',
        targets: Array.from({ length: 7 }, (_, at) => ({
          name: `${at}<班>`,
          classId: `r${at}`,
          peClassId: '',
        })),
      },
    )
  const actions = (html: string) =>
    [...html.matchAll(/<(?:a|button)[^>]*>([^<]+)/g)].map(([, label]) => label)

  afterEach(() => vi.unstubAllGlobals())

  // The middle cases fix the order of the explanations: local mode comes before 'unknown', and a
  // missing class name before either.
  it.each([
    ['ambiguous', {}, 'inactive', ['刷新名单', '返回课堂']],
    ['unknown', {}, 'unknown', ['刷新名单', '返回课堂']],
    ['unknown', { local: true }, 'local', ['连接电脑', '返回课堂']],
    ['unknown', { className: '' }, 'noclass', ['返回课堂']],
  ] as const)('for %s %j explains %s and offers other classes', (state, context, kind, last) => {
    const html = card(state, context)
    expect(html).toContain(`data-scope-kind="${kind}"`)
    expect(actions(html)).toEqual([
      ...Array.from({ length: 6 }, (_, at) => `改用 ${at}&lt;班&gt; ›`),
      ...last,
    ])
  })

  it('offers no other class when this one was removed, in local mode too', () => {
    expect(actions(card('removed', { local: true }))).toEqual(['刷新名单', '返回课堂'])
  })

  it('carries class and token in its links; inside the app the hub leaves the token out', () => {
    expect(card('ambiguous')).toContain('href="rollcall.html?c=0%3C%E7%8F%AD%3E&amp;cid=r0&amp;t=k%261"')
    // The hub is stubbed before the second card is rendered; its empty token wins over the one
    // passed in.
    vi.stubGlobal('MHUB', { navigationToken: () => '' })
    expect(card('ambiguous')).toContain(
      'href="index.html?tab=class&amp;c=%E5%88%9D%E4%B8%80(3)%E7%8F%AD&amp;cid=r3"',
    )
  })
})

it('gives the explanation in one text', () => {
  const { reason, next, text } = explain(undefined, { className: '初一(3)班' })
  expect(text).toBe(reason + next)
  // Without a context the name falls back to 本班, so the text is that of 'inactive' and not the
  // request to choose a class.
  expect(blockedMessage(undefined)).toBe(
    '电脑「班级体育课」里没有 本班，记录无法归到班级。可改选下面已加入体育课的班，或在电脑里加入本班后点「刷新名单」。',
  )
})
