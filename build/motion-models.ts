/*
 * Builds each model's parts, packs them into one binary glTF file and writes it into the page
 * sources under the model's key, one after another, over any file already there.
 */
import { writeFile } from 'node:fs/promises'
import { basketballCourt, footballCourt } from './motion-models/courts.ts'
import { drillFigure, token } from './motion-models/figures.ts'
import { glbOf } from './motion-models/glb.ts'
import { medal, star, timer } from './motion-models/things.ts'

const folder = new URL('../src/pe/m/timing/motion/models/', import.meta.url)

const models = {
  timer,
  token,
  medal,
  star,
  'court-basketball': basketballCourt,
  'court-football': footballCourt,
  drill: drillFigure,
}

for (const [name, parts] of Object.entries(models)) {
  await writeFile(new URL(`${name}.glb`, folder), await glbOf(name, parts()))
}
