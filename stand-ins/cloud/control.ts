import type { OwnerIds } from '../../src/pe/m/hub/records.ts'
import { defaultOwner } from '../owners.ts'
import { confirmLink } from './accounts/links.ts'
import { openSession, sessions } from './accounts/sessions.ts'
import { liveSmsCodes } from './accounts/sms-codes.ts'
import { accounts } from './accounts/tables.ts'
import { issueTicket } from './accounts/tickets.ts'
import { found, type World } from './ground/route.ts'
import type { Switches } from './switches.ts'
import { type Faces, offerFaces, stageNextPhoto } from './training/photos.ts'

/** Does one piece of work on the cloud's tables. */
export type WithWorld = <T>(work: (world: World) => T) => T

/** What happens around the cloud: trouble on the way, a phone that gets a code, staff that help. */
export interface CloudControl extends Switches {
  /** With `pages`, the phone app keeps its own session and can vouch for new ones. */
  expireSessions(only?: 'pages'): void
  /** The newest code that was sent to this number. */
  smsCode(phone: string): string
  /** As the owner would in the mini-program. */
  confirmLink(code: string, owner?: OwnerIds): void
  /** What the platform's staff hand to a person who has lost this number. */
  recoveryTicket(phone: string): string
  /** The platform's one-time code, for a page that signs in without a host. */
  signInCode(owner?: OwnerIds): string
  /** The cloud recognises nobody by itself: this says who is on the next group photo. */
  nextPhotoShows(faces: Faces): void
  /** Switched off, it is a cloud without face recognition: no face can be registered. */
  offerFaces(offered: boolean): void
  /** A session's token without a sign-in. */
  tokenFor(owner?: OwnerIds): string
}

export function createControl(switches: Switches, withWorld: WithWorld): CloudControl {
  return {
    ...switches,
    expireSessions: (only) =>
      withWorld(({ db }) => db(sessions).removeWhere(({ appSessionId }) => !only || appSessionId !== null)),
    smsCode(phone) {
      const sent = withWorld(liveSmsCodes).filter((sms) => sms.phone === phone)
      return found(sent.at(-1), '这个手机号没有收到验证码').code
    },
    confirmLink: (code, owner = defaultOwner) => withWorld((world) => confirmLink(world, code, owner)),
    recoveryTicket: (phone) =>
      withWorld((world) => {
        const account = world.db(accounts).find((known) => known.phone === phone)
        return issueTicket(world, 'recovery', found(account, '这个手机号没有注册').id).ticket
      }),
    signInCode: ({ accountId } = defaultOwner) =>
      withWorld((world) => issueTicket(world, 'platform', accountId).ticket),
    nextPhotoShows: (faces) => withWorld(({ db }) => stageNextPhoto(db, faces)),
    offerFaces: (offered) => withWorld(({ db }) => offerFaces(db, offered)),
    tokenFor: ({ accountId, workspaceId } = defaultOwner) =>
      withWorld((world) => openSession(world, accountId, workspaceId).sessionToken),
  }
}
