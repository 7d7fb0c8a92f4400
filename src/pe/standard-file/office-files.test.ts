import { readFileSync } from 'node:fs'
import * as spreadsheet from '@e965/xlsx'
import mammoth from 'mammoth'
import { expect, test } from 'vitest'
import { readFile as readScoreFile } from '../final/score-file/read-file.ts'
import { PE_M_ROSTER_IMPORT } from '../m/pages/local-roster/rules/roster-import.ts'
import type { FileReaders, HtmlParser } from './collaborators.ts'

/** The elements of a kind in the plain HTML that the Word converter writes: their attributes and what is in them. */
const elementsIn = (html: string, tag: string) =>
  [...html.matchAll(new RegExp(`<(${tag})\\b([^>]*)>(.*?)</\\1>`, 'g'))].map(
    ([, , attributes = '', inside = '']) => ({
      attributes,
      inside,
    }),
  )

const html: HtmlParser = {
  parseFromString: (page) => ({
    body: null,
    querySelectorAll: () =>
      elementsIn(page, 'table').map((table) => ({
        rows: elementsIn(table.inside, 'tr').map((row) => ({
          cells: elementsIn(row.inside, 't[dh]').map(({ attributes, inside }) => ({
            textContent: inside.replace(/<[^>]*>/g, ''),
            getAttribute: (name) => new RegExp(`${name}="(\\d+)"`).exec(attributes)?.[1] ?? null,
          })),
        })),
      })),
  }),
}

const readers: FileReaders = {
  spreadsheet,
  docx: { convertToHtml: (file) => mammoth.convertToHtml({ buffer: Buffer.from(file.arrayBuffer) }) },
  html,
}

async function readRoster(file: File): Promise<string[]> {
  const { rows, issues } = await PE_M_ROSTER_IMPORT.readFile(file, readers, '三（2）班')
  return [...rows.map((row) => [row.className, row.number, row.name, row.gender].join()), ...issues]
}

async function readScores(file: File): Promise<string[]> {
  const { projects, students, issues } = await readScoreFile(file, readers, { className: '三（2）班' })
  const rows = students.map(({ studentNumber, name, values }) => [
    studentNumber,
    name,
    ...values.map(({ raw }) => raw),
  ])
  return [
    projects.map(({ name, kind }) => `${name} ${kind}`).join(),
    ...rows.map((row) => row.join()),
    ...issues.map(({ message }) => message),
  ]
}

const CLASS = [
  '三（2）班,202105030101,陈思雨,女',
  '三（2）班,202105030102,李明,男',
  '三（2）班,202105030103,张 三,男',
]

test.each([
  // Under a title, with dates of birth, numbers that were made text later, and two blank sheets behind.
  ['roster.xls', readRoster, CLASS],
  // In GB18030.
  ['roster.csv', readRoster, CLASS],
  // The class stands once, in a cell that spans its rows.
  ['roster.docx', readRoster, CLASS],
  // A heading of two merged rows, an exam date and remarks.
  [
    'scores.xlsx',
    readScores,
    [
      '1分钟跳绳 raw,1分钟跳绳 score,50米 raw,50米 score',
      '202105030101,陈思雨,150,92,9.1,88',
      '202105030102,李明,121,80,8.9,90',
    ],
  ],
])('%s, which an office program has saved, is read whole', async (name, read, lines) => {
  const content = readFileSync(new URL(`testing/${name}`, import.meta.url))
  expect(await read(new File([content], name))).toEqual(lines)
})
