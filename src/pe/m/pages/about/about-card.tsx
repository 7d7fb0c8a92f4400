/*
 * Shows which version is running and, when the button is pressed, looks for a newer one. The app's
 * info is read as one promise for each env, and both the version text and the check wait on that
 * promise. A finished check leaves either a message or an offer, which the small component at the
 * end turns into plain text or a download link.
 */
import { useEffect, useMemo, useState } from 'preact/hooks'
import type { Env } from '../../../../kit/env/env.ts'
import { BrandMark } from '../../../../kit/ui/brand-mark.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { type CheckOutcome, checkForUpdate, readAppInfo, versionText } from './update-check.ts'

/** Which version this is, and whether there is a newer one. */
export function AboutCard({ env }: { env: Env }) {
  const info = useMemo(() => readAppInfo(env), [env])
  const [version, setVersion] = useState('…')
  const [checking, setChecking] = useState(false)
  const [outcome, setOutcome] = useState<CheckOutcome>()
  useEffect(() => void info.then((known) => setVersion(versionText(env, known))), [env, info])

  const check = async () => {
    setChecking(true)
    // A failed request comes back as a message and is not thrown, so the next line still runs and
    // frees the button.
    setOutcome(await checkForUpdate(env, info))
    setChecking(false)
  }
  return (
    <section class="m-card">
      <div class="m-row">
        <BrandMark />
        <div class="m-grow">
          <h2>关于与更新</h2>
          <small>当前版本 {version}</small>
        </div>
      </div>
      <Button busy={checking} onPress={check}>
        {checking ? '正在检查…' : '检查更新'}
      </Button>
      <p role="status">{outcome && !checking && <Outcome {...outcome} />}</p>
    </section>
  )
}

const Outcome = (outcome: CheckOutcome) => {
  if ('message' in outcome) return <>{outcome.message}</>
  const { version, notes, url } = outcome.offer
  return (
    <>
      有新版本 v{version}：{notes}{' '}
      <a class="m-link" href={url} target="_blank" rel="noopener noreferrer">
        下载安装包
      </a>
    </>
  )
}
