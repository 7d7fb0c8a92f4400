/*
 * Finds the route that fits a request, lets it admit the caller, and only then runs the work. A
 * write with an operation id goes through `once`, which can answer a repeat with the earlier
 * reply. Failures travel as thrown errors, which `failureAnswer` turns into envelopes.
 */
import { Refusal } from '../../common/refusal.ts'
import { type Answer, json } from '../../common/server.ts'
import { once } from './operations.ts'
import type { ApiRequest, Route, World } from './route.ts'

/** Carries out a request by its route, and gives the envelope of its success. */
export function createApi(routes: readonly Route[]): (request: ApiRequest, world: World) => Answer {
  // `/athletes/removed` goes before `/athletes/:id`, whichever family came first.
  const ordered = [...routes].sort((one, other) => paramCount(one) - paramCount(other))

  return (request, world) => {
    const segments = request.path.split('/')
    // The first fit wins. The sort is stable, so routes with equally many parameters keep the
    // order in which they were given.
    const route = ordered.find((known) => known.method === request.method && fits(known, segments))
    if (!route) throw noSuchRoute()
    const { operationScope, carryOut, checkRepeat } = route.admit(request, world)
    // Wrapped in a function so that `once` can decide whether the work runs at all.
    const work = () => carryOut(paramsOf(route, segments))
    // A read is never an operation, even if it sends the header.
    const operationId = request.method === 'GET' ? '' : request.header('x-operation-id')
    if (route.needsOperationId && !operationId) {
      throw new Refusal(400, 'OPERATION_ID_REQUIRED', '缺少 X-Operation-Id 操作标识')
    }
    const reply =
      operationScope && operationId ? once(world.db, operationScope, operationId, request, work) : work()
    if (reply['replayed']) checkRepeat(reply)
    // A reply with a `csv` text goes out as that text alone, without the envelope.
    if (typeof reply['csv'] === 'string')
      return { status: 200, type: 'text/csv; charset=utf-8', body: reply['csv'] }
    return json(200, { success: true, ...reply })
  }
}

export const noSuchRoute = () => new Refusal(404, 'NOT_FOUND', '接口不存在')

/** The envelope of a failure. */
export function failureAnswer(error: unknown): Answer {
  if (error instanceof Refusal) {
    return json(error.status, { success: false, code: error.code, message: error.message, ...error.details })
  }
  // Only unexpected errors are logged; the caller gets a fixed message without their details.
  console.error(error)
  return json(500, { success: false, code: 'SERVER_ERROR', message: '服务器开小差了，请稍后再试' })
}

const isParam = (segment: string) => segment.startsWith(':')

const paramCount = (route: Route) => route.segments.filter(isParam).length

function fits(route: Route, segments: string[]): boolean {
  return (
    route.segments.length === segments.length &&
    route.segments.every((segment, at) => isParam(segment) || segment === segments[at])
  )
}

function paramsOf(route: Route, segments: string[]): Record<string, string> {
  try {
    // Decoding after the split keeps an escaped slash inside its parameter: `a%2Fb` arrives as
    // `a/b`. A malformed escape such as `%zz` throws, and is answered as an unknown route.
    return Object.fromEntries(
      route.segments.flatMap((segment, at) =>
        isParam(segment) ? [[segment.slice(1), decodeURIComponent(segments[at] ?? '')]] : [],
      ),
    )
  } catch {
    throw noSuchRoute()
  }
}
