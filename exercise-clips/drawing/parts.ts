/** The rigid parts of the figure: head, hands and shoes. Each is modelled once and then moves with its bone. */
import { type Frame, frameAlong, length, room, sub, type Vec } from '../figure/vectors.ts'
import { type Surface, surfaceOf } from './surface.ts'

/** A round cone between two points, or a ball if they are the same. */
type Piece = readonly [from: Vec, to: Vec, radius: number, radiusThere?: number]

/**
 * Shared by all surfaces built from outlines and boxes, which have no groups.
 */
const NONE = new Uint8Array(0)
const NOTHING = new Float32Array(0)

/**
 * What modelled() needs for one part: its pieces, how softly they blend, and the space and grid
 * step in which the surface is looked for. The space has to hold the whole part.
 */
interface Model {
  pieces: readonly Piece[]
  soft: number
  /** Cuts the part off below the first height, and above the second. */
  above?: number
  below?: number
  low: Vec
  high: Vec
  cell: number
}

/**
 * Turns a list of pieces into a surface through a distance function, as for the body but without
 * groups or joints. The default heights of -1 and 1 cut nothing, since the parts are far smaller
 * than that.
 */
function modelled({ pieces, soft, above = -1, below = 1, low, high, cell }: Model): Surface {
  // Done once per piece, as the distance is asked for at many points. A ball has an axis of length
  // 0; the floor of 1e-12 keeps the division below from being 0 / 0, so t becomes 0.
  const rows = pieces.map(([from, to, r1, r2 = r1]) => {
    const axis = sub(to, from)
    const long = length(axis)
    return { from, axis, square: Math.max(1e-12, long * long), r1, wider: r2 - r1 }
  })
  const distance = (x: number, y: number, z: number) => {
    let all = 1
    for (const { from, axis, square, r1, wider } of rows) {
      const dx = x - from[0]
      const dy = y - from[1]
      const dz = z - from[2]
      // The nearest place on the axis, held between its ends. The radius there is interpolated:
      // halfway between 0.038 and 0.036 it is 0.037.
      const t = Math.max(0, Math.min(1, (dx * axis[0] + dy * axis[1] + dz * axis[2]) / square))
      const ex = dx - axis[0] * t
      const ey = dy - axis[1] * t
      const ez = dz - axis[2] * t
      const d = Math.sqrt(ex * ex + ey * ey + ez * ez) - r1 - wider * t
      // The same rounded minimum as in the flesh. Each piece blends with the result of those
      // before it.
      const h = soft - Math.abs(all - d)
      all = Math.min(all, d) - (h > 0 ? (h * h) / (4 * soft) : 0)
    }
    // The greater value wins, which cuts the shape with a flat plane. For the shoe, above is
    // -0.085 + 0.012 = -0.073, so a point at -0.08 is 7 mm outside however deep in the pieces it
    // lies.
    return Math.max(all, above - y, y - below)
  }
  return surfaceOf({ distance }, low, high, cell)
}

/**
 * Makes the value at the first call and returns that same object afterwards. Callers share it and
 * must copy it before they change it, as the bending of the shoes does.
 */
function once<T>(make: () => T): () => T {
  let made: T | undefined
  return () => {
    made ??= make()
    return made
  }
}

const made = new Map<string, Surface>()
/** Returns the surface that was made for this key before, or makes it. */
function kept(key: string, make: () => Surface): Surface {
  // The key has to contain everything that shapes the surface. Sizes are rounded in it, radii to
  // millimetres and lengths to centimetres, so nearly equal shapes share the one that was made
  // first.
  const surface = made.get(key) ?? make()
  made.set(key, surface)
  return surface
}

/**
 * The places of the four fingers along z, used by both hands.
 */
const FINGERS = [-0.033, -0.011, 0.011, 0.032]

/** Closed around a bar of 3 cm that runs through the origin along z. The thumb is at the end of z, the wrist at +y. */
export const fist = once(() =>
  modelled({
    pieces: [
      [[0, 0.095, -0.004], [-0.02, 0.03, -0.016], 0.0195, 0.019],
      [[0, 0.095, 0.004], [-0.02, 0.03, 0.016], 0.0195, 0.02],
      [[-0.022, 0.03, -0.026], [-0.023, -0.008, -0.03], 0.015],
      [[-0.022, 0.03, 0], [-0.024, -0.008, 0], 0.016],
      [[-0.022, 0.03, 0.024], [-0.023, -0.008, 0.03], 0.016],
      ...FINGERS.flatMap((z): Piece[] => [
        [[-0.022, -0.012, z], [0.004, -0.027, z], 0.0115, 0.0108],
        [[0.004, -0.027, z], [0.025, -0.008, z], 0.0108, 0.01],
        [[0.025, -0.008, z], [0.02, 0.012, z], 0.01, 0.0095],
      ]),
      [[-0.008, 0.055, 0.026], [0.014, 0.03, 0.042], 0.0155, 0.013],
      [[0.014, 0.03, 0.042], [0.034, 0.002, 0.028], 0.0125, 0.0105],
    ],
    soft: 0.007,
    low: [-0.05, -0.05, -0.055],
    high: [0.055, 0.115, 0.065],
    cell: 0.0045,
  }),
)

/** The palm faces +x and lies on what is 1.5 cm in front of the origin. */
export const flatHand = once(() =>
  modelled({
    pieces: [
      [[0, 0.095, -0.004], [-0.001, 0.04, -0.02], 0.0195, 0.015],
      [[0, 0.095, 0.004], [-0.001, 0.04, 0.02], 0.0195, 0.016],
      [[-0.001, 0.04, -0.022], [0, -0.01, -0.03], 0.014, 0.012],
      [[-0.001, 0.04, 0], [0, -0.015, 0], 0.015, 0.013],
      [[-0.001, 0.04, 0.022], [0, -0.01, 0.03], 0.015, 0.012],
      ...FINGERS.map(
        (z, i): Piece => [
          [0.001, -0.01, z],
          [0.004, [-0.055, -0.085, -0.09, -0.08][i]!, z * 1.25],
          0.0105,
          0.0082,
        ],
      ),
      [[-0.001, 0.05, 0.028], [0.001, 0.005, 0.058], 0.015, 0.0105],
      [[0.001, 0.005, 0.058], [0.003, -0.015, 0.064], 0.0105, 0.009],
    ],
    soft: 0.007,
    low: [-0.04, -0.105, -0.06],
    high: [0.035, 0.115, 0.08],
    cell: 0.0045,
  }),
)

/**
 * The height of the ground under a flat foot, measured from the ankle. The bend of the shoe turns
 * around this height as well.
 */
export const SOLE = -0.085

/** The origin is at the ankle; x points to the toes. */
export const shoe = once(() =>
  modelled({
    pieces: [
      [[-0.034, -0.05, 0], [0.03, -0.048, 0], 0.035, 0.037],
      [[0.03, -0.05, 0], [0.12, -0.06, 0.002], 0.038, 0.037],
      [[0.12, -0.062, 0.002], [0.168, -0.066, -0.002], 0.037, 0.028],
      [[-0.014, -0.03, 0], [-0.006, 0.004, 0], 0.041, 0.039],
      [[0.015, -0.028, 0], [0.1, -0.05, 0], 0.035, 0.026],
    ],
    soft: 0.03,
    above: SOLE + 0.012,
    low: [-0.09, -0.1, -0.06],
    high: [0.23, 0.07, 0.06],
    cell: 0.007,
  }),
)

/**
 * A slab 2.4 cm thick, cut flat on both sides. It reaches up to -0.061 while the shoe begins at
 * -0.073, so they overlap by 1.2 cm and no gap shows.
 */
export const sole = once(() =>
  modelled({
    pieces: [
      [[-0.036, -0.07, 0], [0.04, -0.07, 0], 0.038, 0.036],
      [[0.04, -0.07, 0], [0.125, -0.07, 0.002], 0.037, 0.043],
      [[0.125, -0.07, 0.002], [0.168, -0.07, -0.002], 0.042, 0.034],
    ],
    soft: 0.02,
    above: SOLE,
    below: SOLE + 0.024,
    low: [-0.09, -0.1, -0.06],
    high: [0.23, -0.04, 0.06],
    cell: 0.006,
  }),
)

/** The origin is in the middle of the skull; x is where the face looks. */
export const face = once(() =>
  modelled({
    pieces: [
      [[-0.02, 0.03, 0], [0.006, 0.032, 0], 0.08, 0.078],
      [[0.028, -0.015, 0], [0.034, -0.05, 0], 0.061, 0.05],
      [[0.036, -0.06, 0], [0.052, -0.088, 0], 0.044, 0.026],
      [[0.064, -0.093, -0.007], [0.064, -0.093, 0.007], 0.0175],
      [[-0.006, -0.045, -0.038], [0.042, -0.084, -0.014], 0.027, 0.025],
      [[-0.006, -0.045, 0.038], [0.042, -0.084, 0.014], 0.027, 0.025],
      [[0.07, 0.024, -0.024], [0.07, 0.024, 0.024], 0.0145],
      [[0.088, 0.008, 0], [0.104, -0.02, 0], 0.0062, 0.0095],
      [[0.0925, -0.025, -0.0085], [0.0925, -0.025, 0.0085], 0.0072],
      [[0.058, -0.022, -0.036], [0.05, -0.03, -0.04], 0.022],
      [[0.058, -0.022, 0.036], [0.05, -0.03, 0.04], 0.022],
    ],
    soft: 0.022,
    low: [-0.13, -0.14, -0.11],
    high: [0.14, 0.14, 0.11],
    cell: 0.005,
  }),
)

/**
 * Both ears are one surface, mirrored by s.
 */
export const ears = once(() =>
  modelled({
    pieces: [-1, 1].flatMap((s): Piece[] => [
      [[-0.008, 0.012, s * 0.0785], [-0.014, -0.002, s * 0.08], 0.0115, 0.011],
      [[-0.014, -0.002, s * 0.08], [-0.006, -0.022, s * 0.075], 0.0105, 0.0065],
    ]),
    soft: 0.01,
    low: [-0.05, -0.05, -0.11],
    high: [0.03, 0.045, 0.11],
    cell: 0.005,
  }),
)

/**
 * An upper and a lower lip, each made of two halves that thicken from the corner of the mouth to
 * the middle, from 3 mm to about 5. Such thin shapes need the finest grid of all parts.
 */
export const lips = once(() =>
  modelled({
    pieces: [-1, 1].flatMap((s): Piece[] => [
      [[0.0795, -0.055, s * 0.017], [0.084, -0.0535, 0], 0.003, 0.0048],
      [[0.0795, -0.0575, s * 0.015], [0.0835, -0.0615, 0], 0.003, 0.0052],
    ]),
    soft: 0.003,
    low: [0.06, -0.08, -0.03],
    high: [0.105, -0.04, 0.03],
    cell: 0.0025,
  }),
)

/**
 * Slightly larger than the skull and set further back. Behind the head it reaches -0.026 - 0.0825
 * = -0.1085, where the face ends at -0.1, so it covers the skin by 8.5 mm. At the front the face
 * comes through.
 */
export const hair = once(() =>
  modelled({
    pieces: [
      [[-0.026, 0.038, 0], [0.0, 0.046, 0], 0.0825, 0.0785],
      [[-0.042, -0.02, 0], [-0.04, 0.025, 0], 0.054, 0.072],
      [[0.026, 0.083, -0.026], [0.034, 0.081, 0.024], 0.034, 0.037],
    ],
    soft: 0.02,
    low: [-0.15, -0.1, -0.11],
    high: [0.12, 0.16, 0.11],
    cell: 0.006,
  }),
)

/** A rod with flat ends from the origin along y, with small bevels. */
export const rod = (radius: number, long: number): Surface =>
  kept(`rod ${radius.toFixed(3)} ${long.toFixed(2)}`, () =>
    lathed(outlineOf(radius, long), radius > 0.08 ? 40 : radius > 0.02 ? 20 : 10),
  )

/**
 * A point of a profile that is turned around y, with its normal split into an outward and an
 * upward part.
 */
type Point = readonly [radius: number, y: number, normalOut: number, normalUp: number]

/**
 * Goes from the middle of the lower end outwards, up the side, and back to the middle of the upper
 * end. The step between the cap's edge and the side forms the bevel.
 */
function outlineOf(radius: number, long: number): Point[] {
  // At most 30% of the radius and of the length, so that two bevels leave some of the side. A
  // radius of 0.015 gets 4.5 mm, and its caps end at 0.0105.
  const bevel = Math.min(0.006, radius * 0.3, long * 0.3)
  const rings = Math.max(1, Math.ceil(radius / 0.03))
  // A step every 2.5 cm, so 40 for a rod of 1 m, and no more than 120.
  const steps = Math.max(1, Math.min(120, Math.ceil(long / 0.025)))
  // The distances from the middle for one end. It is reversed in place for the upper end, so the
  // lower end has to be built first.
  const cap = Array.from({ length: rings + 1 }, (_, i) => ((radius - bevel) * i) / rings)
  return [
    ...cap.map((r): Point => [r, 0, 0, -1]),
    ...Array.from(
      { length: steps + 1 },
      (_, i): Point => [radius, bevel + ((long - 2 * bevel) * i) / steps, 1, 0],
    ),
    ...cap.reverse().map((r): Point => [r, long, 0, 1]),
  ]
}

/**
 * Turns the outline around y, with one ring of points for each of its entries. An outline of n
 * entries gives n * around points and 2 * around * (n - 1) triangles.
 */
function lathed(outline: readonly Point[], around: number): Surface {
  const points: number[] = []
  const normals: number[] = []
  const triangles: number[] = []
  outline.forEach(([r, y, out, up], i) => {
    for (let j = 0; j < around; j++) {
      const angle = (j / around) * 2 * Math.PI
      points.push(r * Math.cos(angle), y, r * Math.sin(angle))
      normals.push(out * Math.cos(angle), up, out * Math.sin(angle))
      // The first ring has none before it to connect to.
      if (!i) continue
      // The remainder closes the ring, as the last point connects to the first.
      const [a, b] = [i * around + j, i * around + ((j + 1) % around)]
      // Two triangles fill the space to the previous ring. Where a ring has radius 0 its points
      // coincide, and one of the two has no area.
      triangles.push(a, b, a - around, b, b - around, a - around)
    }
  })
  return {
    points: new Float32Array(points),
    normals: new Float32Array(normals),
    triangles: new Uint32Array(triangles),
    tags: NONE,
    extra: NOTHING,
  }
}

export const ball = (radius: number): Surface =>
  kept(`ball ${radius.toFixed(3)}`, () => {
    // Between 8 and 36 steps from pole to pole. An eye of 1.45 cm would need 2 and gets 8, with 16
    // points around.
    const steps = Math.max(8, Math.min(36, Math.ceil(radius / 0.008)))
    // Half a circle from the lowest point to the highest. The normal is the direction from the
    // middle.
    const outline = Array.from({ length: steps + 1 }, (_, i): Point => {
      const angle = (i / steps) * Math.PI
      return [radius * Math.sin(angle), -radius * Math.cos(angle), Math.sin(angle), -Math.cos(angle)]
    })
    return lathed(outline, steps * 2)
  })

/** A box around the origin with rounded edges. */
export const box = (size: Vec): Surface =>
  kept(`box ${size.map((s) => s.toFixed(2)).join(' ')}`, () => roundedBox(size))

/**
 * Lays a grid over each of the six faces and pulls its points onto the rounded shape. All sides
 * have to be larger than 0, or the rounding is 0 and the normals are divided by it.
 */
function roundedBox(size: Vec): Surface {
  // At most 40% of the smallest side, so that a flat part remains. A board of 2 cm gets 8 mm,
  // which leaves 2 mm on each side of its middle.
  const round = Math.min(0.012, ...size.map((s) => s * 0.4))
  const points: number[] = []
  const normals: number[] = []
  const triangles: number[] = []
  // The grid lines along each side: even steps over the flat part, and two more in the rounded
  // strip at each end, where the surface curves.
  const lines = size.map((s) => {
    const inner = s / 2 - round
    const steps = Math.max(1, Math.ceil((inner * 2) / 0.035))
    const flat = Array.from({ length: steps + 1 }, (_, i) => -inner + (2 * inner * i) / steps)
    return [-s / 2, -s / 2 + round * 0.4, ...flat, s / 2 - round * 0.4, s / 2]
  })
  for (const axis of [0, 1, 2] as const)
    for (const side of [-1, 1]) {
      const [u, v] = [(axis + 1) % 3, (axis + 2) % 3] as [0 | 1 | 2, 0 | 1 | 2]
      // Each face has its own points, so its triangles count from here. Neighbouring faces use the
      // same lines and therefore meet at the edges.
      const start = points.length / 3
      const [us, vs] = [lines[u]!, lines[v]!]
      for (const [i, a] of us.entries())
        for (const [j, b] of vs.entries()) {
          const p = [0, 0, 0]
          p[axis] = (side * size[axis]) / 2
          p[u] = a
          p[v] = b
          // The nearest point of a smaller box that is less by the rounding on all sides. The
          // surface is where the distance to that box equals the rounding, which gives flat faces
          // and round edges.
          const inner = p.map((x, k) => Math.max(-size[k]! / 2 + round, Math.min(size[k]! / 2 - round, x)))
          const d: Vec = [p[0]! - inner[0]!, p[1]! - inner[1]!, p[2]! - inner[2]!]
          // Never 0, as the point is on a face and the smaller box ends below it. On an edge with
          // a rounding of 12 mm, d is 12 mm in two directions and l about 17, so the point ends
          // 8.5 mm out in each.
          const l = length(d)
          points.push(...inner.map((x, k) => x + (d[k]! / l) * round))
          normals.push(...d.map((x) => x / l))
          // The first row and column have no neighbours before them. Each later point closes one
          // square with two triangles.
          if (!i || !j) continue
          const o = start + i * vs.length + j
          triangles.push(o, o - 1, o - vs.length, o - 1, o - vs.length - 1, o - vs.length)
        }
    }
  return {
    points: new Float32Array(points),
    normals: new Float32Array(normals),
    triangles: new Uint32Array(triangles),
    tags: NONE,
    extra: NOTHING,
  }
}

/**
 * The third argument is a direction to set the frame's x by, and it must not run along the rod. So
 * a rod steeper than about 64 degrees, where the height is over 0.9 of the length, takes the
 * room's x instead of y.
 */
export const rodFrame = (from: Vec, to: Vec): Frame =>
  frameAlong(from, sub(to, from), Math.abs(to[1] - from[1]) > 0.9 * length(sub(to, from)) ? room.x : room.y)
