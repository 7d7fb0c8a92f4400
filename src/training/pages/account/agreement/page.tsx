/*
 * Renders the document that the route's `type` selects, as a dated heading, an intro and a block
 * per section. It holds no state and waits for nothing, because the texts are constants in the
 * bundle.
 */
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { useRouteQuery } from '../../../runtime/page/life.ts'
import { documentOf } from './documents.ts'

export function Agreement() {
  // `get` gives null when the address has no type, which `documentOf` accepts.
  const { title, updated, intro, sections } = documentOf(useRouteQuery().get('type'))
  return (
    <article class="m-main">
      <Notice>以下为要点摘要，运营方的完整文本尚待提供。</Notice>
      <h2 class="m-bigtitle">
        {title}
        <small>{updated}</small>
      </h2>
      <p>{intro}</p>
      {sections.map(({ heading, body }) => (
        <section key={heading} class="m-block">
          <SectionHead title={heading} />
          {body.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </section>
      ))}
    </article>
  )
}
