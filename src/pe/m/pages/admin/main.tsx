/*
 * Starts the admin page once the workbench has answered that this account is allowed; otherwise
 * nothing is rendered.
 */
import '../../shell/navigation/navigation.ts'
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { ALLOWED_MARK, PE_ADMIN_DASH } from '../../../admin/pe-admin-dash.ts'
import { PE_MY_WORKBENCH } from '../../../workbench-host/pe-my-workbench.ts'
import { createConsole } from './console.ts'
import { Page } from './page.tsx'

void PE_MY_WORKBENCH.adminAllowed().then((allowed) => allowed && start())

function start(): void {
  const place = document.getElementById('page') ?? document.body
  document.body.classList.add(ALLOWED_MARK)
  // When the account exits, the admin key is dropped too and the tree is unmounted, so no loaded
  // data stays on screen.
  PE_MY_WORKBENCH.onAccountExit(() => {
    document.body.classList.remove(ALLOWED_MARK)
    PE_ADMIN_DASH.logout()
    render(null, place)
  })
  render(<Page admin={createConsole(PE_ADMIN_DASH, (text) => alert(text))} />, place)
}
