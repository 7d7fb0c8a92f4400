import type { Stop } from '../../kit/env/env.ts'

/** The teacher's account as the desktop workbench keeps it. */
export interface HostAccount {
  status(): Promise<unknown>
  school?(): Promise<unknown>
  /** Shows the workbench's own account management. */
  open(): Promise<unknown>
  adminAccess?(): Promise<unknown>
  subscribeExit?(listener: () => void): Stop
}

/** What the desktop workbench puts on its window for the pages that it frames. */
export interface HostObjects {
  peTeacherAccount: HostAccount
  peHub?: { state(): Promise<unknown>; inbox(): Promise<unknown> }
  peNativeBackup?: { listRestores(): Promise<unknown> }
}

export type HostWindow = Window & HostObjects

const MOST_WINDOWS = 5

/** This window or the nearest one around it that is the workbench's. Nothing on a phone. */
export function findHost(own: Window): HostWindow | undefined {
  try {
    let frame = own
    for (let seen = 0; seen < MOST_WINDOWS; seen++) {
      if ((frame as Partial<HostObjects>).peTeacherAccount) return frame as HostWindow
      if (frame.parent === frame || frame.parent.location.origin !== own.location.origin) break
      frame = frame.parent
    }
  } catch {
    // A window of another origin cannot be read.
  }
  return undefined
}
