/*
 * Describes neck exercises in which the head nods under a weight, and one in which a hand is
 * brought to the side of the head. The plates and the harness are functions of the body, so they
 * are worked out from the position of the head. Hands on a plate are anchored to the head as well
 * and need no change between poses.
 */
import { band, bench, block, plate, seat } from '../equipment.ts'
import { bothSides, type Equipment, type Exercise } from '../figure/pose.ts'
import { add, pointIn, type Vec } from '../figure/vectors.ts'
import { onBench, seated } from './shared.ts'

/** A small plate that lies against the head and nods with it. */
const onHead =
  (at: Vec): Equipment =>
  (body) =>
    plate({ at: { on: 'head', at }, facing: body.head.x, radius: 0.12 })(body)

/** Straps around the head, from which a plate hangs on a chain. */
const harness: Equipment = (body) => {
  // Sixteen points of an oval around the head, 0.105 to front and back and 0.085 to the sides.
  // They are given in the head's own axes, so the ring tilts with it.
  const ring = Array.from({ length: 16 }, (_, i): Vec => {
    const angle = (i / 16) * 2 * Math.PI
    return pointIn(body.head, [0.105 * Math.cos(angle), 0.045, 0.085 * Math.sin(angle)])
  })
  // Added in the axes of the room, not the head's, so the knot stays straight below the same
  // offset however far the head tilts.
  const knot = add(body.head.o, [0.07, -0.26, 0])
  const weight = add(knot, [0, -0.24, 0])
  // The remainder closes the ring, joining point 15 to point 0. Points 3 and 13 mirror each other,
  // at 67.5 degrees to either side of the front, so the straps meet evenly at the knot.
  return [
    ...ring.flatMap((p, i) => band(p, ring[(i + 1) % ring.length]!)(body)),
    ...[3, 13].flatMap((i) => band(ring[i]!, knot)(body)),
    { rod: [knot, weight], radius: 0.006, colour: 'steel' },
    ...plate({ at: weight, facing: [0, 0, 1], radius: 0.13 })(body),
  ]
}

/**
 * Where hands hold a plate, they share its height and depth on the head and are 0.125 to the side,
 * just past its radius of 0.12. Change both together.
 */
export const neck: Record<number, Exercise> = {
  3054: {
    view: 60,
    above: 24,
    equipment: [onHead([0.12, 0.045, 0]), bench({ seat: 0.18, long: 0.5 })],
    poses: [
      {
        ...onBench,
        hands: { on: 'head', at: [0.12, 0.045, 0.125] },
        elbows: 'out',
        thumbs: 'up',
        head: -22,
      },
      { head: 38 },
    ],
  }, // Plate Neck Flexion
  4528: {
    view: 62,
    above: 22,
    equipment: [
      onHead([-0.125, 0.05, 0]),
      block({ at: [0.16, 0], size: [0.66, 0.07, 0.3], from: 0.38, colour: 'pad' }),
      block({ at: [0.16, 0], size: [0.4, 0.38, 0.08], colour: 'frame' }),
    ],
    poses: [
      {
        hips: [0, 0.56],
        lean: 90,
        feet: [-0.74, 0, 0.12],
        heels: 62,
        hands: { on: 'head', at: [-0.125, 0.05, 0.125] },
        elbows: 'out',
        thumbs: 'up',
        head: 48,
      },
      { head: -4 },
    ],
  }, // Plate Neck Extension
  4529: bothSides({
    view: 12,
    equipment: [bench()],
    still: 0,
    poses: [
      {
        ...seated,
        hips: [0, 0.555],
        hands: { on: 'thigh', at: [0.09, -0.3, 0.01] },
        elbows: 'out back',
        palms: 'flat',
        fingers: 'front',
        thumbs: 'in',
        right: {
          hands: { on: 'head', at: [0.015, 0.03, 0.098] },
          elbows: 'out down',
          fingers: 'up back',
          thumbs: 'down back',
        },
        time: 0.8,
        hold: 0.6,
      },
      {
        right: {
          hands: { on: 'thigh', at: [0.09, -0.3, 0.01] },
          elbows: 'out back',
          fingers: 'front',
          thumbs: 'in',
        },
        time: 0.8,
      },
    ],
  }), // Isometric Neck Side Hold
  4530: {
    view: 70,
    equipment: [harness, seat()],
    poses: [
      {
        ...seated,
        lean: 36,
        hands: { on: 'thigh', at: [0.09, -0.34, 0.01] },
        elbows: 'out back',
        palms: 'flat',
        thumbs: 'in',
        head: 38,
      },
      { head: -26 },
    ],
  }, // Head Harness Neck Extension
}
