import type { FunctionComponent } from 'preact'
import type { ToolsSession } from '../session.ts'

export interface ToolProps {
  session: ToolsSession
}

export interface ToolView {
  /** On its button in the tool bar. */
  label: string
  title: string
  /** Whether the result card follows it. */
  hasResult: boolean
  Controls: FunctionComponent<ToolProps>
  /** Its buttons at the foot of the screen. */
  Action: FunctionComponent<ToolProps>
}
