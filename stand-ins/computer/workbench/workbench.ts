/*
 * Builds the request handler behind the workbench page: two paths deliver the page and its script,
 * two answer for the signed-in teacher. Both answers ask `owner()` anew at each request and keep
 * nothing, so a change of teacher shows at the next one.
 */
import type { OwnerIds } from '../../../src/pe/m/hub/records.ts'
import type { Cloud } from '../../cloud/index.ts'
import { type Answer, json } from '../../common/server.ts'
import { pageFile, pageScript } from '../page-files.ts'

/** What the workbench's account object says of itself. */
export interface WorkbenchStatus {
  phase: 'signedIn' | 'signedOut'
  account?: OwnerIds & { role: 'teacher'; expiresAt: number }
}

export interface WorkbenchWorld {
  /** Without it the workbench can vouch for nobody. */
  cloud: Pick<Cloud, 'origin' | 'control'> | undefined
  /**
   * Null while nobody is signed in.
   */
  owner(): OwnerIds | null
}

/**
 * One hour, counted from each status request: asked at 10:00 the session ends at 11:00, asked at
 * 10:30 at 11:30.
 */
const SESSION_MS = 3_600_000

/** Serves the page that frames the site's desktop pages, and answers its host objects. Nothing for other paths. */
export function createWorkbench({ cloud, owner }: WorkbenchWorld) {
  function status(): WorkbenchStatus {
    const { accountId, workspaceId } = owner() ?? {}
    // An owner of null leaves both ids undefined, and an empty id counts as signed out too.
    if (!accountId || !workspaceId) return { phase: 'signedOut' }
    return {
      phase: 'signedIn',
      account: { role: 'teacher', accountId, workspaceId, expiresAt: Date.now() + SESSION_MS },
    }
  }

  async function trainingTicket(): Promise<object> {
    const teacher = owner()
    if (!cloud || !teacher) return { ok: false }
    // A cloud out of reach becomes undefined here, so the check below treats it like a refusal and
    // the page gets `ok: false` instead of an error.
    const reply = await fetch(`${cloud.origin}/api/app-account/h5-ticket`, {
      method: 'POST',
      headers: { authorization: `Bearer ${cloud.control.tokenFor(teacher)}` },
    }).catch(() => undefined)
    if (!reply?.ok) return { ok: false }
    // The ids follow the cloud's data, so they win over fields of the same name. They come from
    // the `teacher` read before the request, the one the token was made for, even if the sign-in
    // has changed meanwhile.
    return {
      ok: true,
      ...(await reply.json()).data,
      accountId: teacher.accountId,
      schoolId: teacher.workspaceId,
    }
  }

  return async (method: string, path: string): Promise<Answer | undefined> => {
    if (path === '/start.html')
      return pageFile(new URL('start.html', import.meta.url), 'text/html; charset=utf-8')
    if (path === '/workbench/page.js') return pageScript(new URL('page.tsx', import.meta.url))
    if (path === '/workbench/status') return json(200, status())
    // Any other method on this path falls through to undefined.
    if (path === '/workbench/training-ticket' && method === 'POST') return json(200, await trainingTicket())
    return undefined
  }
}
