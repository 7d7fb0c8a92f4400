import type { Env } from '../../../../kit/env/env.ts'

export interface Tour {
  auto(): void
}

/** Starts the first-visit tour on the home page, and there alone. It may fail without anybody noticing. */
export function bootTour(
  env: Pick<Env, 'page'>,
  page: Document | undefined,
  load?: () => Promise<Tour>,
): void {
  if (!page || !load || !/(?:\/|index\.html)$/i.test(env.page.address().pathname)) return
  const start = () => {
    load()
      .then((tour) => tour.auto())
      .catch(() => undefined)
  }
  if (page.readyState === 'loading') page.addEventListener('DOMContentLoaded', start, { once: true })
  else start()
}
