/*
 * Builds the token and the drill figure from balls and columns with Z up. The token is one
 * assembled part standing on z = 0. The figure is many loose parts, and `posed` gives each its
 * name as `role` too, which `glbOf` stores in the node's extras.
 */
import { CapsuleGeometry } from 'three'
import type { Part } from './glb.ts'
import { ball, column, TURN } from './shapes.ts'

export function token(): Part[] {
  return [
    {
      name: 'Token',
      shapes: {
        Chalk: [column(0.19, 0.2, 0.03).translate(0, 0, 0.015)],
        Cobalt: [column(0.1, 0.15, 0.2).translate(0, 0, 0.13), ball(0.1).translate(0, 0, 0.22)],
        Skin: [ball(0.095).translate(0, 0, 0.4)],
      },
    },
  ]
}

/** Every part lies at the origin: the scene carries it to its joint, or stretches it along its bone. */
export function drillFigure(): Part[] {
  // The capsule is made along Y, so it is turned before it is scaled; the other way round, 0.85
  // would shorten its height instead of its depth.
  const trunk = new CapsuleGeometry(0.15, 0.24, 6, 20).rotateX(TURN / 4).scale(1.42, 0.85, 1)
  // Limbs are 1 long, so a scale along Z is the length they get. Their thicker end at -Z fits the
  // joint nearer the trunk: a thigh's 0.085 is the hip's radius, its 0.065 the knee's.
  return [
    posed('head', {
      Skin: [ball(0.125), column(0.05, 0.05, 0.12).translate(0, 0, -0.13)],
      Deep: [ball(0.127).translate(0, 0.022, 0.03)],
    }),
    posed('chest', { Track: [trunk.translate(0, 0, -0.04)] }),
    posed('pelvis', { Deep: [ball(0.14).scale(1.55, 0.9, 0.9)] }),
    ...['left', 'right'].flatMap((side) => [
      posed(`${side}-hip`, { Deep: [ball(0.085)] }),
      posed(`${side}-thigh`, { Deep: [column(0.065, 0.085, 1)] }),
      posed(`${side}-knee`, { Deep: [ball(0.065)] }),
      posed(`${side}-shin`, { Deep: [column(0.045, 0.065, 1)] }),
      posed(`${side}-foot`, { Gold: [ball(0.07).scale(1, 1.8, 0.85).translate(0, -0.045, -0.02)] }),
      posed(`${side}-shoulder`, { Track: [ball(0.072)] }),
      posed(`${side}-upper-arm`, { Track: [column(0.052, 0.068, 1)] }),
      posed(`${side}-elbow`, { Skin: [ball(0.048)] }),
      posed(`${side}-forearm`, { Skin: [column(0.036, 0.046, 1)] }),
      posed(`${side}-hand`, { Skin: [ball(0.05)] }),
    ]),
  ]
}

const posed = (role: string, shapes: Part['shapes']): Part => ({ name: role, role, shapes })
