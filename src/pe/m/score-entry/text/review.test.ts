/*
 * Tests the review behind the dialog, from raw text to the call of `apply`, without drawing
 * anything. `openReview` builds a review over a `page` object that tests alter midway to imitate a
 * changed roster or selection, with mocks for saving and closing. The real pinyin table is read
 * from disk and served through a fake fetch, so that a test can also delay it or let it fail.
 */
import { readFile } from 'node:fs/promises'
import { describe, expect, it, vi } from 'vitest'
import { createPinyin } from '../pinyin/pinyin.ts'
import type { SmartEntryOptions } from './options.ts'
import type { SmartEntryPerson } from './parse.ts'
import { createReview } from './review.ts'

const table = await readFile(new URL('../pinyin/data/pinyin-data.json', import.meta.url), 'utf8')

/**
 * Each pair is a different kind of doubt: 王强 and 汪强 sound alike, the two 李明 differ only by number,
 * and the two 周舟 have no number to tell them apart.
 */
const students: SmartEntryPerson[] = [
  { key: 'a', name: '王强', number: '1' },
  { key: 'b', name: '汪强', number: '2' },
  { key: 'c', name: '李明', number: '3' },
  { key: 'd', name: '李明', number: '202609010004' },
  { key: 'e', name: '陈晨', number: '5' },
  { key: 'f', name: '周舟' },
  { key: 'g', name: '周舟' },
]

function openReview(changes: Partial<SmartEntryOptions> = {}, fetchTable = async () => new Response(table)) {
  const page = { scope: 'class 1', roster: students, open: true }
  const apply = vi.fn<SmartEntryOptions['apply']>()
  const close = vi.fn(() => {
    page.open = false
  })
  const review = createReview(
    {
      // Read through functions at each call, so a later change to `page` is seen by the review.
      scope: () => page.scope,
      roster: () => page.roster,
      warn: () => {},
      title: '初一(1)班',
      unit: 'count',
      apply,
      ...changes,
    },
    { pinyin: createPinyin({ fetch: fetchTable }), text: '', status: '', isOpen: () => page.open, close },
  )
  const sorted = async (text: string) => {
    review.write(text)
    await review.sort()
  }
  const hints = () => review.lines.value.map(({ hint }) => hint)
  return { page, review, apply, close, sorted, hints }
}

describe('smart entry', () => {
  it('matches only what is clear, and lets the teacher settle the rest', async () => {
    const { review, apply, close, sorted, hints } = openReview()
    await sorted('陈晨 9，王强 8，李明 7，2号 6，周舟 5')
    // 陈晨 fits one student by name and 2号 one by number. 王强 also fits 汪强 by sound, and 李明 and 周舟
    // each fit two students, so those three keys stay empty.
    expect(review.lines.value.map(({ row }) => row.key)).toEqual(['e', '', '', 'b', ''])
    expect(review.status.value).toBe('3 行待核对，可取消本次不录的行。')

    review.change(1, { key: 'a' })
    // The spoken 七 has to reach `apply` as 7.
    review.change(2, { key: 'd', raw: '七' })
    review.change(4, { key: 'f' })
    expect(hints()).toEqual([
      '已核对格式',
      '已核对格式',
      '尾号 0004 · 李明 · 已核对格式',
      '已核对格式',
      '同名且编号无法区分，请先核对名册',
    ])
    review.change(4, { skip: true })
    expect(review.ready.value).toEqual({ count: 4, confirmable: true })

    await review.confirm()
    const [selected, , , remaining] = apply.mock.calls[0] ?? []
    expect(selected?.map(({ person, value, index }) => [person.key, value, index])).toEqual([
      ['e', '9', 0],
      ['a', '8', 1],
      ['d', '7', 2],
      ['b', '6', 3],
    ])
    // The fourth argument carries the skipped line in its original wording, which then also
    // replaces the text in the box.
    expect(remaining).toBe('周舟 5')
    expect([review.text.value, review.status.value]).toEqual([
      '周舟 5',
      '已处理所选成绩，其余原文仍在输入框。',
    ])
    expect(close).not.toHaveBeenCalled()
  })

  it('keeps what was not taken when saving fails half way', async () => {
    const onDraft = vi.fn()
    const { review, apply, close, sorted, hints } = openReview({ onDraft })
    await sorted('1号 1，2号 2，3号 3，5号 5')
    // Applies to one call only: two lines are accepted, then saving fails. The second confirm
    // meets the plain mock, which succeeds.
    apply.mockImplementationOnce(async (selected, accepted) => {
      for (const item of selected.slice(0, 2)) accepted(item)
      throw new Error('手机存储已满')
    })
    await review.confirm()
    expect(hints()).toEqual(['已交给原登记页', '已交给原登记页', '已核对格式', '已核对格式'])
    expect([review.text.value, review.status.value]).toEqual(['3号 3\n5号 5', '手机存储已满'])
    expect(onDraft).toHaveBeenLastCalledWith('3号 3\n5号 5')

    await review.confirm()
    // Lines accepted before the failure must not be handed over twice.
    expect(apply.mock.lastCall?.[0].map(({ person }) => person.key)).toEqual(['c', 'e'])
    expect(close).toHaveBeenCalledOnce()
  })

  it('hands nothing over once students, selection or the dialog have changed', async () => {
    const { page, review, apply, sorted } = openReview()
    await sorted('5号 9')
    page.roster = [...students, { key: 'new', name: '新生', number: '9' }]
    await review.confirm()
    expect(review.status.value).toBe('名单已有变化，请关闭并重新核对。')
    // The roster still differs here, so getting the other message shows that the selection is
    // checked first.
    page.scope = 'class 2'
    await review.confirm()
    expect(review.status.value).toBe('当前资料已变化，请关闭并重新核对。')
    await review.sort()
    expect(review.status.value).toBe('班级、项目或账号已变化，请关闭并重新核对。')
    expect(apply).not.toHaveBeenCalled()
  })

  it('takes a value that was recorded meanwhile into account', async () => {
    const { page, review, apply, sorted, hints } = openReview()
    await sorted('5号 9')
    // The same students with a new `existing` value do not count as a changed roster; the line
    // itself is checked again and refused.
    page.roster = students.map((person) => (person.key === 'e' ? { ...person, existing: '8 次' } : person))
    await review.confirm()
    expect(hints()).toEqual(['已有 8 次，请在原记录更正'])
    expect(apply).not.toHaveBeenCalled()
  })

  it('drops a sort when the text changes while the pinyin table is on its way', async () => {
    // Holds the table back until the test calls `arrive`. The sort must have called fetch by then,
    // or this empty function would swallow the response and the sort would never end.
    let arrive = (_: Response) => {}
    const { review } = openReview({}, () => new Promise((resolve) => (arrive = resolve)))
    review.write('陈晨 9')
    const sort = review.sort()
    review.write('陈晨 98')
    arrive(new Response(table))
    await sort
    expect(review.lines.value).toEqual([])
    expect(review.status.value).toBe('整理后逐行核对，确认前不会保存成绩。')
  })

  it('matches numbers only when there is no pinyin table', async () => {
    const { review, sorted } = openReview({}, async () => Response.error())
    await sorted('陈晨 9，1号 8')
    // Without pinyin even an exact name stays open, as a namesake by sound cannot be ruled out; a
    // number needs no table.
    expect(review.lines.value.map(({ row }) => row.key)).toEqual(['', 'a'])
    expect(review.status.value).toBe('本机未载入拼音表，请逐行确认姓名或输入学号。')
  })

  it('lists 200 lines and no more', async () => {
    const { review, sorted } = openReview()
    await sorted('1号 9\n'.repeat(200))
    expect(review.lines.value).toHaveLength(200)
    await sorted('1号 9\n'.repeat(201))
    // One line too many refuses the whole text instead of cutting it at 200.
    expect(review.lines.value).toEqual([])
    expect(review.status.value).toBe('一次最多核对 200 行，请分段整理。')
  })
})
