/*
 * Serves the control page with its style, and carries out the wishes that the page posts. After
 * the check that a request comes from this machine, the path picks the style, the HTML or the JSON
 * state. A POST is checked against the known wishes and granted through the control. The JSON
 * reply then gives the whole current state, so the page sees the effect without asking again.
 */
import { readFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import * as v from 'valibot'
import { controlStyle } from '../common/control-style.ts'
import { Refusal } from '../common/refusal.ts'
import {
  type Answer,
  answerOrRefusal,
  isAskedByOwnPage,
  isFromHere,
  parseBody,
  plain,
} from '../common/server.ts'
import { defaultOwner, parentOwner, trialAccess } from '../owners.ts'
import { waitingLinks } from './accounts/links.ts'
import { liveSmsCodes } from './accounts/sms-codes.ts'
import type { CloudControl, WithWorld } from './control.ts'

export const CONTROL_PATH = '/control/'

/**
 * The value of `wish` picks the shape, and the strict objects refuse any field that this wish does
 * not have.
 */
const wishes = v.variant('wish', [
  v.strictObject({ wish: v.picklist(['goSilent', 'actOlder']), on: v.boolean() }),
  v.strictObject({ wish: v.literal('delayReplies'), ms: v.pipe(v.number(), v.minValue(0)) }),
  v.strictObject({
    wish: v.literal('failNext'),
    status: v.pipe(v.number(), v.integer(), v.minValue(400), v.maxValue(599)),
  }),
  v.strictObject({ wish: v.picklist(['dropNextReply', 'expireSessions']) }),
  v.strictObject({
    wish: v.literal('confirmLink'),
    code: v.string(),
    role: v.picklist(['teacher', 'parent']),
  }),
  v.strictObject({
    wish: v.literal('nextPhotoShows'),
    faces: v.union([v.array(v.string()), v.literal('failure')]),
  }),
  v.strictObject({ wish: v.literal('recoveryTicket'), phone: v.string() }),
])

/** Answers for the page on which a person plays the world around the cloud. It shows codes: this machine only. */
export function createControlPage(
  control: CloudControl,
  switchState: () => object,
  withWorld: WithWorld,
): (request: IncomingMessage, path: string, body: string) => Promise<Answer> {
  // Kept here because the ticket table holds only a digest, from which the ticket could not be
  // shown again. A new ticket replaces the last one.
  let recovery: { phone: string; ticket: string } | undefined

  // For the two switches and for the wishes without a value, the wish is also the name of the
  // control's method, so the two must be renamed together. `expireSessions` runs without an
  // argument here and so ends all sessions, not just those of pages.
  function grant(asked: v.InferOutput<typeof wishes>): void {
    if ('on' in asked) control[asked.wish](asked.on)
    else if (asked.wish === 'delayReplies') control.delayReplies(asked.ms)
    else if (asked.wish === 'failNext') control.failNext(asked.status)
    else if (asked.wish === 'nextPhotoShows') control.nextPhotoShows(asked.faces)
    else if (asked.wish === 'confirmLink') {
      control.confirmLink(asked.code, asked.role === 'parent' ? parentOwner : defaultOwner)
    } else if (asked.wish === 'recoveryTicket') {
      recovery = { phone: asked.phone, ticket: control.recoveryTicket(asked.phone) }
    } else control[asked.wish]()
  }

  const now = () =>
    withWorld((world) => ({
      switches: switchState(),
      smsCodes: liveSmsCodes(world).map(({ phone, code }) => ({ phone, code })),
      links: waitingLinks(world).map(({ code, role }) => ({ code, role })),
      recovery,
      trialAccess,
    }))

  return async (request, path, body) => {
    // Stands before every path, since the state below contains codes and a recovery ticket.
    if (!isFromHere(request)) return plain(403, '请在运行云端的电脑上打开')
    if (path === `${CONTROL_PATH}control.css`) return controlStyle()
    if (path === CONTROL_PATH) {
      // Read anew for each request, so a change to the HTML shows on reload, without a restart.
      const page = await readFile(new URL('./control.html', import.meta.url))
      return { status: 200, type: 'text/html; charset=utf-8', body: page }
    }
    return answerOrRefusal(() => {
      // Granting comes before `now`, so the reply already shows what the wish changed.
      if (request.method === 'POST') grant(readWish(request, body))
      return now()
    })
  }
}

function readWish(request: IncomingMessage, body: string): v.InferOutput<typeof wishes> {
  const wish = v.safeParse(wishes, parseBody(body))
  // Both must hold, the shape and the page it came from; failing either gives the same 400.
  if (wish.success && isAskedByOwnPage(request)) return wish.output
  throw new Refusal(400, 'BODY_INVALID', '请求内容读不出来')
}
