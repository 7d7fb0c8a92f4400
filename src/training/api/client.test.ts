/*
 * Runs the API client and the athletes' calls against a fake cloud, whose routes the tests replace
 * with answers of their own. They check how failures are classified, which requests and headers
 * really go out, and what is kept between calls: the operation id of a create and the stored list
 * of removals.
 */
import { describe, expect, test } from 'vitest'
import { refusal } from '../testing/small-cloud.ts'
import { trainingPhone } from '../testing/test-training.ts'

describe('the client', () => {
  // A 502 may be retried and a 500 may not. `<html>` arrives with status 200 but is no JSON
  // object. The last body never delivers or closes, so only a time limit can end that call.
  test.each([
    [refusal(502), { kind: 'server', retryable: true }],
    [refusal(500), { kind: 'server', retryable: false }],
    [refusal(422, { code: 'BAD', message: '越界' }), { kind: 'bad_request', code: 'BAD', message: '越界' }],
    [new Response('', { status: 404 }), { code: 'NOT_FOUND', message: '请求失败 (404)' }],
    [new Response('<html>'), { kind: 'unknown' }],
    [new Response(new ReadableStream()), { kind: 'timeout', status: 0, retryable: true }],
  ])('fails in one way (%#)', async (response, error) => {
    const { launch, cloud, phone } = trainingPhone()
    const { teamsApi } = await launch()
    cloud.routes['GET /teams'] = () => response
    await expect(phone.clock.until(teamsApi.list())).rejects.toMatchObject({ isApiError: true, ...error })
  })

  test('lets no id lead to another endpoint, and gives a parent’s path no teacher token', async () => {
    const { launch, cloud } = trainingPhone()
    const { teamsApi, client } = await launch()
    // Drops what the launch itself sent, so that the comparison sees just the calls below.
    cloud.heard.length = 0
    // The first three are refused before anything is sent. The last one is encoded into a single
    // path segment, so its slash and question mark lose their meaning.
    const ids = ['..', '.', '', '../a?b']
    await Promise.allSettled([...ids.map((id) => teamsApi.remove(id)), client.get('/parent/children')])
    expect(
      cloud.heard.map(({ name, headers }) => [name, headers['Authorization'], headers['X-School-Id']]),
    ).toEqual([
      ['DELETE /teams/..%2Fa%3Fb', 'Bearer token-1', 's1'],
      ['GET /parent/children', undefined, undefined],
    ])
  })
})

describe('athletes', () => {
  test('a create keeps its operation id until the cloud has confirmed it', async () => {
    const { launch, cloud } = trainingPhone()
    const { athletesApi } = await launch()
    const answers = [refusal(503), { data: { id: 'x1' } }, { data: { id: 'x2' } }]
    const ids: unknown[] = []
    // `push` gives the new length, so request 1 takes answer 0, request 2 answer 1, and so on.
    cloud.routes['POST /athletes'] = ({ headers }) => answers[ids.push(headers['X-Operation-Id']) - 1] ?? {}
    const athlete = {
      name: '李明',
      className: '',
      event: 'sprint',
      initialScore: 14,
      status: 'active',
    } as const
    for (const _ of answers) await athletesApi.create(athlete).catch(() => undefined)
    // The 503 confirmed nothing, so the second call repeats the id. Its reply names an athlete,
    // which frees the id, and the third call gets a new one.
    expect(ids[1]).toBe(ids[0])
    expect(ids[2]).not.toBe(ids[0])
  })

  test('removals are read page by page, anew once after a lost cursor, and kept only when all were read', async () => {
    const { launch, cloud, phone } = trainingPhone()
    const { classifyMissingAthletes } = await launch()
    // Enough for one failed reading and one that recovers: the first call loses its cursor twice
    // and gives up, the second loses it once and succeeds on its repeat.
    let lostCursors = 3
    cloud.routes['GET /athletes/removed'] = ({ query }) => {
      if (query.get('cursor') === 'start')
        return { data: [{ id: 'x1', removedAt: 1 }], truncated: true, nextCursor: 'on' }
      return lostCursors-- > 0 ? refusal(400, { message: '游标无效' }) : { data: [], serverTime: 9 }
    }
    expect(await classifyMissingAthletes(['x1', 'x2'])).toEqual({
      removed: [],
      unseen: ['x1', 'x2'],
      uncertain: true,
    })
    expect(phone.storage.has('pe-athlete-removed:a1:s1')).toBe(false)
    expect(await classifyMissingAthletes(['x1', 'x2'])).toEqual({
      removed: ['x1'],
      unseen: ['x2'],
      uncertain: false,
    })
    // `since` is the server time of the last page, the starting point that is stored with the
    // removals.
    expect(phone.storage.get('pe-athlete-removed:a1:s1')).toBe('{"since":9,"items":{"x1":1}}')
  })
})
