import type { Page } from 'playwright-core'
import { walkAway } from '../support/fitness.ts'
import { type TrainingPhone, trainingPhone } from '../support/training.ts'

/** Somebody with a phone in their hand, who taps and reads only what is on its screen. */
export interface Person {
  readonly phone: TrainingPhone
  /** Another one after the app was ended. */
  readonly page: Page
  tap(name: string | RegExp): Promise<void>
  see(text: string | RegExp): Promise<void>
}

export interface Teacher extends Person {
  /** A tab of the bar at the foot, which home page and training application share. */
  goTo(tab: '工作台' | '课堂' | '训练' | '记录' | '我的'): Promise<void>
  /** The phone's back key, from a page that the home page has opened. */
  goBack(): Promise<void>
  /** An entry of the tab 课堂, for this class. */
  open(entry: string, className: string): Promise<void>
  startAppAnew(): Promise<void>
  /** Neither computer nor cloud can be reached; gives the way back. */
  leaveWifi(): Promise<() => Promise<void>>
}

/** For a machine that runs many scenarios at once. */
export const PATIENCE = { timeout: 60_000 }

export function personWith(phone: TrainingPhone): Person {
  return {
    phone,
    get page() {
      return phone.page
    },
    tap(name) {
      const { page } = phone
      const controls = page.getByRole('button', { name }).or(page.getByRole('link', { name }))
      return controls.first().tap()
    },
    see: (text) => phone.page.getByText(text).filter({ visible: true }).first().waitFor(),
  }
}

/** She has just installed the app on a cheap phone. */
export async function meetTeacher(): Promise<Teacher> {
  const phone = await trainingPhone({ state: 'signedOut', size: 'cheap' })
  const person = personWith(phone)
  const bar = () => phone.page.getByRole('navigation', { name: /主导航$/ })

  const teacher: Teacher = Object.assign(person, {
    goTo: (tab: string) => bar().getByRole('button', { name: tab }).tap(),
    async goBack() {
      phone.app.happen({ kind: 'back' })
      await bar().waitFor()
    },
    async open(entry: string, className: string) {
      await teacher.goTo('课堂')
      await teacher.tap(/^当前班级.*切换班级/)
      await teacher.tap(`${className}（`)
      await teacher.tap(new RegExp(`^${entry}`))
    },
    async startAppAnew() {
      await phone.endApp()
      await phone.open('index.html')
    },
    async leaveWifi() {
      const walkBack = walkAway(phone)
      phone.app.reachCloud(false)
      await phone.cutCloud(true)
      return async () => {
        await phone.cutCloud(false)
        phone.app.reachCloud(true)
        walkBack()
      }
    },
  })
  return teacher
}
