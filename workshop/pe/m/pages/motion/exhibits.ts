/*
 * Describes the scenes that the motion page can mount, each as mounting options with a set of
 * named actions. An action gets the scene handle and its own press count. Where it has several
 * settings, it picks one from the count by remainder, so repeated presses cycle through them and
 * no state is kept here.
 */
import type { MotionHandle } from '../../../../../src/pe/m/timing/motion/mount.ts'
import type { CourtPlayer, MotionOptions } from '../../../../../src/pe/m/timing/motion/shown.ts'

/** A scene, and what a page can do with it. `presses` counts how often that action was chosen, from 1. */
export interface Exhibit {
  options: MotionOptions
  actions: Record<string, (scene: MotionHandle, presses: number) => void>
}

const players: CourtPlayer[] = [
  { id: 'a', x: 0.5, y: 0.25, team: 1, label: '7' },
  { id: 'b', x: 0.16, y: 0.55, team: 1, label: '安子墨' },
  { id: 'c', x: 0.84, y: 0.6, team: 1, label: '11' },
  { id: 'd', x: 0.42, y: 0.5, team: 2, label: '4' },
  { id: 'e', x: 0.68, y: 0.76, team: 2, label: '9' },
  { id: 'ball', kind: 'ball', x: 0.58, y: 0.3 },
]
/**
 * The index becomes the zone number: the first entry is zone 0 with 8 made out of 10.
 */
const shots = [8, 5, 4, 2, 6, 3, 1, 4, 5, 2].map((made, zone) => ({ zone, att: 10, made }))

/**
 * Odd presses give the top view, even ones the angled view. The star passes the count plus one, so
 * there it is the other way round.
 */
const view = (scene: MotionHandle, presses: number) => scene.setView(presses % 2 ? 'top' : 'angle')
const play = (scene: MotionHandle) => scene.play()
/**
 * An odd press mirrors y for everyone, ball included: 0.25 becomes 0.75. An even press sends the
 * original list, so the changes don't add up.
 */
const move = (scene: MotionHandle, presses: number) =>
  scene.setPosePlayers(players.map((player) => (presses % 2 ? { ...player, y: 1 - player.y } : player)))
const zones = (scene: MotionHandle, presses: number) => {
  // Empties the court before the zones are set. The second argument below runs from 1 to 10 and
  // then drops to 0.
  scene.setPosePlayers([])
  scene.setZones(shots, presses % 11)
}

export const exhibits: Record<string, Exhibit> = {
  表盘: {
    options: { kind: 'timer' },
    actions: {
      走时: (scene, presses) => scene.setRunning(presses % 2 === 1),
      // The time is absolute, not added on: the third press sets 15000.
      加五秒: (scene, presses) => scene.setTime(presses * 5000),
      // Gives 0.7, 0.4 and about 0.1, then null on every fourth press.
      进度: (scene, presses) => scene.setProgress(presses % 4 ? 1 - (presses % 4) * 0.3 : null),
      阶段: (scene, presses) => scene.setStages(presses % 7, 6),
    },
  },
  分组: {
    options: { kind: 'groups', groups: [4, 4, 3, 4].map((count) => ({ count })) },
    actions: { 入场: play, 视角: view },
  },
  奖牌: { options: { kind: 'medal' }, actions: { 入场: play } },
  星星: { options: { kind: 'star' }, actions: { 视角: (scene, presses) => view(scene, presses + 1) } },
  篮球: {
    options: { kind: 'court', players },
    actions: { 跑位: move, 命中率: zones, 视角: view },
  },
  足球: { options: { kind: 'court', sport: 'football', players }, actions: { 跑位: move, 视角: view } },
  动作: {
    options: { kind: 'drill' },
    actions: {
      // Goes through the pose in eighths: 0.125 up to 0.875, then back to 0.
      踏步: (scene, presses) => scene.setDrillPose('march', (presses % 8) / 8),
      侧并步: (scene, presses) => scene.setDrillPose('side-step', (presses % 8) / 8),
      // The count starts at 1, so the first press gives 'angle', then come 'side' and 'top'.
      视角: (scene, presses) => scene.setView(['top', 'angle', 'side'][presses % 3] ?? 'top'),
    },
  },
}
