/*
 * Starts the training app in the browser: it builds the router, overlays and device, creates the
 * services from them, launches, and renders the app with those services in its context.
 */
import { render } from 'preact'
import { browserEnv } from '../kit/env/browser-env.ts'
import '../kit/ui/page.ts'
import { createTraining } from './create-training.ts'
import { createPageServices } from './page-kit/services.ts'
import { deskLoader, pageLoaders } from './pages/loaders.ts'
import { browserDevice } from './runtime/device/device.ts'
import { createOverlays } from './runtime/overlays/overlays.ts'
import { browserHistory } from './runtime/router/history.ts'
import { createRouter } from './runtime/router/router.ts'
import { App } from './shell/app.tsx'
import { launch } from './shell/launch.ts'
import { browserTrainingEnv } from './training-env.ts'
import { TrainingContext } from './use-training.ts'

const { clock } = browserEnv()
/**
 * The router and the overlays share one clock, and the same runtime goes both into the training
 * environment and into the page services.
 */
const runtime = {
  router: createRouter({ history: browserHistory(), clock }),
  overlays: createOverlays(clock),
  device: browserDevice(),
}
const services = createPageServices(createTraining(browserTrainingEnv(runtime)), runtime)

// Called before the first render, with the very services the pages will get.
launch(services)
render(
  <TrainingContext.Provider value={services}>
    <App pages={pageLoaders} desk={deskLoader} />
  </TrainingContext.Provider>,
  document.getElementById('app') ?? document.body,
)
