/*
 * Wraps the content of the team page in the shared page frame, with its fixed title, address and
 * navigation token. A given state becomes a pill in the header; without one, undefined is passed
 * on and `PageFrame` is left to its own state.
 */
import type { ComponentChildren } from 'preact'
import type { Env } from '../../../../../kit/env/env.ts'
import { StatePill } from '../../../../../kit/ui/layout/page-header.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import { PageFrame } from '../../../recording/start-page.tsx'

export interface FrameWorld {
  env: Pick<Env, 'page'>
  hub: Pick<MHub, 'navigationToken'>
}

interface Props extends FrameWorld {
  /** Stands in place of the computer's state. */
  state?: { text: string; tone?: 'ok' | 'warn' } | undefined
  foot?: ComponentChildren
  children: ComponentChildren
}

export const TeamFrame = ({ env, hub, state, foot, children }: Props) => (
  <PageFrame
    page="team"
    title="训练队"
    address={env.page.address()}
    token={hub.navigationToken()}
    state={state && <StatePill tone={state.tone}>{state.text}</StatePill>}
    foot={foot}
  >
    {children}
  </PageFrame>
)
