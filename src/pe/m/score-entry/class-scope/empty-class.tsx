import type { ComponentChildren } from 'preact'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { pageLink } from '../page-link.ts'

export interface EmptyClassProps {
  token: string
  /** What the page has to say of work that it still holds. */
  note?: string | undefined
  /** The page's own further ways. */
  children?: ComponentChildren
}

/** Stands in place of a recording page whose class is certain and has no students. */
export const EmptyClass = ({ token, note, children }: EmptyClassProps) => (
  <BlockedState
    title="当前名单 0 人"
    message="这个班目前没有在册学生。可先用本机名单，或连接电脑同步名单。"
    icon="groups"
  >
    {note && <p>{note}</p>}
    <Button href={`${pageLink('local-roster', { t: token })}#import`}>先导入名单</Button>
    <Button look="ghost" href={pageLink('connection', { t: token })}>
      连接电脑
    </Button>
    {children}
  </BlockedState>
)
