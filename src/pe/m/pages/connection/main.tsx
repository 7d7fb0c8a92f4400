/*
 * Puts the connection page together: it hands the browser, the hub, the scanner and the receipt
 * list to createConnectionPage, writes the shell, renders into it and then starts. The order
 * matters, because the shell's markup brings the #connection element that the rendering needs.
 */
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { loadReceipts, MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { PE_M_LOCAL_TRANSFER } from '../../hub/transfer/local-transfer.ts'
// Its links lead back through the pages that the teacher came by.
import '../../shell/navigation/navigation.ts'
import { ask } from '../../../../kit/ui/layers/question.tsx'
import { browserHistory } from '../../shell/navigation/browser.ts'
import { Page } from './page.tsx'
import { PEComputerQR } from './qr-scanner/computer-qr.tsx'
import { createListBookmark } from './records/list-bookmark.ts'
import { PE_RECEIPT_WORKFLOW } from './records/receipt-workflow.tsx'
import { createConnectionPage } from './session.ts'

/**
 * Fails at once with the missing id, rather than later on a null element.
 */
const place = (id: string) => {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page has no #${id}`)
  return element
}

const page = createConnectionPage({
  env: browserEnv(),
  hub: MHUB,
  watchTeacher: watchTeacherContext,
  loadReceipts,
  // Looked up when the list is mounted, not now: #receipt-workspace is drawn by Page and does not
  // exist yet.
  mountIndex: (options) => PE_RECEIPT_WORKFLOW.mount(place('receipt-workspace'), options),
  bookmark: createListBookmark(browserHistory),
  openScanner: PEComputerQR.open,
  pack: PE_M_LOCAL_TRANSFER.createBatches,
  ask,
})
place('page').innerHTML = MHUB.shell('', '连接教学电脑', '<div id="connection" class="connection"></div>')
render(<Page page={page} />, place('connection'))
// The bar on top leads to this page from everywhere else; here it leads on to what it speaks of.
place('m-queuebar').addEventListener('click', (event) => {
  // Taps on the bar beside its link keep their usual effect.
  if (!(event.target instanceof Element && event.target.closest('a'))) return
  event.preventDefault()
  // These cards come and go with the page's state, so they are sought on each tap. The first in
  // document order wins; with none there, the records open.
  const card = document.querySelector('#local-transfer-card, #cross-transfer-card, #old-data-card')
  if (card) card.scrollIntoView()
  else void page.openRecords()
})
void page.start()
