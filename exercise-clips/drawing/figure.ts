/** Puts the figure and its equipment into a picture. */
import { type Glow, glowsOf } from '../figure/muscles.ts'
import type { Shape } from '../figure/shapes.ts'
import type { Body } from '../figure/skeleton.ts'
import { at, distance, type Frame, pointIn, seenFrom, type Vec } from '../figure/vectors.ts'
import { fleshOf } from './flesh.ts'
import {
  ball,
  box,
  ears,
  face,
  fist,
  flatHand,
  hair,
  lips,
  rod,
  rodFrame,
  SOLE,
  shoe,
  sole,
} from './parts.ts'
import type { Picture } from './picture.ts'
import { type Surface, surfaceOf } from './surface.ts'

/**
 * The grid step for the body in metres, coarser than the 2.5 to 7 mm of the parts in parts.ts.
 */
const CELL = 0.013
/**
 * Keeps a distance from a hem within 5 cm either way. The thickness below already reaches its
 * limit 1 cm inside the hem, so this doesn't change it.
 */
const limited = (x: number) => Math.max(-0.05, Math.min(0.05, x))

/** Adds the body between neck, wrists and ankles: skin, clothes, and the muscles that work. */
function addFlesh(picture: Picture, body: Body, muscles: readonly number[], only?: 'left' | 'right'): void {
  const flesh = fleshOf(body)
  const surface = surfaceOf(flesh, flesh.box.low, flesh.box.high, CELL)
  const glows = glowsOf(body, muscles, only)
  // Points and normals have three numbers for each corner, tags and extra one. These are the
  // surface's own arrays, so moving the points below changes the surface that goes into the
  // picture.
  const { points, normals, tags, extra } = surface
  const paint = new Float32Array(points.length)
  for (let i = 0; i < points.length; i += 3) {
    // Taken before the point moves, so clothes and glow are decided on the bare skin.
    const p: Vec = [points[i]!, points[i + 1]!, points[i + 2]!]
    const group = tags[i / 3]!
    const [clothes, shorts] = clothesAt(body, group, p, extra[i / 3]!)
    paint[i] = clothes
    paint[i + 1] = shorts
    paint[i + 2] = glowAt(glows, group, p)
    // Clothes are a few millimetres thick, and loose at their ends.
    const thick = clothes <= 0 ? 0 : 0.002 + Math.min(0.004, clothes * 0.4) + (shorts > 0 ? 0.002 : 0)
    // Pushes the point along its normal. At 5 mm inside the hem that is 0.002 + 0.002, or 4 mm,
    // and 6 mm where there are shorts as well. The most is 8 mm.
    for (let axis = 0; axis < 3; axis++) points[i + axis] = points[i + axis]! + normals[i + axis]! * thick
  }
  picture.addFlesh(surface, paint)
}

/** Returns how far a point is inside the clothes, and inside the shorts. */
function clothesAt(body: Body, group: number, p: Vec, leg: number): [number, number] {
  // The shorts end at the waist, and in a deep squat where the thighs touch the belly.
  const shorts = limited(Math.max(0.085 - seenFrom(body.hips, p)[1], leg))
  if (group === 0) {
    const [x, y, z] = seenFrom(body.chest, p)
    // Below a height of 8.5 cm in the chest's frame this is a ball, above it an upright cylinder,
    // both of 8.8 cm. A point on the neck 5 cm from the axis gives 0.05 - 0.088 = -0.038, so it is
    // bare.
    const collar = Math.hypot(x - 0.005, Math.min(0, y - 0.085), z) - 0.088
    return [limited(collar), shorts]
  }
  // Heights along a limb are negative below its upper joint. The sleeve ends 15.5 cm down: at
  // -0.13 the value is 0.025, inside; at -0.17 it is -0.015, outside.
  if (group <= 2) return [limited(seenFrom(body.arms[group === 1 ? 0 : 1].upper, p)[1] + 0.155), -0.05]
  // The legs of the shorts end 29 cm below the hip by the same reckoning.
  if (group === 5 || group === 6)
    return [limited(seenFrom(body.legs[group === 5 ? 0 : 1].thigh, p)[1] + 0.29), shorts]
  // Forearms and shins are bare.
  return [-0.05, -0.05]
}

/**
 * Returns the strongest glow at a point, from 0 to 0.95. Overlapping glows don't add up, as the
 * greatest one counts.
 */
function glowAt(glows: readonly Glow[], group: number, p: Vec): number {
  const on = group === 0 ? 'trunk' : group <= 4 ? 'arm' : 'leg'
  let most = 0
  for (const glow of glows) {
    // Trunk and legs share their glows, so that one can run on across the hip. Arms take theirs
    // from arm glows alone, and an arm that touches the trunk doesn't light it up.
    const near = glow.on === on || (glow.on !== 'arm' && on !== 'arm')
    if (!near) continue
    // Odd groups are on the right side, even ones on the left.
    if (on !== 'trunk' && glow.on === on && (group % 2 ? 1 : -1) !== glow.side) continue
    const [x, y, z] = seenFrom(glow.frame, p)
    const away = Math.hypot(
      (x - glow.middle[0]) / glow.size[0],
      (y - glow.middle[1]) / glow.size[1],
      (z - glow.middle[2]) / glow.size[2],
    )
    // The value of away is 1 on the edge of the muscle's ellipsoid. The glow is full up to 0.6 and
    // gone from 1.05, with a smooth step between: at 0.825, t is 0.5 and so is the result.
    const t = Math.max(0, Math.min(1, (1.05 - away) / 0.45))
    most = Math.max(most, t * t * (3 - 2 * t))
  }
  return most * 0.95
}

/** Bends the shoe at the ball of the foot, so that the toes stay on the ground when the heel is lifted. */
function bentAtBall(flat: Surface, degrees: number): Surface {
  if (Math.abs(degrees) < 1) return flat
  // Copies first, because shoe() and sole() return the same surface at every call. Bending that
  // one in place would add up from picture to picture.
  const [points, normals] = [flat.points.slice(), flat.normals.slice()]
  for (let i = 0; i < points.length; i += 3) {
    // The bend grows from none at x = 0.1 to full at 0.145. Halfway, a bend of 30 degrees turns a
    // point by 15, which spreads the crease over 4.5 cm.
    const share = Math.max(0, Math.min(1, (points[i]! - 0.1) / 0.045))
    const angle = (degrees * share * Math.PI) / 180
    const [c, s] = [Math.cos(angle), Math.sin(angle)]
    // The turn is around a line at the bottom of the sole, under the ball of the foot, so that
    // this spot stays where it is.
    const [x, y] = [points[i]! - 0.125, points[i + 1]! - SOLE]
    points[i] = 0.125 + x * c - y * s
    points[i + 1] = SOLE + x * s + y * c
    const [nx, ny] = [normals[i]!, normals[i + 1]!]
    normals[i] = nx * c - ny * s
    normals[i + 1] = nx * s + ny * c
  }
  return { ...flat, points, normals }
}

function addHead(picture: Picture, head: Frame): void {
  picture.add(face(), head, 'skin')
  picture.add(ears(), head, 'skin')
  picture.add(lips(), head, 'lips')
  picture.add(hair(), head, 'hair')
  const on = (x: number, y: number, z: number) => pointIn(head, [x, y, z])
  // The eye's front is at 0.0812 + 0.0088 = 0.09 and the white's at 0.0745 + 0.0145 = 0.089, so
  // the eye stands out by 1 mm and isn't hidden.
  for (const s of [1, -1]) {
    picture.add(ball(0.0145), at(head, on(0.0745, 0.004, s * 0.0305)), 'white')
    picture.add(ball(0.0088), at(head, on(0.0812, 0.004, s * 0.031)), 'eye')
    const brow = [on(0.0885, 0.0275, s * 0.016), on(0.08, 0.0265, s * 0.045)] as const
    addShape(picture, { rod: brow, radius: 0.0032, colour: 'hair' })
  }
}

export function addShape(picture: Picture, shape: Shape): void {
  if ('rod' in shape) {
    const [from, to] = shape.rod
    const long = distance(from, to)
    // A rod of 1 mm or less is left out, since its two ends hardly give a direction for the frame.
    if (long > 0.001) picture.add(rod(shape.radius, long), rodFrame(from, to), shape.colour)
  } else if ('box' in shape) picture.add(box(shape.size), shape.box, shape.colour)
  else
    picture.add(ball(shape.radius), { o: shape.ball, x: [1, 0, 0], y: [0, 1, 0], z: [0, 0, 1] }, shape.colour)
}

export function addFigure(
  picture: Picture,
  body: Body,
  muscles: readonly number[],
  only?: 'left' | 'right',
): void {
  addFlesh(picture, body, muscles, only)
  addHead(picture, body.head)
  // One model serves both hands; the last argument marks the left one. The shoes work the same
  // way.
  for (const arm of body.arms) picture.add(arm.flat ? flatHand() : fist(), arm.hand, 'skin', arm.side < 0)
  for (const leg of body.legs) {
    // Shoe and sole need the same bend, or they would come apart at the toes.
    picture.add(bentAtBall(shoe(), leg.toeBend), leg.foot, 'shoe', leg.side < 0)
    picture.add(bentAtBall(sole(), leg.toeBend), leg.foot, 'sole', leg.side < 0)
  }
}
