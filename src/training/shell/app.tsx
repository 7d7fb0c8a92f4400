/*
 * Builds the whole view for one of three settings: under a desktop training host, inside the phone
 * app, or by itself. The router's top path sets the document title and, together with the setting,
 * decides which bar is drawn. The outlet is mounted in all three, but under a desktop host it
 * stays hidden and the desk view is drawn as well.
 */
import { useCallback, useEffect, useLayoutEffect } from 'preact/hooks'
import { isShellExempt } from '../routes/route-classes.ts'
import { pageTitle, type RoutePath } from '../routes/routes.ts'
import { OverlayHost } from '../runtime/overlays/host.tsx'
import { Fetched, type PageLoader } from '../runtime/page/fetched.tsx'
import { Outlet } from '../runtime/page/outlet.tsx'
import { useTraining } from '../use-training.ts'
import { TrainingStorageGate } from '../vault/gate-view.tsx'
import { TrainingChrome } from './chrome/chrome.tsx'
import { offerToDesktop } from './desktop-entries.ts'
import { PlainBar } from './plain-bar.tsx'
import { startWorkSettingsAutoSync } from './preset-auto-sync.ts'
import './app.css'

export interface AppProps {
  pages: Readonly<Record<RoutePath, PageLoader>>
  desk: PageLoader
}

/** The root view: the shell that suits where the application runs, the vault's gate, the pages. */
export function App({ pages, desk }: AppProps) {
  const services = useTraining()
  const { env, router, overlays, desktop, navigation } = services
  const framed = desktop.desktopTrainingHost() !== undefined
  const inApp = !framed && navigation.isIntegratedTraining()
  const { path } = router.top.value

  useEffect(() => startWorkSettingsAutoSync(services), [services])
  useLayoutEffect(() => (framed ? offerToDesktop(services) : undefined), [services, framed])
  useLayoutEffect(() => {
    document.title = pageTitle(path)
  }, [path])

  // Must stay the same function between renders: the outlet's frames memoise their content on it,
  // so a new one would draw every living page again.
  const drawPage = useCallback((wanted: RoutePath) => <Fetched loader={pages[wanted]} />, [pages])

  return (
    <>
      {framed && <Fetched loader={desk} />}
      {inApp && <TrainingChrome />}
      {!framed && (!inApp || isShellExempt(path)) && <PlainBar leadsOut={!inApp} />}
      <TrainingStorageGate desktop={framed} />
      <main hidden={framed}>
        <Outlet router={router} world={env.page} draw={drawPage} />
      </main>
      <OverlayHost overlays={overlays} />
    </>
  )
}
