/*
 * Checks the SVG text of the share picture: escaping, line breaks and the demo mark.
 */
import { expect, test } from 'vitest'
import { buildCardSvg } from './card.ts'

const cardOf = (title: string, demo = false) =>
  buildCardSvg({
    id: 'r',
    kind: 'fitness',
    title,
    scope: {},
    content: '',
    meta: { kpis: [{ label: '总分', value: 80 }], sourceEvidence: { demo } },
    at: '2026-10-14T23:30:00.000Z',
    owner: { accountId: 'a', workspaceId: 's' },
  })

test('the picture holds a name as text, and never splits a date', () => {
  expect(cardOf('<img src=x>')).toContain('>&lt;img src=x&gt;</text>')
  // Fifteen characters and the ten of the date exceed the 19 of a title line, so the date moves
  // whole to the second line.
  expect(cardOf(`${'班'.repeat(15)}2026-10-12`)).toContain('>2026-10-12</text>')
})

test('only the picture of demo data says so', () => {
  expect([true, false].map((demo) => cardOf('', demo)?.includes('演示数据'))).toEqual([true, false])
})
