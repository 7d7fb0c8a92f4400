/*
 * Answers the desk's requests by path: pages, styles, scripts, sample workbooks, the current
 * state, and the presses that change something. A press arrives as a POST to `do`, naming a member
 * of the control and its arguments; the member is run and the fresh state goes back in the same
 * answer. Paths come without a leading slash, so the empty path is the desk page itself.
 */
import type { IncomingMessage } from 'node:http'
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { type Answer, answerOrRefusal, isAskedByOwnPage, parseBody, plain } from '../../common/server.ts'
import type { Trouble } from '../../common/trouble.ts'
import type { PointsLedgers } from '../books/points-book.ts'
import type { TeamBooks } from '../books/team-book.ts'
import type { Control, Settings } from '../control.ts'
import type { ReceivedRecord } from '../inbox.ts'
import { pageFile, pageScript } from '../page-files.ts'
import type { Todo } from '../school/classroom.ts'
import { sampleWorkbooks } from '../school/fitness/samples.ts'
import type { Transfer } from '../transfers/staging.ts'

/** What the desk page shows. */
export interface DeskState {
  /**
   * The page compares this with the port in its own address and moves there when they differ.
   */
  port: number
  pairingAddress: string
  deviceId: string
  settings: Settings
  trouble: Trouble['state']
  records: ReceivedRecord[]
  points: PointsLedgers
  teamResults: TeamBooks['results']
  todos: Todo[]
  transfers: Transfer[]
  impostors: { port: number; requests: number; tokens: number; records: number }[]
}

/** How the page has something done at the computer. */
export type Press = <Name extends keyof Control>(name: Name, ...args: Parameters<Control[Name]>) => void

export interface DeskWorld {
  control: Control
  state(): DeskState
}

/** Serves the desk page and carries out what is pressed there. */
export function createDesk({ control, state }: DeskWorld) {
  // The names are taken from the control object itself, so a member added there can be pressed
  // without a change here, and a name that it lacks is refused.
  const wish = v.object({
    name: v.picklist(Object.keys(control) as (keyof Control)[]),
    args: v.array(v.unknown()),
  })

  return async (request: IncomingMessage, path: string, body: string): Promise<Answer> => {
    if (request.method === 'POST' && path === 'do') {
      return answerOrRefusal(async () => {
        // This comes before the body is parsed, so a request from elsewhere never gets as far as
        // naming an action.
        if (!isAskedByOwnPage(request)) throw new Refusal(400, 'BODY_INVALID', '请求内容读不出来')
        const { name, args } = v.parse(wish, parseBody(body))
        // Awaited so that the state returned below already shows the result, also of actions that
        // take a while, such as booking a record.
        await (control[name] as (...args: unknown[]) => unknown)(...args)
        return state()
      })
    }
    if (path === 'state') return answerOrRefusal(state)
    if (path === '') return file('index.html', 'text/html; charset=utf-8')
    if (path === 'page.css') return file('page.css', 'text/css; charset=utf-8')
    if (path === 'page.js') return script('page.tsx')
    if (path === 'fitness/') return file('fitness/index.html', 'text/html; charset=utf-8')
    if (path === 'fitness/page.js') return script('fitness/page.tsx')
    // The name may hold only letters, digits and underscores: `fitness/district.xlsx` yields
    // `district`, while a path with a further slash does not match and ends at the 404.
    const sample = /^fitness\/(\w+)\.xlsx$/.exec(path)?.[1]
    if (sample) return sampleFile(sample)
    return plain(404, '没有这个页面')
  }
}

/**
 * Names are resolved against this module's own folder, not the directory the process was started
 * in.
 */
const file = (name: string, type: string) => pageFile(new URL(name, import.meta.url), type)
const script = (entry: string) => pageScript(new URL(entry, import.meta.url))

function sampleFile(name: string): Answer {
  // The map holds functions, so a workbook is made only when it is asked for.
  const make = sampleWorkbooks.get(name)
  return make ? { status: 200, type: 'application/octet-stream', body: make() } : plain(404, '没有这个文件')
}
