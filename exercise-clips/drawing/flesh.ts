/**
 * The body's surface as a distance field: how far a point is from the skin, below 0 inside. Round cones follow the bones
 * and blend into each other, but only near the joint that connects them. So an arm beside the trunk doesn't melt into it.
 */
import type { Arm, Body, Leg } from '../figure/skeleton.ts'
import { add, distance, type Frame, frameAlong, pointIn, sub, type Vec } from '../figure/vectors.ts'

/**
 * The trunk's group, neck included. The check and the clothes use the group numbers 0 to 8 as
 * plain figures, so renumbering them here means changing those too.
 */
const CORE = 0
/** The limbs' groups, for the right and the left side. */
const UPPER_ARM = [1, 2] as const
const FOREARM = [3, 4] as const
const THIGH = [5, 6] as const
const SHIN = [7, 8] as const
/**
 * The trunk and four pairs of limb segments.
 */
export const GROUPS = 9

/** The numbers of one round cone: origin, three axes, width in two directions, radii, length, blending, group. */
const STRIDE = 20

/** How strongly a group blends within itself, in metres. */
const SOFTNESS = [0.04, 0.02, 0.02, 0.018, 0.018, 0.03, 0.03, 0.03, 0.03]

/**
 * One round cone in the room's coordinates, before it is packed into numbers.
 */
interface Cone {
  group: number
  from: Vec
  to: Vec
  /** Radii at both ends. */
  radii: readonly [number, number]
  /** The direction of the frame that `wide` stretches to the side. */
  front: Vec
  /**
   * Factors that stretch the cone along its frame's x and z; 1 leaves it round.
   */
  deep?: number
  wide?: number
}

/**
 * Takes the two ends in the bone's own frame and turns them into points of the room, so the tables
 * below hold for every pose.
 */
const cone = (
  group: number,
  frame: Frame,
  from: Vec,
  to: Vec,
  radii: readonly [number, number],
  { deep = 1, wide = 1 } = {},
): Cone => ({ group, from: pointIn(frame, from), to: pointIn(frame, to), radii, front: frame.x, deep, wide })

/**
 * A positive belly makes the waist flatter and moves it back: 0.018 gives a depth of 0.9 and a
 * shift of 9 mm. It has to stay below 0.18, where the depth would reach 0 and its inverse would be
 * infinite.
 */
function trunk({ hips, waist, ribs, chest, neck, belly = 0 }: Body): Cone[] {
  const both = (make: (side: number) => Cone[]) => [...make(1), ...make(-1)]
  return [
    cone(CORE, hips, [-0.005, -0.02, 0], [-belly / 2, 0.07 - belly / 2, 0], [0.1, 0.092 - belly / 2], {
      wide: 1.55,
    }),
    cone(CORE, waist, [0.004 - belly / 2, -0.03, 0], [0.006 - belly / 2, 0.1, 0], [0.089, 0.093], {
      deep: 1 - belly / 0.18,
      wide: 1.45,
    }),
    cone(CORE, ribs, [-belly / 3, 0.0, 0], [0.0, 0.13, 0], [0.098 - belly / 3, 0.104], { wide: 1.45 }),
    cone(CORE, chest, [-0.005, -0.012, -0.13], [-0.005, -0.012, 0.13], [0.052, 0.052]),
    cone(CORE, neck, [-0.01, -0.04, 0], [0.008, 0.09, 0], [0.06, 0.054]),
    ...both((s) => [
      cone(CORE, hips, [-0.05, -0.05, s * 0.07], [-0.035, 0.02, s * 0.075], [0.085, 0.06]),
      cone(CORE, chest, [0.062, -0.085, s * 0.05], [0.04, -0.06, s * 0.125], [0.052, 0.04]),
      cone(CORE, chest, [-0.045, -0.07, s * 0.09], [-0.035, -0.17, s * 0.095], [0.062, 0.05]),
      cone(CORE, chest, [-0.012, -0.09, s * 0.135], [-0.01, -0.22, s * 0.115], [0.045, 0.03]),
      cone(CORE, chest, [-0.02, 0.062, s * 0.035], [-0.012, 0.01, s * 0.135], [0.042, 0.038]),
    ]),
  ]
}

/**
 * The index selects the groups and has to match the arm's place in body.arms, right first.
 * Multiplying by side mirrors the offsets for the other arm.
 */
function armCones(arm: Arm, i: 0 | 1): Cone[] {
  const { upper, fore, side } = arm
  const [a, b] = [UPPER_ARM[i], FOREARM[i]]
  return [
    cone(a, upper, [0, 0.0, side * 0.008], [0, -0.1, side * 0.012], [0.059, 0.044]),
    cone(a, upper, [0, -0.06, 0], [0, -0.28, 0], [0.044, 0.038]),
    cone(a, upper, [0.018, -0.12, 0], [0.014, -0.2, 0], [0.035, 0.034]),
    cone(a, upper, [-0.02, -0.1, 0], [-0.014, -0.19, 0], [0.037, 0.032]),
    cone(b, fore, [0, 0, 0], [0, -0.262, 0], [0.038, 0.0235]),
    cone(b, fore, [0.004, -0.05, side * 0.006], [0.002, -0.12, side * 0.003], [0.042, 0.035]),
  ]
}

/**
 * Built like the arms. The two calf cones share an end point and the radius 0.047 there, so the
 * calf runs through without a step.
 */
function legCones(leg: Leg, i: 0 | 1): Cone[] {
  const { thigh, shin, side } = leg
  const [a, b] = [THIGH[i], SHIN[i]]
  return [
    cone(a, thigh, [0, -0.03, side * 0.004], [0, -0.41, 0], [0.084, 0.052]),
    cone(a, thigh, [0.026, -0.13, side * 0.008], [0.016, -0.33, 0], [0.06, 0.046]),
    cone(a, thigh, [-0.022, -0.12, 0], [-0.012, -0.33, 0], [0.058, 0.04]),
    cone(b, shin, [0.004, 0, 0], [0, -0.4, 0], [0.05, 0.031]),
    cone(b, shin, [-0.008, -0.03, 0], [-0.024, -0.13, side * 0.004], [0.044, 0.047]),
    cone(b, shin, [-0.024, -0.13, side * 0.004], [-0.008, -0.29, 0], [0.047, 0.033]),
  ]
}

/**
 * Its methods share state. Call closest() and extra() straight after distance(), as they read what
 * the last measurement left. After near(), all measurements see only the cones it chose, until the
 * next near().
 */
interface Flesh {
  /** Returns the distance to the skin. */
  distance(x: number, y: number, z: number): number
  /** Returns the distance to one group's surface alone. */
  groupDistance(group: number, x: number, y: number, z: number): number
  /** Chooses the cones that matter within `radius` of a point, and returns their number. */
  near(x: number, y: number, z: number, radius: number): number
  /** The group whose surface was closest in the last measurement. */
  closest(): number
  /** How much closer a thigh was than the trunk. */
  extra(): number
  /**
   * Encloses all cones, with 3 cm to spare on each side.
   */
  box: { low: Vec; high: Vec }
}

export function fleshOf(body: Body): Flesh {
  const cones = [
    ...trunk(body),
    ...armCones(body.arms[0], 0),
    ...armCones(body.arms[1], 1),
    ...legCones(body.legs[0], 0),
    ...legCones(body.legs[1], 1),
  ]
  // All cones lie in one flat array, 20 numbers each, which coneDistance reads by offset.
  const data = new Float64Array(cones.length * STRIDE)
  // Start values for finding the least and greatest coordinates. They assume a figure within 9 m
  // of the room's origin.
  const low = [9, 9, 9]
  const high = [-9, -9, -9]
  cones.forEach(({ group, from, to, radii, front, deep = 1, wide = 1 }, i) => {
    const frame = frameAlong(from, sub(to, from), front)
    const long = distance(from, to)
    // The sine of the angle at which the side of the cone leans. The radii have to differ by less
    // than the length, or the root below is not a number. For the long shin cone it is 0.019 /
    // 0.4, about 0.0475.
    const slope = (radii[0] - radii[1]) / long
    // The order is fixed by coneDistance: origin at 0, axes from 3, inverse stretches at 12 and
    // 13, radii at 14 and 15, then length, slope, its cosine, and the group at 19.
    const values = [
      ...from,
      ...frame.x,
      ...frame.y,
      ...frame.z,
      1 / deep,
      1 / wide,
      radii[0],
      radii[1],
      long,
      slope,
      Math.sqrt(1 - slope * slope),
      group,
    ]
    data.set(values, i * STRIDE)
    // Uses the widest stretch in all directions, which is generous but cuts nothing off. For the
    // large hip cone it is 0.1 * 1.55 = 0.155.
    const reach = Math.max(...radii) * Math.max(deep, wide)
    for (const end of [from, to])
      for (const axis of [0, 1, 2] as const) {
        low[axis] = Math.min(low[axis]!, end[axis] - reach)
        high[axis] = Math.max(high[axis]!, end[axis] + reach)
      }
  })
  // Eight points, right before left: elbows 0 and 1, shoulders 2 and 3, knees 4 and 5, hips 6 and
  // 7. The numbers passed to atJoint rely on this.
  const joints = new Float64Array(8 * 3)
  body.arms.forEach((arm, i) => {
    joints.set(arm.elbow, i * 3)
    joints.set(arm.shoulder, (2 + i) * 3)
  })
  body.legs.forEach((leg, i) => {
    joints.set(leg.knee, (4 + i) * 3)
    joints.set(leg.hip, (6 + i) * 3)
  })
  // The first count entries are the cones in use. At the start these are all of them.
  const chosen = new Int32Array(cones.length)
  let count = cones.length
  for (let i = 0; i < count; i++) chosen[i] = i
  const groups = new Float64Array(GROUPS)
  let closest = 0

  // Reduces the point to two numbers, the distance q from the axis and the height py along it.
  // Dividing by the stretch makes a wide cone round again, so the result is approximate there:
  // with a width of 1.55, a point 31 cm to the side counts as 20 cm away.
  function coneDistance(o: number, x: number, y: number, z: number): number {
    const dx = x - data[o]!
    const dy = y - data[o + 1]!
    const dz = z - data[o + 2]!
    const px = (dx * data[o + 3]! + dy * data[o + 4]! + dz * data[o + 5]!) * data[o + 12]!
    const py = dx * data[o + 6]! + dy * data[o + 7]! + dz * data[o + 8]!
    const pz = (dx * data[o + 9]! + dy * data[o + 10]! + dz * data[o + 11]!) * data[o + 13]!
    const q = Math.sqrt(px * px + pz * pz)
    const h = data[o + 16]!
    const b = data[o + 17]!
    const a = data[o + 18]!
    // Decides which part is nearest: below 0 the ball at the start, above a * h the ball at the
    // end, otherwise the leaning side. With equal radii, b is 0 and a is 1, so this is simply the
    // height.
    const k = -b * q + a * py
    if (k < 0) return Math.sqrt(q * q + py * py) - data[o + 14]!
    if (k > a * h) return Math.sqrt(q * q + (py - h) * (py - h)) - data[o + 15]!
    return q * a + py * b - data[o + 14]!
  }

  // A minimum with a rounded corner. If a and b are both 0.01 and k is 0.04, the result is 0.01 -
  // 0.0016 / 0.16 = 0, so the skin moves out by 1 cm where two cones meet. If they differ by k or
  // more, it is the plain minimum.
  function blend(a: number, b: number, k: number): number {
    const h = k - Math.abs(a - b)
    return h > 0 ? Math.min(a, b) - (h * h) / (4 * k) : Math.min(a, b)
  }

  /** Returns the blending of two groups that meet at a joint: strong near it, none further away. */
  function atJoint(
    joint: number,
    x: number,
    y: number,
    z: number,
    k: number,
    near: number,
    far: number,
  ): number {
    const dx = x - joints[joint * 3]!
    const dy = y - joints[joint * 3 + 1]!
    const dz = z - joints[joint * 3 + 2]!
    const away = Math.sqrt(dx * dx + dy * dy + dz * dz)
    // Falls in a straight line between the two distances. At an elbow, with 0.035, 0.05 and 0.1, a
    // point 7.5 cm away gets about 0.0175.
    return away <= near ? k : away >= far ? 1e-6 : (k * (far - away)) / (far - near) + 1e-6
  }

  function measure(x: number, y: number, z: number): void {
    // Here 1 means that no cone of the group was measured. It also serves as a distance of 1 m,
    // far from the skin.
    groups.fill(1)
    for (let i = 0; i < count; i++) {
      const o = chosen[i]! * STRIDE
      const group = data[o + 19]!
      const d = coneDistance(o, x, y, z)
      // The first cone of a group replaces the 1, later ones blend with what is there.
      groups[group] = groups[group] === 1 ? d : blend(groups[group]!, d, SOFTNESS[group]!)
    }
  }

  return {
    distance(x, y, z) {
      measure(x, y, z)
      closest = 0
      // Compares the groups before they are blended with each other. On a tie the lower number
      // stays.
      for (let g = 1; g < GROUPS; g++) if (groups[g]! < groups[closest]!) closest = g
      let all = groups[CORE]!
      // Right side, then left. Each limb is first joined at its middle joint and then to the trunk
      // at the shoulder or hip, each time with a softness that fades away from that joint. Limbs
      // without a chosen cone are skipped.
      for (let s = 0; s < 2; s++) {
        const upper = groups[1 + s]!
        const fore = groups[3 + s]!
        if (upper < 1 || fore < 1) {
          const arm = blend(upper, fore, atJoint(s, x, y, z, 0.035, 0.05, 0.1))
          all = blend(all, arm, atJoint(2 + s, x, y, z, 0.05, 0.08, 0.15))
        }
        const thigh = groups[5 + s]!
        const shin = groups[7 + s]!
        if (thigh < 1 || shin < 1) {
          const leg = blend(thigh, shin, atJoint(4 + s, x, y, z, 0.04, 0.06, 0.12))
          all = blend(all, leg, atJoint(6 + s, x, y, z, 0.06, 0.11, 0.19))
        }
      }
      return all
    },
    // Without blending between groups. It gives 1 if near() chose no cone of this group.
    groupDistance(group, x, y, z) {
      measure(x, y, z)
      return groups[group]!
    },
    near(x, y, z, radius) {
      count = 0
      for (let i = 0; i < cones.length; i++) {
        // Blending can bring the skin out beyond the single cones, so those up to 6 cm past the
        // radius are taken as well.
        if (coneDistance(i * STRIDE, x, y, z) < radius + 0.06) chosen[count++] = i
      }
      return count
    },
    closest: () => closest,
    // Above 0 where the nearer thigh is closer than the trunk, and limited to 10 cm either way.
    // The clothes use it to let the shorts end where a thigh meets the belly.
    extra: () => Math.max(-0.1, Math.min(0.1, groups[CORE]! - Math.min(groups[5]!, groups[6]!))),
    box: {
      low: add(low as unknown as Vec, [-0.03, -0.03, -0.03]),
      high: add(high as unknown as Vec, [0.03, 0.03, 0.03]),
    },
  }
}
