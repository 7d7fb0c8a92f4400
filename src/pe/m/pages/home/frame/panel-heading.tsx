import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import type { HomeContext } from '../context.ts'

/** The top of a panel, with the way to the teacher's own. */
export const PanelHeading = ({ home, title, text }: { home: HomeContext; title: string; text: string }) => (
  <header class="m-row">
    <h1 class="m-bigtitle m-grow">
      {title} <small>{text}</small>
    </h1>
    <TextButton onPress={() => home.setTab('me')}>
      {home.account ? home.names.value.teacher : '我的账号'} ›
    </TextButton>
  </header>
)
