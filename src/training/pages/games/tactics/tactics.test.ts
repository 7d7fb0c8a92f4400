/*
 * Checks the erasing and arrow rules on plain plays, and the board's saving against a faked API
 * call. The saving tests change the board while a reply is pending, to see which id the board
 * keeps and what the coach is told.
 */
import { expect, test, vi } from 'vitest'
import type { TacticsBoard } from '../../../api/endpoints/tactics.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { EMPTY_PLAY, erasedAt, withArrow } from './play.ts'
import { createBoard } from './session.ts'

const SAVED = { success: true, data: { id: 't1' } }

/**
 * The name is filled in because save() stops at an empty one.
 */
function namedBoard(reply: ApiEnvelope<{ id: string }> = SAVED) {
  const training = trainingPhone().open()
  const save = vi.fn(async (_: TacticsBoard) => reply)
  const toast = vi.fn()
  const services = {
    ...training,
    tacticsApi: { ...training.tacticsApi, save },
    overlays: { toast, confirm: async () => true },
  }
  const board = createBoard(services, () => true)
  board.name.value = '底线球'
  return { board, save, toast }
}

test('a short stroke adds nothing, and one touch erases both of two crossing arrows', () => {
  const strokes = [
    [10, 10, 12, 12],
    [0, 50, 100, 50],
    [50, 0, 50, 100],
    [0, 0, 40, 40],
  ] as const
  const play = strokes.reduce(
    (drawn, [x1, y1, x2, y2]) => withArrow(drawn, { x1, y1, x2, y2, dashed: false }),
    EMPTY_PLAY,
  )
  // The first stroke is about 2.8 long and was never added. Both crossing arrows pass 2 from the
  // touch; the last ends at (40,40), about 17 away, and stays.
  expect(erasedAt(play, { x: 52, y: 52 }).arrows).toMatchObject([{ x2: 40 }])
})

test('a play is not overwritten under the sport of another team, also when that came during its save', async () => {
  const { board, save } = namedBoard()
  await board.save()
  // Left unawaited: the request has gone out with t1 and basketball before the team changes, and
  // its late reply must not bring t1 back.
  const overwriting = board.save()
  board.followTeam('football')
  await overwriting
  await board.save()
  expect(save.mock.calls.map(([{ id, sport }]) => [id, sport])).toEqual([
    [undefined, 'basketball'],
    ['t1', 'basketball'],
    [undefined, 'football'],
  ])
})

test.each([
  [SAVED, 't1', '已保存提交时内容，当前修改还未保存'],
  [{ success: false }, undefined, '保存未完成，请重试'],
])('the board is changed during a save that answers %j', async (reply, savedId, said) => {
  const { board, toast } = namedBoard(reply)
  const saving = board.save()
  // Replaces the play before the reply arrives, so a successful save must say that newer changes
  // are unsaved.
  board.editor.addPlayer('A')
  await saving
  expect([board.savedId.value, toast.mock.calls]).toEqual([savedId, [[said]]])
})
