import type { FrameLocator, Page } from 'playwright-core'
import { inject, onTestFinished } from 'vitest'
import { CLOUD_API } from '../../src/kit/cloud-api.ts'
import { type Cloud, startCloud } from '../../stand-ins/cloud/index.ts'
import { type Computer, startComputer } from '../../stand-ins/computer/index.ts'
import { sharedBrowser } from './browser.ts'
import { failOnErrors, leadToCloud } from './phone.ts'

/** A teacher at a new computer with a new cloud. They are gone when the test ends. */
export interface Workbench {
  readonly page: Page
  /** What the workbench frames. */
  readonly tab: FrameLocator
  readonly computer: Computer
  readonly cloud: Cloud
  open(): Promise<unknown>
  /** Errors that pages report fail the test, except those with such a text. */
  expectError(text: RegExp): void
}

export async function newWorkbench(): Promise<Workbench> {
  const cloud = await startCloud({ knownAs: CLOUD_API })
  onTestFinished(() => cloud.close())
  const computer = await startComputer({ site: inject('site'), cloud })
  onTestFinished(() => computer.close())
  const context = await (await sharedBrowser()).newContext({
    viewport: { width: 1280, height: 800 },
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  onTestFinished(() => context.close())
  await leadToCloud(context, cloud)
  onTestFinished(() => context.unrouteAll({ behavior: 'ignoreErrors' }))
  const expectedErrors = failOnErrors(context)
  // A teacher who never saved a preset is told so by a 404.
  expectedErrors.push(/404.*\/sync\/work\//)
  const page = await context.newPage()
  return {
    page,
    tab: page.frameLocator('iframe'),
    computer,
    cloud,
    open: () => page.goto(computer.workbenchAddress),
    expectError: (text) => void expectedErrors.push(text),
  }
}
