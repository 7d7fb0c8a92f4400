/*
 * Joins the password form and the choice of a school into one flow and decides which card is
 * shown. An accepted login opens the school step, and entering a school resets the flow and
 * refreshes the account. Both steps share one set of calls, and the errand records why a signed-in
 * person has a form open. Call start once to attach the page events that reset the flow.
 */
import { computed, signal } from '@preact/signals'
import { type AccountIdentity, signedInAccount } from '../../../../../kit/account/snapshot.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { type Account, EXIT_EVENT, isSameAccount, STATE_EVENT } from '../account.ts'
import { bad } from '../message.ts'
import { PERSISTENCE_TEXTS } from '../view.ts'
import { createCalls } from './calls.ts'
import type { PasswordFormMode } from './checks.ts'
import { createForm } from './form.ts'
import { firstRole, keepRole, loginHeading } from './last-role.ts'
import { createSchoolStep, readSchools } from './school-step.ts'

/** What a signed-in person can begin from the account's card. */
export type Errand = 'switchSchool' | 'otherAccount' | 'bind' | 'close' | 'addSchool'

export type PasswordAuth = ReturnType<typeof createPasswordAuth>

/** The way from a password form over the choice of a school to an account, and which card shows on it. */
export function createPasswordAuth(env: Env, account: Account) {
  const calls = createCalls(account)
  const signedIn = () => signedInAccount(account.snapshot.value)
  // Names the form before it is declared, which works because a computed value is worked out only
  // when it is read.
  const role = computed(() => form.state.value.role)
  /** Lasts through the choice of a school: a choice that fails must stay in sight over the earlier account. */
  const errand = signal<Errand>()
  /** Who was signed in when the password was accepted. */
  let before: AccountIdentity | null = null
  // True from entering a school until the next reset or change of role.
  let hasSession = false

  const form = createForm({
    clock: env.clock,
    calls,
    role: firstRole(env),
    onLogin({ phone, schools, expiresAt }) {
      // Kept so that followAccount can tell the account that was already there from one that
      // arrives during the choice.
      before = signedIn()
      school.open({
        role: form.state.value.role,
        phone,
        schools: readSchools(schools),
        ticketExpiresAt: Number(expiresAt) || 0,
        note:
          errand.value === 'switchSchool'
            ? '从当前账号的学校里选一个进入，不用更换手机号。'
            : '登录成功。 请选择要进入的学校。',
      })
    },
    onClosed: () => env.page.emit(EXIT_EVENT),
  })

  const school = createSchoolStep({
    env,
    calls,
    onEntered({ persistence }, name) {
      const entered = form.state.value.role
      keepRole(env, entered)
      // Must come before hasSession is set, because reset puts it back to false.
      reset(entered)
      hasSession = true
      account.refresh()
      account.say(`已进入${name || '学校'}，${PERSISTENCE_TEXTS[persistence]}。`)
    },
    // The errand is left as it is, so a signed-in person still sees the login form with its
    // message instead of the bare account.
    onExpired() {
      const { role, typed } = form.state.value
      school.close()
      form.draw('login', role, { phone: typed.phone, message: bad('登录票据已过期，请重新登录。') })
    },
  })

  function reset(role: AccountIdentity['role'] = 'teacher'): void {
    errand.value = undefined
    hasSession = false
    school.close()
    form.draw('login', role)
  }

  // Drawing the form drops replies that are still out; the cancel then has the app forget a login
  // that waits for a school.
  function navigate(mode: PasswordFormMode, role = form.state.value.role): void {
    school.close()
    form.draw(mode, role, { phone: form.state.value.typed.phone })
    calls.cancel(role)
  }

  /** Somebody has been signed in by another way, such as a link code. */
  function followAccount(): void {
    const now = signedIn()
    // Acts only while a school choice is open and idle: without one, busy is undefined, not false.
    // While a school is being entered, onEntered does the reset itself.
    if (now && school.state.value?.busy === false && !isSameAccount(now, before)) reset(now.role)
  }

  return {
    form,
    school,
    role,
    card: computed((): 'entry' | 'school' | undefined => {
      // The school step comes first, even over a signed-in account; with an account and no errand
      // there is no card.
      if (school.state.value) return 'school'
      return signedIn() && !errand.value ? undefined : 'entry'
    }),
    welcome: () => loginHeading(env),
    navigate: (mode: PasswordFormMode) => navigate(mode),
    switchRole(): void {
      const { mode, role, typed } = form.state.value
      const other = role === 'teacher' ? 'parent' : 'teacher'
      // The new role's login is no longer a switch within the current account, and onLogin picks
      // its note by this errand.
      if (errand.value === 'switchSchool') errand.value = 'otherAccount'
      hasSession = false
      form.draw(mode, other, { phone: typed.phone })
      keepRole(env, other)
    },
    begin(wanted: Errand): void {
      errand.value = wanted
      // Two errands share the login form, while bind, close and addSchool are form modes
      // themselves. Signed out, the role is undefined and navigate falls back to the form's.
      navigate(wanted === 'switchSchool' || wanted === 'otherAccount' ? 'login' : wanted, signedIn()?.role)
    },
    /** Back to the account as it is. */
    giveUp(): void {
      errand.value = undefined
      navigate('login')
    },
    // Wrapped so that nothing a caller passes can land in the role parameter.
    reset: () => reset(),
    state: () => ({
      role: role.value,
      hasTicket: school.ticketAlive(),
      schools: school.state.value?.schools.length ?? 0,
      hasSession,
      mode: form.state.value.mode,
    }),
    start(): void {
      env.page.listen(STATE_EVENT, followAccount)
      env.page.listen(EXIT_EVENT, () => reset())
      env.page.on('pagehide', () => {
        // Browsers may keep a hidden page and show it again, so what was typed is cleared on
        // leaving.
        reset()
        calls.cancel('teacher')
      })
    },
  }
}
