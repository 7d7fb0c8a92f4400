import type { Object3D } from 'three'
import { copyOf, surfacesOf } from '../parts.ts'
import { type CourtPlayer, within } from '../shown.ts'
import type { Three } from '../supplies.ts'
import type { Content, Makings } from './content.ts'
import { labelOf } from './label.ts'
import { shotZones } from './shot-zones.ts'

const WIDTH = 3
const SPORTS = {
  football: { court: 'court-football', length: WIDTH / 0.66, ball: '#ffffff' },
  basketball: { court: 'court-basketball', length: WIDTH / 0.94, ball: '#f59e0b' },
} as const

/** A court with the players that it was mounted with; later lists only move and hide them. */
export async function courtContent({ three, options, model }: Makings): Promise<Content> {
  const sport = SPORTS[options.sport === 'football' ? 'football' : 'basketball']
  const [court, token] = await Promise.all([model(sport.court), model('token')])
  const pieces = new Map<string, Object3D>()
  for (const [id, player] of placed(options.players)) {
    pieces.set(id, player.kind === 'ball' ? ballOf(three, sport.ball) : figureOf(three, token, player))
  }
  const zones = shotZones(three)
  return {
    root: new three.Group().add(copyOf(court), zones.tiles, ...pieces.values()),
    framing: { width: 3.5, height: sport.length + 0.5 },
    arrange(shown) {
      const places = placed(shown.players)
      for (const [id, piece] of pieces) {
        const at = places.get(id)
        piece.visible = at !== undefined
        if (at) piece.position.set((within(at.x, 1) - 0.5) * WIDTH, (0.5 - within(at.y, 1)) * sport.length, 0)
      }
      if (shown.zones) zones.show(shown.zones.stats, shown.zones.selected)
    },
  }
}

/** Those with a place on the court, by id. */
function placed(players: readonly CourtPlayer[] | undefined): Map<string, CourtPlayer> {
  const found = new Map<string, CourtPlayer>()
  if (!Array.isArray(players)) return found
  for (const [index, player] of players.entries()) {
    if (Number.isFinite(player.x) && Number.isFinite(player.y)) found.set(String(player.id ?? index), player)
  }
  return found
}

function ballOf(three: Three, color: string): Object3D {
  const ball = new three.Mesh(
    new three.SphereGeometry(0.085, 20, 14),
    new three.MeshStandardMaterial({ color }),
  )
  return new three.Group().add(ball.translateZ(0.14))
}

function figureOf(three: Three, token: Object3D, { team, label }: CourtPlayer): Object3D {
  const figure = copyOf(token).translateZ(0.05)
  figure.scale.setScalar(0.65)
  for (const { material } of surfacesOf(figure)) {
    if (material.name.includes('Cobalt')) material.color.set(team === 1 ? '#ea580c' : '#496800')
  }
  const name = [...String(label ?? '')].slice(0, 6).join('') || '?'
  return new three.Group().add(figure, labelOf(three, name).translateY(0.2))
}
