import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import type { Db } from './store.ts'

/** What does not lie in the tables. */
export interface CloudSettings {
  adminKey: string | undefined
  /** The work that one password hash costs: a power of two. */
  passwordCost: number
}

/** The cloud for the length of one piece of work, which is booked whole or not at all. */
export interface World {
  db: Db
  now: number
  settings: CloudSettings
}

export interface ApiRequest {
  method: string
  /** Below `/api`. */
  path: string
  query: URLSearchParams
  header(name: string): string
  /** Parsed; an empty object when none came. */
  body: unknown
}

export interface Admitted {
  /** Whose operation ids these are. Without it the route takes none. */
  operationScope?: string
}

/** Decides who may call a route: refuses, or gives what the route may know of its caller. */
export type Guard<Caller extends Admitted> = (request: ApiRequest, world: World) => Caller

export const anyone: Guard<Admitted> = () => ({})

/** The members of the reply beside `success`, such as `data` and `count`. A `csv` is sent alone, as a file. */
export type Reply = Record<string, unknown>

export interface Route {
  method: string
  segments: string[]
  needsOperationId: boolean
  admit(
    request: ApiRequest,
    world: World,
  ): Admitted & {
    carryOut(params: Record<string, string>): Reply
    checkRepeat(first: Reply): void
  }
}

/** Routes that belong together, and the rows that a new cloud has for them. */
export interface Family {
  name: string
  routes: Route[]
  /** Runs once for each disk, after that of the families before it. */
  startData?(world: World): void
}

type ParamsOf<Address> = Address extends `${string}:${infer Rest}`
  ? Rest extends `${infer Name}/${infer More}`
    ? Name | ParamsOf<More>
    : Rest
  : never

interface Terms<Caller extends Admitted, Body, Query> {
  who: Guard<Caller>
  /** Without it the body must be empty. */
  body?: v.GenericSchema<unknown, Body>
  query?: v.GenericSchema<unknown, Query>
  operationId?: 'required'
  /** Refuses the repeat of an operation whose first reply no longer holds. */
  checkRepeat?(caller: NoInfer<Caller>, first: Reply): void
}

const nothing = v.strictObject({})

/**
 * One endpoint, such as `route('POST /teams/:id/members', { who: teacher, body }, handler)`. The handler
 * waits for nothing, and says no by throwing a `Refusal`, which takes back all that it has written.
 */
export function route<Address extends `${string} /${string}`, Caller extends Admitted, Body, Query>(
  address: Address,
  terms: Terms<Caller, Body, Query>,
  handle: (
    call: World & Caller & { params: Record<ParamsOf<Address>, string>; body: Body; query: Query },
  ) => Reply,
): Route {
  const [method = '', path = ''] = address.split(' ')
  return {
    method,
    segments: path.split('/'),
    needsOperationId: terms.operationId === 'required',
    admit(request, world) {
      const caller = terms.who(request, world)
      const carryOut = (params: Record<string, string>) => {
        const body = read(terms.body ?? nothing, request.body) as Body
        const query = read(terms.query ?? nothing, Object.fromEntries(request.query)) as Query
        return handle({ ...world, ...caller, params, body, query })
      }
      return { ...caller, carryOut, checkRepeat: (first) => terms.checkRepeat?.(caller, first) }
    },
  }
}

/** The row, or a 404 with these words. */
export function found<R>(row: R | undefined, message: string): R {
  if (row === undefined) throw new Refusal(404, 'NOT_FOUND', message)
  return row
}

function read(schema: v.GenericSchema, value: unknown): unknown {
  const result = v.safeParse(schema, value)
  if (result.success) return result.output
  // Only the place is named: the value may be a password.
  throw new Refusal(422, 'INPUT_INVALID', `请求格式不正确：${v.getDotPath(result.issues[0]) ?? '内容'}`)
}
