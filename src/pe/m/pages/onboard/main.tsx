import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
// Covers the page when the teacher leaves it, as on every page.
import '../../hub/hub-entry.ts'
import { isOnboarded } from '../../shell/app/first-start.ts'
import { ConsentPage } from './consent-page.tsx'

const env = browserEnv()
/** Whoever has agreed is not asked again, and the way back does not lead here. */
const goOn = () => env.page.open(`index.html${env.page.address().search}`, 'replace')

if (isOnboarded(env)) goOn()
else render(<ConsentPage env={env} onAgreed={goOn} />, document.getElementById('page') ?? document.body)
