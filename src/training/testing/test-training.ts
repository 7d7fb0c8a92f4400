import { sha256Hex } from '../../kit/bytes/text-digest.ts'
import {
  type PhoneOptions,
  type TestApp,
  type TestPhone,
  type TestTab,
  testApp,
  testPhone,
} from '../../kit/env/test-env.ts'
import { createTraining, type Training } from '../create-training.ts'
import type { PageFrame, TrainingEnv } from '../training-env.ts'
import { type SmallCloud, smallCloud } from './small-cloud.ts'

export interface PageOptions {
  route?: string
  /** `peTeacherAccount` of a desktop workbench that frames the page. */
  workbench?: object
  /** Members to have otherwise, such as `INTEGRATED_TRAINING` or a real router. */
  env?: Partial<TrainingEnv>
}

export interface TrainingPage extends Training {
  tab: TestTab
  toasts: string[]
  /** The titles of the dialogs. */
  dialogs: string[]
  relaunches: string[]
  clipboard: string[]
  /** While true, the database cannot be opened. */
  trouble: { database: boolean }
}

export interface TrainingPhone {
  phone: TestPhone
  /** Teacher `a1` of school `s1` is signed in. */
  app: TestApp
  cloud: SmallCloud
  /** A page load that has linked nobody yet. */
  open(options?: PageOptions): TrainingPage
  /** A page load as the entry makes it in a host: linked, with its vault open, when all goes well. */
  launch(options?: PageOptions): Promise<TrainingPage>
}

/** A phone with the app around its pages, or without it when `browser` is set, and a small cloud. */
export function trainingPhone({
  browser = false,
  ...options
}: PhoneOptions & { browser?: boolean } = {}): TrainingPhone {
  const app = testApp()
  const cloud = smallCloud(app)
  const phone = testPhone({ fetch: cloud.fetch, ...(!browser && { app }), ...options })
  app.methods['h5Ticket'] = () => ({ ticket: 'ticket', expiresAt: phone.clock.now() + 90_000 })
  app.methods['trainingKey'] = ({ accountId, schoolId }) => ({
    trainingKey: sha256Hex(`${accountId}/${schoolId}`),
  })

  const open = (page: PageOptions = {}) =>
    openPage(phone, browser ? 'https://school.test' : 'https://localhost', page)
  return {
    phone,
    app,
    cloud,
    open,
    async launch(page) {
      const training = open(page)
      training.session.clearAppSession()
      await phone.clock.until(training.tab.outcome(training.host.linkFromHost(true)))
      await phone.clock.settle()
      return training
    },
  }
}

function openPage(phone: TestPhone, origin: string, options: PageOptions): TrainingPage {
  const { route = '/pages/training/index', workbench } = options
  const tab = phone.openTab({ address: `${origin}/training/index.html#${route}` })
  const seen: Omit<TrainingPage, keyof Training> = {
    tab,
    toasts: [],
    dialogs: [],
    relaunches: [],
    clipboard: [],
    trouble: { database: false },
  }
  const { databases } = tab.env
  const env: TrainingEnv = {
    ...tab.env,
    INTEGRATED_TRAINING: true,
    API_BASE: 'https://cloud.test',
    frame: frameAt(
      origin,
      '/training/index.html',
      workbench && frameAt(origin, '/start.html', undefined, workbench),
    ),
    databases: databases && {
      ...databases,
      open(name, version) {
        if (seen.trouble.database) throw new Error('The disk is full')
        return databases.open(name, version)
      },
    },
    router: {
      relaunch(to) {
        seen.relaunches.push(to)
        tab.env.page.rewriteAddress(`#${to}`)
      },
    },
    overlays: {
      toast: (text) => seen.toasts.push(text),
      confirm: async ({ title }) => seen.dialogs.push(title),
    },
    device: { signInCode: async () => undefined, copyText: async (text) => seen.clipboard.push(text) },
    ...options.env,
  }
  return { ...createTraining(env), ...seen }
}

function frameAt(origin: string, pathname: string, parent?: PageFrame, peTeacherAccount?: object): PageFrame {
  return {
    location: { origin, pathname },
    peTeacherAccount,
    get parent() {
      return parent ?? this
    },
  }
}
