/** Finds what can't be right in an exercise: a hand off its grip, or a limb in the floor, the trunk or the equipment. */
import { fleshOf } from './drawing/flesh.ts'
import { movementOf } from './figure/movement.ts'
import type { Exercise } from './figure/pose.ts'
import type { Shape } from './figure/shapes.ts'
import type { Body } from './figure/skeleton.ts'
import {
  across,
  add,
  cross,
  directionIn,
  distance,
  mix,
  pointIn,
  sub,
  times,
  unit,
  type Vec,
} from './figure/vectors.ts'

/**
 * Rounds to whole centimetres, so a depth of 0.034 reads as "3 cm".
 */
const centimetres = (metres: number) => `${Math.round(metres * 100)} cm`

/** Returns what is wrong, in words. Looks at nine moments of the movement. */
export function faultsOf(exercise: Exercise): string[] {
  // One body for each picture of the movement. The moments below are indices into this list.
  const { bodies } = movementOf(exercise)
  /** The worst case of each fault, by what it is. */
  const worst = new Map<string, { deep: number; when: number }>()
  // Spreads nine indices evenly from the first body to the last: 25 bodies give 0, 3, 6 and so on
  // up to 24. With fewer than nine bodies some indices coincide, and the Set drops the repeats.
  const moments = [...new Set(Array.from({ length: 9 }, (_, i) => Math.round((i * (bodies.length - 1)) / 8)))]
  // The fault's words are the key, so the same fault at several moments becomes one entry with its
  // greatest depth. Of equal depths the earliest stays, because the comparison is strict.
  for (const i of moments)
    for (const [what, deep] of faultsAt(bodies[i]!, exercise))
      if (deep > (worst.get(what)?.deep ?? 0)) worst.set(what, { deep, when: i / (bodies.length - 1) })
  return [...worst].map(
    ([what, { deep, when }]) => `${what} by ${centimetres(deep)} at ${Math.round(when * 100)}% of the way`,
  )
}

/**
 * Yields each fault as words and a depth in metres. The same words may come several times for one
 * body, once per point that is too deep, and the caller keeps the deepest. Each test has its own
 * tolerance, below which nothing is yielded.
 */
function* faultsAt(body: Body, exercise: Exercise): Generator<[string, number]> {
  for (const { side, miss } of body.arms)
    if (miss > 0.025) yield [`The ${side > 0 ? 'right' : 'left'} hand misses its place`, miss]
  for (const { side, miss } of body.legs)
    if (miss > 0.025) yield [`The ${side > 0 ? 'right' : 'left'} foot misses its place`, miss]
  // This object has state: near() further down narrows the cones that later measurements use. So
  // the tests of the floor, the trunk and the legs, which need all cones, have to run before the
  // loop over the equipment.
  const flesh = fleshOf(body)
  // The last number is how far the body part reaches around its point. A hand that lies flat gets
  // 0, a closed one 2.5 cm.
  const spots: [string, Vec, number][] = [
    ['The head', body.head.o, 0.1],
    ['The hips', body.hips.o, 0],
    ['The chest', body.chest.o, 0],
    ...body.arms.flatMap((arm): [string, Vec, number][] => [
      [`The ${arm.side > 0 ? 'right' : 'left'} elbow`, arm.elbow, 0.03],
      [`The ${arm.side > 0 ? 'right' : 'left'} hand`, arm.grip, arm.flat ? 0.0 : 0.025],
    ]),
    ...body.legs.flatMap((leg): [string, Vec, number][] => [
      [`The ${leg.side > 0 ? 'right' : 'left'} knee`, leg.knee, 0.045],
      [`The ${leg.side > 0 ? 'right' : 'left'} foot`, leg.ball, 0],
      [`The ${leg.side > 0 ? 'right' : 'left'} heel`, pointIn(leg.foot, [-0.05, -0.085, 0]), 0],
    ]),
  ]
  for (const [what, [x, y, z], radius] of spots) {
    // The floor is at height 0. Hips and chest are points deep inside the body, so for them the
    // skin counts too: if the spot 1 cm under the floor below them lies 4 cm inside the flesh, the
    // distance is -0.04 and the depth 0.04.
    const below = Math.max(
      radius - y,
      what === 'The hips' || what === 'The chest' ? -flesh.distance(x, -0.01, z) : 0,
    )
    if (below > 0.025) yield [`${what} is in the floor`, below]
  }
  for (const arm of body.arms) {
    const side = arm.side > 0 ? 'right' : 'left'
    for (const [what, p, radius] of [
      ['hand', arm.grip, 0.02],
      ['forearm', mix(arm.elbow, arm.grip, 0.5), 0.03],
      ['elbow', arm.elbow, 0.03],
    ] as const) {
      // Measures against the trunk's group alone, as the arm's own flesh would otherwise count. A
      // hand whose middle is 2 cm inside gives 0.02 + 0.02 = 0.04, which is over the limit.
      const inTrunk = radius - flesh.groupDistance(0, ...p)
      if (inTrunk > 0.035) yield [`The ${side} ${what} is in the trunk`, inTrunk]
      // The flesh has a neck but no head, so the head is taken as a ball of 8.5 cm.
      const inHead = radius + 0.085 - distance(p, body.head.o)
      if (inHead > 0.03) yield [`The ${side} ${what} is in the head`, inHead]
      // Both thighs and both shins. The words don't say which leg, so the deepest of the four is
      // what remains in the result.
      for (const group of [5, 6, 7, 8]) {
        const inLeg = radius - flesh.groupDistance(group, ...p)
        if (inLeg > 0.045) yield [`The ${side} ${what} is in a leg`, inLeg]
      }
    }
  }
  for (const piece of exercise.equipment ?? [])
    for (const shape of piece(body))
      for (const p of pointsOf(shape)) {
        const inHead = 0.085 - distance(p, body.head.o)
        if (inHead > 0.02) yield [`Something ${shape.colour} is in the head`, inHead]
        // Also chooses the cones that the next distance is measured with, so it has to come first.
        // If it finds none, the point is well away from the skin.
        if (!flesh.near(...p, 0.01)) continue
        const deep = -flesh.distance(...p)
        // A pad or a bench may press into the skin, but a bar can't.
        const stiff = 'rod' in shape && shape.radius < 0.03 && shape.colour !== 'band'
        if (deep > (stiff ? 0.02 : 0.04)) yield [`Something ${shape.colour} is in the body`, deep]
      }
}

/** Returns points all over a shape's surface, a few centimetres apart. */
function pointsOf(shape: Shape): Vec[] {
  if ('ball' in shape)
    return (
      [
        [1, 0, 0],
        [-1, 0, 0],
        [0, 1, 0],
        [0, -1, 0],
        [0, 0, 1],
        [0, 0, -1],
      ] as Vec[]
    ).map((d) => add(shape.ball, times(d, shape.radius)))
  if ('rod' in shape) {
    // A rod is sampled in rings along its length, at most 5 cm apart. One of 1.02 m has 21 steps
    // and so 22 rings. Up to a radius of 3 cm a ring is a single point on the middle line, above
    // that eight points on the surface.
    const [from, to] = shape.rod
    const along = unit(sub(to, from))
    const out = across([0.3, 0.9, 0.2], along)
    const aside = cross(along, out)
    const steps = Math.max(1, Math.ceil(distance(from, to) / 0.05))
    const around = shape.radius > 0.03 ? 8 : 1
    // The remainder of i picks the place on the ring, the whole part picks the ring.
    return Array.from({ length: (steps + 1) * around }, (_, i) => {
      const angle = ((i % around) / around) * 2 * Math.PI
      const r = around === 1 ? 0 : shape.radius
      const edge = add(times(out, r * Math.cos(angle)), times(aside, r * Math.sin(angle)))
      return add(mix(from, to, Math.floor(i / around) / steps), edge)
    })
  }
  const { box, size } = shape
  const points: Vec[] = []
  // A side of 30 cm gets 4 steps of 7.5 cm; even a very thin side gets one.
  const steps = size.map((s) => Math.max(1, Math.ceil(s / 0.08)))
  for (let i = 0; i <= steps[0]!; i++)
    for (let j = 0; j <= steps[1]!; j++)
      for (let k = 0; k <= steps[2]!; k++) {
        // Runs from -0.5 to 0.5 along each side. The ends come out exactly, as 0 and 1 minus a
        // half, so the comparison with 0.5 finds the points on a face and leaves out those inside
        // the box.
        const part = [i, j, k].map((n, axis) => n / steps[axis]! - 0.5)
        if (part.some((t) => Math.abs(t) === 0.5))
          points.push(
            add(box.o, directionIn(box, [part[0]! * size[0], part[1]! * size[1], part[2]! * size[2]])),
          )
      }
  return points
}
