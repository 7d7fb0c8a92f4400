import type { ZoneStat } from '../shown.ts'
import type { Three } from '../supplies.ts'
import { labelOf } from './label.ts'

/** From the far side to the basket; every row is centred. */
const ROWS = [[6, 7, 8, 9, 10], [4, 1, 2, 3, 5], [0]]
const NO_SHOTS = '#cbd5e1'

/** The eleven tiles over a court. They are built when they are first shown. */
export function shotZones(three: Three) {
  const tiles = new three.Group()
  let built: ReturnType<typeof tileOf>[] | undefined
  const build = () =>
    ROWS.flatMap((zones, row) =>
      zones.map((zone, column) => {
        const tile = tileOf(three, zone)
        tile.whole.position.set((column - (zones.length - 1) / 2) * 0.56, (1 - row) * 0.86, 0)
        tiles.add(tile.whole)
        return tile
      }),
    )
  return {
    tiles,
    show(stats: readonly ZoneStat[], selected: number | undefined) {
      built ??= build()
      for (const { zone, whole, paint } of built) {
        paint.color.set(zoneColour(stats.find((stat) => stat.zone === zone)))
        whole.position.z = zone === selected ? 0.11 : 0
      }
    },
  }
}

/** By the share of shots made; grey for figures that cannot be true. */
export function zoneColour(stat: ZoneStat | undefined): string {
  if (!stat) return NO_SHOTS
  const { att, made } = stat
  if (!Number.isFinite(att) || !Number.isFinite(made) || att <= 0 || made < 0 || made > att) return NO_SHOTS
  const rate = made / att
  return rate >= 0.5 ? '#4a851d' : rate >= 0.35 ? '#d97706' : '#dc4545'
}

function tileOf(three: Three, zone: number) {
  const paint = new three.MeshBasicMaterial({ transparent: true, opacity: 0.8 })
  const slab = new three.Mesh(new three.BoxGeometry(0.49, 0.7, 0.045), paint).translateZ(0.09)
  return { zone, paint, whole: new three.Group().add(slab, labelOf(three, String(zone))) }
}
