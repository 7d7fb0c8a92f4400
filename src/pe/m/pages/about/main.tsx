import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB } from '../../hub/hub-entry.ts'
// The way back leads through the pages that the teacher came by.
import '../../shell/navigation/navigation.ts'
import { AboutCard } from './about-card.tsx'

const page = document.getElementById('page') ?? document.body
page.innerHTML = MHUB.shell('', '关于与更新', '<div id="about"></div>')
const place = document.getElementById('about')
if (place) render(<AboutCard env={browserEnv()} />, place)
MHUB.mountChrome()
// The header says how the phone stands with the computer, which only a look at the computer can tell.
MHUB.getConfigFast().catch(() => undefined)
