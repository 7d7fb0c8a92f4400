import type { FunctionComponent } from 'preact'
import { useEffect, useState } from 'preact/hooks'

/**
 * Parts of a page that are fetched together once it is drawn: until then nothing stands in their place. Where
 * they can't be fetched, the next one that is drawn tries again.
 */
export function lateParts<Parts>(load: () => Promise<Parts>) {
  let parts: Parts | undefined
  return <Props extends object>(pick: (parts: Parts) => FunctionComponent<Props>): FunctionComponent<Props> =>
    function LatePart(props) {
      const [drawn, draw] = useState(parts !== undefined)
      useEffect(() => {
        if (drawn) return
        load().then(
          (loaded) => {
            parts = loaded
            draw(true)
          },
          () => undefined,
        )
      }, [])
      if (!parts) return null
      const Part = pick(parts)
      return <Part {...props} />
    }
}
