/*
 * Handles a points page that cannot be used. For a refused class it draws a card with the scope
 * and the classes to switch to. For a start that ended in an error card it works on the finished
 * DOM instead: it looks up the class's stored journal and, if that belongs to the present binding,
 * puts a warning above the card.
 */
import { render } from 'preact'
import { useLayoutEffect } from 'preact/hooks'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { readClassAddress } from '../../../recording/class/roster.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import { PageFrame } from '../../../recording/start-page.tsx'
import { ScopeCard } from '../../../score-entry/class-scope/card.tsx'
import { PEClassScope } from '../../../score-entry/class-scope/pe-class-scope.tsx'
import { switchTargets } from '../../../score-entry/class-scope/resolve.ts'
import { pageLink } from '../../../score-entry/page-link.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { RefusedClass } from '../class/opening.ts'
import { classDraftId, DRAFT_KIND, type PointsDraft } from '../drafts/format.ts'

interface Props {
  config: HubConfig
  opened: RefusedClass
  token: string
  address: URL
}

/** Points live in the computer's books: without a computer, or a PE class there, this stands in the page's place. */
export function NoPoints({ config, opened: { place, scope }, token, address }: Props) {
  useLayoutEffect(() => PEClassScope.bindRefresh(document.body), [])
  const { className, classId } = place
  // Only a literal `true` counts as local. The two other pages are then offered if the class has a
  // name.
  const local = config.__local === true
  const query = { c: className, cid: classId, t: token }
  const withoutComputer = [
    { label: '改用点名签到', href: pageLink('rollcall', query) },
    { label: '改用随堂测试', href: pageLink('class', query) },
  ]
  return (
    <PageFrame page="points" title="课堂积分" address={address} token={token}>
      <ScopeCard
        scope={scope}
        context={{ className, classId, label: '宠物积分', local }}
        page="points"
        token={token}
        targets={switchTargets(config)}
        extra={local && className ? withoutComputer : []}
      />
    </PageFrame>
  )
}

interface Failed {
  hub: Pick<MHub, 'submissionBinding'>
  drafts: Pick<FormDrafts, 'read'>
  address: URL
  place: Element
}

/** Above the error card of a page that could not open: a tap that was on its way must not be given again. */
export function noteKeptJournal({ hub, drafts, address, place }: Failed): void {
  const card = place.querySelector('.m-authfail')
  // Without an error card the page has opened or was refused in the ordinary way, and there is
  // nothing to add.
  if (!card) return
  try {
    const { classId, className } = readClassAddress(address)
    // The draft is looked up by the class id, and by the class name when the address has no id.
    // There may be no draft at all, hence the optional access.
    const journal = drafts.read<PointsDraft>(DRAFT_KIND, classDraftId(classId || className))?.journal
    // A journal bound to another computer is passed over, because the warning tells the teacher to
    // go on checking with this one.
    if (!sameBinding(journal?.binding, hub.submissionBinding())) return
  } catch {
    // The note is an extra: if the address, the draft or the binding cannot be read, the error
    // card is left as it stands.
    return
  }
  // `render` takes charge of the children of its container, so the note gets an element of its own
  // and the card beside it stays untouched.
  const top = document.createElement('div')
  card.before(top)
  render(
    <Notice tone="warn">原来那组积分已保存在手机里，恢复原电脑连接后继续核对；请勿重复给学生记分</Notice>,
    top,
  )
}
