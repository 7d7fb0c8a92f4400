/*
 * Lays out the account page from two sources: the account's view and the card that the password
 * flow asks for. The two are independent, so a form can stand above the card of somebody who is
 * signed in while they run an errand. The status card is there in either case, and a welcome takes
 * the place of the settings heading when the view has no account.
 */
import { useEffect } from 'preact/hooks'
import { BrandMark } from '../../../../kit/ui/brand-mark.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import '../../../../kit/ui/controls/field.css'
import './account.css'
import { EntryCard } from './cards/entry-card.tsx'
import { LinkCard } from './cards/link-card.tsx'
import { SchoolCard } from './cards/school-card.tsx'
import { SignedInCard } from './cards/signed-in-card.tsx'
import { StatusCard } from './cards/status-card.tsx'
import type { AccountPage } from './session.ts'

export function Page({ page }: { page: AccountPage }) {
  const { account, password } = page
  // Read during rendering, so that a change of the view or of the card draws the page again.
  const view = account.view.value
  const card = password.card.value
  return (
    <>
      <header class="m-top account-top">
        {!page.gated && (
          <a class="m-back" href="index.html?tab=me" aria-label="返回我的">
            <Icon name="chevron_left" />
          </a>
        )}
        <p class="m-row">
          <BrandMark />
          <b>澜跃 · 体育老师智慧工作台</b>
        </p>
      </header>
      <main class="m-main account">
        {view.account ? (
          <h1 class="m-bigtitle">
            账号设置<small>称呼、学校与账号，在这里管理。</small>
          </h1>
        ) : (
          <Welcome page={page} />
        )}
        {card === 'entry' && <EntryCard password={password} overAccount={view.account !== null} />}
        {card === 'school' && <SchoolCard password={password} />}
        <StatusCard view={view} />
        {view.retry && (
          <Button id="retry-button" look="ghost" icon="refresh" onPress={() => account.ask('status')}>
            重新检查账号状态
          </Button>
        )}
        {view.link && <LinkCard page={page} link={view.link} />}
        {view.account && <SignedInCard page={page} role={view.account.role} />}
        <p class="m-muted m-row">
          <Icon name="lock" />
          学生资料以本机保存为先，按您的授权传送。
        </p>
      </main>
    </>
  )
}

function Welcome({ page }: { page: AccountPage }) {
  // Signing out happens at the foot of the page, and the next person begins at its head.
  useEffect(() => {
    // Runs when the welcome appears, not on later snapshots, since peek does not subscribe. On a
    // first load without a snapshot the scroll position stays as it is.
    if (page.account.snapshot.peek()) scrollTo(0, 0)
  }, [page])
  // Either false, for a parent, or an empty text leaves the paragraph out.
  const hint = page.password.role.value === 'teacher' && page.firstStartHint.value
  return (
    <>
      <h1 class="m-bigtitle m-now account-hero">
        从容开课，安心归来<small>把课堂与操场，接在每一次打开之间。</small>
      </h1>
      {hint && (
        <p class="m-muted" id="account-first-start" role="status">
          {hint}
        </p>
      )}
    </>
  )
}
