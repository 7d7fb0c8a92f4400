import { copyOf } from '../parts.ts'
import { type Content, hop, type Makings, stillToGo } from './content.ts'

export async function medalContent({ three, model }: Makings): Promise<Content> {
  const medal = copyOf(await model('medal'))
  return {
    root: new three.Group().add(medal),
    arrange(_shown, entrance) {
      medal.rotation.y = -0.7 * stillToGo(entrance)
      medal.position.y = 0.12 * hop(entrance)
    },
  }
}

export async function starContent({ model }: Makings): Promise<Content> {
  return { root: copyOf(await model('star')) }
}
