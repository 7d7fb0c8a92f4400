/*
 * Lists what a signed-in account can do: rename, change school or account, see devices, bind a
 * phone, close the account and sign out. The rows hold no logic of their own and hand over to the
 * page's password, rename, account and switch-check objects. Changing school, changing account and
 * signing out first pass through the check for records on the phone, whose question appears in the
 * middle of the card. Scrolling and focus follow the signals of those objects.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { Errand } from '../password/auth.ts'
import type { Role } from '../password/checks.ts'
import { LONGEST_NAME, type Rename } from '../rename.ts'
import type { AccountPage } from '../session.ts'
import type { SwitchCheck } from '../switch-check.ts'
import { Form, MessageLine, MoreSettings, useReveal } from './pieces.tsx'

export function SignedInCard({ page, role }: { page: AccountPage; role: Role }) {
  const { account, password, rename, switchCheck, openDevices } = page
  // Decides on several rows: the display name and the devices are for teachers, adding a child's
  // school is for parents. The devices also need a page that supplies a way to open them.
  const isTeacher = role === 'teacher'
  // Opening the name form scrolls the card's top into view. Closing it gives a false cause and
  // moves nothing.
  const place = useReveal<HTMLElement>(rename.open.value, 'start')
  // Gives back a handler, so the errand begins on the press and not while the card is being drawn.
  const begin = (errand: Errand) => () => password.begin(errand)
  // Hands the action to the check instead of running it, so it can be held back until the records
  // were looked at. A new row that leaves the current account or school belongs behind this too;
  // binding a phone and adding a school go without it.
  const reviewed = (next: () => void) => () => switchCheck.review(next)
  return (
    <section class="m-block" id="signed-actions" ref={place}>
      <SectionHead title="个人资料" />
      {isTeacher && <DisplayName rename={rename} />}
      <div class="m-lanes">
        <ListRow
          icon="school"
          title="切换学校"
          note="换到当前账号的其他学校"
          onPress={reviewed(begin('switchSchool'))}
        />
        <ListRow
          icon="swap_horiz"
          title="登录另一账号"
          note="用其他手机号登录"
          onPress={reviewed(begin('otherAccount'))}
        />
        {!isTeacher && <ListRow icon="family_restroom" title="追加孩子的学校" onPress={begin('addSchool')} />}
      </div>
      <RecordsCheck check={switchCheck} />
      {isTeacher && openDevices && (
        <div class="m-lanes" id="device-actions">
          <ListRow
            id="devices-button"
            icon="computer"
            title="已连接的设备"
            note="查看并核对电脑连接请求"
            onPress={openDevices}
          />
        </div>
      )}
      <MoreSettings>
        <div class="m-lanes">
          <ListRow icon="phone" title="绑定手机号" onPress={begin('bind')} />
          <ListRow
            icon="person_off"
            title="注销账号"
            note="查看影响后，再决定是否注销"
            onPress={begin('close')}
          />
        </div>
      </MoreSettings>
      <Button
        id="logout-button"
        look="ghost"
        bad
        disabled={account.signingOut.value}
        onPress={reviewed(account.signOut)}
      >
        退出当前账号
      </Button>
    </section>
  )
}

/**
 * The one button both opens and closes the row. The hint stands outside the row, so the outcome of
 * a save can still be read after the row has closed.
 */
function DisplayName({ rename }: { rename: Rename }) {
  const open = rename.open.value
  const field = useRef<HTMLInputElement>(null)
  // Runs after the input is in the document, so an opening row gets the focus at once. With the
  // row closed there is no field and nothing happens. Without preventScroll the browser would
  // scroll to the input by itself and work against the card's own scrolling.
  useLayoutEffect(() => field.current?.focus({ preventScroll: true }), [open])
  return (
    <>
      <div class="m-lanes">
        <button
          type="button"
          id="pw-rename"
          aria-expanded={open}
          onClick={open ? rename.close : rename.begin}
        >
          <Icon name="badge" />
          <span class="m-grow">
            显示名称<small>在工作台中使用的称呼</small>
          </span>
          <span class="m-link">修改 ›</span>
        </button>
        {open && (
          <Form id="pw-rename-row" onSubmit={rename.save}>
            <div class="account-field">
              <label for="pw-rename-input">新的显示名称</label>
              <input
                class="m-input"
                id="pw-rename-input"
                ref={field}
                maxLength={LONGEST_NAME}
                placeholder="如：王老师"
                value={rename.typed.value}
                onInput={(event) => {
                  // Kept in the rename object and not in this component, because saving takes no
                  // argument and reads the text from there.
                  rename.typed.value = event.currentTarget.value
                }}
              />
            </div>
            <div class="account-pair">
              <Button id="pw-rename-cancel" look="small ghost" onPress={rename.close}>
                取消
              </Button>
              <Button id="pw-rename-save" look="small" disabled={rename.busy.value} onPress={rename.save}>
                保存名称
              </Button>
            </div>
          </Form>
        )}
      </div>
      <MessageLine id="pw-rename-hint" message={rename.hint.value} />
    </>
  )
}

function RecordsCheck({ check }: { check: SwitchCheck }) {
  const asked = check.asked.value
  // Another question, even with the same words, is a new cause if it is a new object, and is
  // scrolled to the centre again. The hook comes before the early return to keep the order of
  // hooks the same.
  const place = useReveal<HTMLDivElement>(asked, 'center')
  // Without an open question there is nothing to confirm, so the button that continues the switch
  // exists only beside its warning.
  if (!asked) return null
  return (
    <div class="m-block" id="account-transfer-check" ref={place}>
      <Notice tone="warn">{asked.note}</Notice>
      <div class="account-links">
        <a class="m-link" href="connection.html">
          查看手机里的登记与待传状态 ›
        </a>
      </div>
      <Button onPress={check.confirm}>已核对，继续切换</Button>
    </div>
  )
}
