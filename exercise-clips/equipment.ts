/**
 * Everything that a gym has. A piece of equipment is a function of the figure in its present pose: what is held follows
 * the hands, and the rest stands in the room. A new piece is a few lines.
 */
import type { Part } from './figure/places.ts'
import type { Equipment } from './figure/pose.ts'
import type { Colour, Shape } from './figure/shapes.ts'
import type { Body, Side } from './figure/skeleton.ts'
import {
  add,
  directionIn,
  distance,
  type Frame,
  frameAlong,
  middle,
  mix,
  pointIn,
  room,
  sub,
  times,
  turnedFrame,
  unit,
  type Vec,
} from './figure/vectors.ts'

const RIGHT: Vec = [0, 0, 1]
export type Which = 'both' | 'right' | 'left'
const armsOf = (body: Body, which: Which) =>
  body.arms.filter(({ side }) => which === 'both' || side > 0 === (which === 'right'))
const legsOf = (body: Body, which: Which) =>
  body.legs.filter(({ side }) => which === 'both' || side > 0 === (which === 'right'))

/**
 * A point that equipment is fixed to: a point of the room (forward, up, right), a hand or foot, or a place on a part of
 * the body (forward, up, outward).
 */
export type Anchor =
  | Vec
  | 'right hand'
  | 'left hand'
  | 'hands'
  | 'right foot'
  | 'left foot'
  | 'right ankle'
  | 'left ankle'
  | { on: Part; at: Vec; side?: 'right' | 'left' }

export function spotOf(body: Body, anchor: Anchor): Vec {
  if (anchor === 'hands') return middle(body.arms[0].grip, body.arms[1].grip)
  if (typeof anchor === 'string') {
    const [side, what] = anchor.split(' ')
    const i = side === 'right' ? 0 : 1
    return what === 'hand' ? body.arms[i].grip : what === 'ankle' ? body.legs[i].ankle : body.legs[i].ball
  }
  if (!('on' in anchor)) return anchor
  const side = anchor.side === 'left' ? -1 : 1
  return pointIn(frameOf(body, anchor.on, side), [anchor.at[0], anchor.at[1], anchor.at[2] * side])
}

function frameOf(body: Body, part: Part, side: Side): Frame {
  const leg = body.legs[side > 0 ? 0 : 1]
  return part === 'hips' || part === 'chest' || part === 'head' ? body[part] : leg[part]
}

const rod = (from: Vec, to: Vec, radius: number, colour: Colour): Shape => ({
  rod: [from, to],
  radius,
  colour,
})

/** A round plate on a bar: its middle, the bar's direction, radius and thickness. */
const disc = (at: Vec, along: Vec, radius: number, thick: number, colour: Colour = 'dark'): Shape =>
  rod(sub(at, times(along, thick / 2)), add(at, times(along, thick / 2)), radius, colour)

// Held in the hands

/** Any bar through `at` in the direction `along`, with plates at its ends. */
function loadedBar(at: Vec, along: Vec, { long = 1.9, plates = 0.2, ez = false } = {}): Shape[] {
  const end = (s: number, far: number) => add(at, times(along, s * far))
  const half = long / 2
  return [
    rod(end(-1, half), end(1, half), ez ? 0.0125 : 0.014, 'steel'),
    ...[-1, 1].flatMap((s) => [
      rod(end(s, half - 0.3), end(s, half), 0.025, 'steel'),
      ...(plates
        ? [
            disc(end(s, half - 0.255), along, plates, 0.045),
            disc(end(s, half - 0.205), along, plates * 0.8, 0.03),
            disc(end(s, half - 0.23), along, plates * 0.35, 0.1, 'accent'),
          ]
        : []),
    ]),
  ]
}

const barAlong = ({ arms }: Body) => unit(sub(arms[0].grip, arms[1].grip), RIGHT)

/** A barbell in both hands. `plates` is their radius: 0.225 rests on the floor with the bar at 0.225 m. */
export const barbell =
  (options: { long?: number; plates?: number } = {}): Equipment =>
  (body) =>
    loadedBar(spotOf(body, 'hands'), barAlong(body), options)

/** A short W-shaped bar in both hands. */
export const ezBar =
  ({ plates = 0.12 } = {}): Equipment =>
  (body) =>
    loadedBar(spotOf(body, 'hands'), barAlong(body), { long: 1.15, plates, ez: true })

/** A barbell that the hands don't hold: it lies at a place and moves with it. */
export const barbellAt =
  (at: Anchor, options: { long?: number; plates?: number } = {}): Equipment =>
  (body) =>
    loadedBar(spotOf(body, at), RIGHT, options)

/** One dumbbell in each hand, along the thumb. `size` is 1 for about 15 kg. */
export const dumbbells =
  ({ hands = 'both', size = 1 }: { hands?: Which; size?: number } = {}): Equipment =>
  (body) =>
    armsOf(body, hands).flatMap(({ grip, thumb }) => dumbbellAlong(grip, thumb, size))

function dumbbellAlong(at: Vec, along: Vec, size: number): Shape[] {
  return [
    rod(sub(at, times(along, 0.07)), add(at, times(along, 0.07)), 0.015, 'steel'),
    ...[-1, 1].flatMap((s) => [
      disc(add(at, times(along, s * (0.075 + 0.03 * size))), along, 0.052 * size, 0.05 * size),
      disc(add(at, times(along, s * (0.08 + 0.065 * size))), along, 0.043 * size, 0.03 * size),
    ]),
  ]
}

/** One dumbbell in each hand with six-sided ends, which don't roll when the hands lean on them. */
export const hexDumbbells = (): Equipment => (body) =>
  body.arms.flatMap(({ grip, thumb }) => {
    const upright = frameAlong(grip, [0, 1, 0], thumb)
    return [
      rod(sub(grip, times(thumb, 0.07)), add(grip, times(thumb, 0.07)), 0.015, 'steel'),
      ...[-1, 1].flatMap((end) =>
        [0, 60, 120].map(
          (angle): Shape => ({
            box: turnedFrame({ ...upright, o: add(grip, times(thumb, end * 0.115)) }, upright.x, angle),
            size: [0.08, 0.11, 0.0635],
            colour: 'dark',
          }),
        ),
      ),
    ]
  })

/** One dumbbell held by both hands. `along` is its direction in the room: upright for goblet squats. */
export const oneDumbbell =
  ({
    along = [0, 1, 0],
    size = 1.3,
    drop = 0,
  }: {
    along?: Vec
    size?: number
    drop?: number
  } = {}): Equipment =>
  (body) =>
    dumbbellAlong(add(spotOf(body, 'hands'), [0, -drop, 0]), unit(along), size)

/**
 * A kettlebell in a hand, or in both together. It continues the arm, as in a swing; with `hangs` it points straight down,
 * and with `rests` it lies on the forearm.
 */
export const kettlebell =
  ({
    hand = 'hands',
    size = 1,
    hangs = false,
    rests = false,
  }: {
    hand?: Anchor
    size?: number
    hangs?: boolean
    rests?: boolean
  } = {}): Equipment =>
  (body) => {
    const grip = spotOf(body, hand)
    const arm = body.arms[hand === 'left hand' ? 1 : 0]
    const arms = hand === 'hands' ? body.arms : [arm]
    const elbow = times(
      arms.map((a) => a.elbow).reduce((a, b) => add(a, b)),
      1 / arms.length,
    )
    // A swinging kettlebell continues the arm. At the shoulder or overhead, it rests on the back of the forearm.
    const down: Vec = hangs
      ? [0, -1, 0]
      : rests
        ? unit(sub(times(arm.hand.y, 0.9), times(arm.hand.x, 0.75)))
        : unit(sub(grip, elbow))
    const along = hand === 'hands' ? barAlong(body) : arm.thumb
    const far = 0.07 + 0.075 * size
    const bell = add(grip, times(down, far))
    const [a, b] = [add(grip, times(along, 0.06)), add(grip, times(along, -0.06))]
    return [
      { ball: bell, radius: 0.088 * size, colour: 'dark' },
      rod(a, b, 0.016, 'steel'),
      rod(a, add(bell, times(along, 0.05)), 0.015, 'steel'),
      rod(b, add(bell, times(along, -0.05)), 0.015, 'steel'),
    ]
  }

/** A weight plate. It faces `facing`, a direction in the room, or lies where `at` says. */
export const plate =
  ({
    at = 'hands',
    facing = [1, 0, 0],
    radius = 0.17,
  }: {
    at?: Anchor
    facing?: Vec
    radius?: number
  } = {}): Equipment =>
  (body) => {
    const along = unit(facing)
    return [
      disc(spotOf(body, at), along, radius, 0.04),
      disc(spotOf(body, at), along, radius * 0.3, 0.046, 'accent'),
    ]
  }

/** A bar around the figure with handles at its sides. */
export const trapBar =
  ({ plates = 0.225 } = {}): Equipment =>
  (body) => {
    const at = spotOf(body, 'hands')
    const along = barAlong(body)
    const front = unit([along[2], 0, -along[0]])
    const corner = (s: number, f: number, out: number) => add(add(at, times(along, s * out)), times(front, f))
    return [-1, 1].flatMap((s) => [
      rod(corner(s, -0.16, 0.3), corner(s, 0.16, 0.3), 0.015, 'steel'),
      rod(corner(s, 0.16, 0.3), corner(s, 0, 0.5), 0.015, 'steel'),
      rod(corner(s, -0.16, 0.3), corner(s, 0, 0.5), 0.015, 'steel'),
      rod(corner(s, 0, 0.5), corner(s, 0, 0.85), 0.025, 'steel'),
      disc(corner(s, 0, 0.62), along, plates, 0.05),
      rod(corner(s, s * 0.16, 0.3), corner(-s, s * 0.16, 0.3), 0.015, 'steel'),
    ])
  }

/** A barbell with one end in the corner at `from`, held at the other end. */
export const landmine =
  ({
    from = [1.6, 0.05, 0],
    hand = 'hands',
    plates = 0.17,
  }: {
    from?: Vec
    hand?: Anchor
    plates?: number
  } = {}): Equipment =>
  (body) => {
    const grip = spotOf(body, hand)
    const along = unit(sub(grip, from))
    return [
      rod(from, add(grip, times(along, 0.08)), 0.016, 'steel'),
      disc(sub(grip, times(along, 0.2)), along, plates, 0.05),
      { box: { ...room, o: from }, size: [0.12, 0.06, 0.12], colour: 'frame' },
    ]
  }

/** A T-bar: from a corner behind the figure to between the hands, with plates ahead of them. */
export const tBar =
  ({ from = [-1.25, 0.05, 0], plates = 0.17 }: { from?: Vec; plates?: number } = {}): Equipment =>
  (body) => {
    const grip = spotOf(body, 'hands')
    const along = unit(sub(add(grip, [0, -0.07, 0]), from))
    const under = add(grip, [0, -0.07, 0])
    const end = (far: number) => add(under, times(along, far))
    return [
      rod(from, end(0.3), 0.016, 'steel'),
      ...[0.16, 0.21].map((far) => disc(end(far), along, plates, 0.045)),
      disc(end(0.185), along, plates * 0.35, 0.11, 'accent'),
      ...body.arms.flatMap(({ grip: hand, thumb }) => {
        const [a, b] = [add(hand, times(thumb, 0.07)), sub(hand, times(thumb, 0.07))]
        return [rod(a, b, 0.015, 'dark'), rod(mix(a, b, 0.5), under, 0.012, 'steel')]
      }),
      { box: { ...room, o: from }, size: [0.12, 0.06, 0.12], colour: 'frame' },
    ]
  }

/** A machine's arms, which turn around `from` (forward, up, outward) with the hands, and plates at their other ends. */
export const loadedLevers =
  ({ from, hands = 'both', far = 0.3 }: { from: Vec; hands?: Which; far?: number }): Equipment =>
  (body) =>
    armsOf(body, hands).flatMap(({ grip, side }) => {
      const pivot: Vec = [from[0], from[1], from[2] * side]
      const end = add(pivot, times(unit(sub(pivot, grip)), far))
      return [
        rod(end, grip, 0.02, 'frame'),
        disc(pivot, RIGHT, 0.04, 0.08),
        disc(end, RIGHT, 0.15, 0.08),
        disc(end, RIGHT, 0.05, 0.09, 'accent'),
      ]
    })

// Cables and bands

const tower = ([x, , z]: Vec, high: number, aside: number): Shape[] => [
  { box: { ...room, o: [x + aside, high / 2, z] }, size: [0.1, high, 0.12], colour: 'frame' },
  { box: { ...room, o: [x + aside, 0.03, z] }, size: [0.3, 0.06, 0.5], colour: 'dark' },
]

type Handle = 'bar' | 'rope' | 'grip' | 'v' | 'strap' | 'none'

/**
 * A cable from a pulley at `from` (forward, up, right) to a handle. Its column stands `aside` metres further forward.
 * `to` is "hands", a single hand, or an ankle with a strap. `long` is the length of a bar.
 */
export const cable =
  ({
    from,
    to = 'hands',
    handle = 'bar',
    long = 0.5,
    aside = 0.1,
    column = true,
  }: {
    from: Vec
    to?: Anchor
    handle?: Handle
    long?: number
    aside?: number
    column?: boolean
  }): Equipment =>
  (body) => {
    const end = spotOf(body, to)
    const pull = unit(sub(from, end))
    const [right, left] = [body.arms[0].grip, body.arms[1].grip]
    const across = barAlong(body)
    const knot = add(
      end,
      times(pull, handle === 'rope' ? 0.2 : handle === 'v' || handle === 'grip' ? 0.12 : 0.02),
    )
    const handles: Shape[] =
      handle === 'bar'
        ? [rod(sub(end, times(across, long / 2)), add(end, times(across, long / 2)), 0.014, 'steel')]
        : handle === 'rope'
          ? [right, left].flatMap((hand) => {
              const tail = add(hand, times(unit(sub(hand, knot)), 0.07))
              return [rod(knot, tail, 0.013, 'rope'), { ball: tail, radius: 0.022, colour: 'dark' } as Shape]
            })
          : handle === 'v'
            ? [right, left].flatMap((hand, i) => {
                const { thumb } = body.arms[i]!
                const [a, b] = [add(hand, times(thumb, 0.06)), sub(hand, times(thumb, 0.06))]
                return [
                  rod(a, b, 0.014, 'steel'),
                  rod(knot, distance(a, knot) < distance(b, knot) ? a : b, 0.008, 'steel'),
                ]
              })
            : handle === 'grip'
              ? gripped(body, to, knot)
              : handle === 'strap'
                ? [{ ...cuff(body, to), colour: 'dark' } as Shape]
                : []
    const high = Math.max(2.15, from[1] + 0.1)
    return [
      ...(column ? tower(from, high, aside) : []),
      disc(from, RIGHT, 0.045, 0.025),
      rod(from, handle === 'none' || handle === 'strap' ? end : knot, 0.0055, 'steel'),
      ...handles,
    ]
  }

function gripped(body: Body, to: Anchor, knot: Vec): Shape[] {
  const { grip, thumb } = body.arms[to === 'left hand' ? 1 : 0]
  const [a, b] = [add(grip, times(thumb, 0.06)), sub(grip, times(thumb, 0.06))]
  return [rod(a, b, 0.015, 'dark'), rod(a, knot, 0.006, 'dark'), rod(b, knot, 0.006, 'dark')]
}

function cuff(body: Body, to: Anchor): Shape {
  const { ankle, shin } = body.legs[to === 'left ankle' ? 1 : 0]
  return rod(add(ankle, times(shin.y, 0.02)), add(ankle, times(shin.y, 0.09)), 0.046, 'dark')
}

/** Two cables, one for each hand, from pulleys at the sides. `from` is forward, up, outward. */
export const cables =
  ({ from }: { from: Vec }): Equipment =>
  (body) =>
    ([1, -1] as const).flatMap((s) =>
      cable({
        from: [from[0], from[1], from[2] * s],
        to: s > 0 ? 'right hand' : 'left hand',
        handle: 'grip',
        aside: 0,
      })(body),
    )

/** An elastic band, or any line, through two or more points. It is thinner where it is stretched. */
export const band =
  (...through: Anchor[]): Equipment =>
  (body) => {
    const points = through.map((anchor) => spotOf(body, anchor))
    return points.slice(1).map((to, i) => {
      const stretch = distance(points[i]!, to)
      return rod(points[i]!, to, Math.max(0.007, 0.014 - stretch * 0.004), 'band')
    })
  }

/** A short band around both legs: `at` is 0 at the top of the thighs or shins, 1 at their lower end. */
export const loopBand =
  ({ on = 'thigh', at = 0.85 }: { on?: 'thigh' | 'shin'; at?: number } = {}): Equipment =>
  ({ legs }) => {
    const radius = on === 'thigh' ? 0.105 - 0.035 * at : 0.068 - 0.018 * at
    const [a, b] = legs.map((leg) =>
      mix(on === 'thigh' ? leg.hip : leg.knee, on === 'thigh' ? leg.knee : leg.ankle, at),
    ) as [Vec, Vec]
    const out = unit(sub(a, b), RIGHT)
    const front = legs[0][on].x
    const ring = Array.from({ length: 24 }, (_, i) => {
      const angle = ((i + 0.5) / 24) * 2 * Math.PI
      const centre = Math.cos(angle) > 0 ? a : b
      return add(centre, add(times(out, radius * Math.cos(angle)), times(front, radius * Math.sin(angle))))
    })
    const wide = times(legs[0][on].y, 0.018)
    return ring.flatMap((p, i) => {
      const next = ring[(i + 1) % ring.length]!
      return [-1, 0, 1].map((row) => rod(add(p, times(wide, row)), add(next, times(wide, row)), 0.01, 'band'))
    })
  }

/** Straps from a point above to each hand, or with `to` to each foot. */
export const straps =
  ({ from, to = 'hand' }: { from: Vec; to?: 'hand' | 'foot' }): Equipment =>
  (body) =>
    ([0, 1] as const).flatMap((i) => {
      const end = to === 'hand' ? body.arms[i].grip : body.legs[i].ball
      const across = to === 'hand' ? body.arms[i].thumb : directionIn(body.legs[i].foot, RIGHT)
      const [a, b] = [add(end, times(across, 0.06)), sub(end, times(across, 0.06))]
      const knot = add(end, times(unit(sub(from, end)), 0.16))
      return [
        rod(from, knot, 0.009, 'band'),
        rod(a, b, 0.016, 'dark'),
        rod(a, knot, 0.007, 'dark'),
        rod(b, knot, 0.007, 'dark'),
      ]
    })

// Standing in the room

const boxAt = (o: Vec, size: Vec, colour: Colour, tilt = 0): Shape => ({
  box: turnedFrame({ ...room, o }, RIGHT, tilt),
  size,
  colour,
})

/** Any box: its middle on the floor plan, how long (x), high and wide it is, and how high above the floor it begins. */
export const block =
  ({
    at = [0, 0],
    size,
    from = 0,
    colour = 'wood',
    tilt = 0,
  }: {
    at?: readonly [number, number]
    size: Vec
    from?: number
    colour?: Colour
    tilt?: number
  }): Equipment =>
  () => [boxAt([at[0], from + size[1] / 2, at[1]], size, colour, tilt)]

/**
 * A bench whose seat and back meet at `at`. The back goes backwards from there, raised by `back` degrees: 0 is flat, 30
 * to 45 an incline, 85 a seat, and below 0 a decline. The figure faces forward, or lies with its head backwards.
 */
export const bench =
  ({ at = 0, high = 0.45, back = 0, seat = 0.34, long = 0.82, wide = 0.28 } = {}): Equipment =>
  () => {
    const angle = (back * Math.PI) / 180
    const tilt = back < 0 ? -back : back > 8 && back < 75 ? 8 : 0
    const lean = (tilt * Math.PI) / 180
    const pad = 0.07
    const way: Vec = [-Math.cos(angle), Math.sin(angle), 0]
    const off = (d: Vec, front: number): Vec => [d[1] * front, -d[0] * front, 0]
    const backMiddle = add([at, high, 0], add(times(way, long / 2 + 0.015), off(way, -pad / 2)))
    const seatWay: Vec = [Math.cos(lean), Math.sin(lean), 0]
    const seatMiddle = add(
      [at, high, 0],
      add(times(seatWay, seat / 2), [Math.sin(lean) * (pad / 2), -Math.cos(lean) * (pad / 2), 0]),
    )
    const foot = (x: number, top: number): Shape[] => [
      boxAt([x, top / 2, 0], [0.06, top, 0.06], 'frame'),
      boxAt([x, 0.02, 0], [0.06, 0.04, 0.4], 'frame'),
    ]
    const far = Math.max(0.1, back > 60 ? 0.05 : long * Math.cos(angle) * 0.8)
    const under = high + Math.tan(angle) * far - pad / Math.cos(angle)
    return [
      boxAt(backMiddle, [long, pad, wide], 'pad', -back),
      boxAt(seatMiddle, [seat, pad, wide], 'pad', tilt),
      ...foot(at + seat * 0.7, high - pad + (back < 0 ? Math.sin(lean) * seat * 0.7 : 0)),
      ...foot(at - far, back > 60 ? high - pad : Math.max(0.1, under)),
      boxAt([at + (seat * 0.7 - far) / 2, 0.07, 0], [seat * 0.7 + far, 0.05, 0.05], 'frame'),
    ]
  }

/** A seat with its post. `back` adds a backrest with that lean in degrees. */
export const seat =
  ({
    at = 0,
    high = 0.48,
    long = 0.36,
    wide = 0.36,
    back,
  }: {
    at?: number
    high?: number
    long?: number
    wide?: number
    back?: number
  } = {}): Equipment =>
  () => {
    const angle = ((back ?? 0) * Math.PI) / 180
    return [
      boxAt([at, high - 0.035, 0], [long, 0.07, wide], 'pad'),
      boxAt([at, (high - 0.07) / 2, 0], [0.09, high - 0.07, 0.09], 'frame'),
      boxAt([at, 0.02, 0], [0.5, 0.04, 0.34], 'frame'),
      ...(back === undefined
        ? []
        : [
            boxAt(
              [at - long / 2 - 0.03 - Math.sin(angle) * 0.36, high + 0.05 + Math.cos(angle) * 0.36, 0],
              [0.07, 0.72, 0.32],
              'pad',
              back,
            ),
          ]),
    ]
  }

/** A padded roller across both legs or the body, such as that of a leg extension or a lat pulldown. */
export const roller =
  ({ at, long = 0.46, radius = 0.05 }: { at: Anchor; long?: number; radius?: number }): Equipment =>
  (body) => {
    const o = spotOf(body, at)
    const middle: Vec = [
      o[0],
      o[1],
      typeof at === 'object' && 'on' in at && ['thigh', 'shin', 'foot'].includes(at.on) && !at.side
        ? body.hips.o[2]
        : o[2],
    ]
    return [rod(add(middle, [0, 0, -long / 2]), add(middle, [0, 0, long / 2]), radius, 'pad')]
  }

/**
 * A pad that moves with a part of the body: behind the back of a hack squat, on the shoulders, or beside both knees. `at`
 * is its middle (forward, up, outward), and `size` its length in these directions.
 */
export const pad =
  ({ on, at, size, colour = 'pad' }: { on: Part; at: Vec; size: Vec; colour?: Colour }): Equipment =>
  (body) =>
    (at[2] === 0 && ['hips', 'chest', 'head'].includes(on) ? ([1] as const) : ([1, -1] as const)).map(
      (side) => ({
        box: { ...frameOf(body, on, side), o: spotOf(body, { on, at, side: side > 0 ? 'right' : 'left' }) },
        size,
        colour,
      }),
    )

/** A machine's arm: a bar from a pivot in the room to where the figure pushes. */
export const lever =
  (...through: Anchor[]): Equipment =>
  (body) =>
    through.slice(1).map((to, i) => rod(spotOf(body, through[i]!), spotOf(body, to), 0.022, 'frame'))

/** A handle in each hand, as at machines: along the thumb. */
export const handles =
  ({ hands = 'both', long = 0.14 }: { hands?: Which; long?: number } = {}): Equipment =>
  (body) =>
    armsOf(body, hands).map(({ grip, thumb }) =>
      rod(sub(grip, times(thumb, long / 2)), add(grip, times(thumb, long / 2)), 0.016, 'dark'),
    )

/** A post from the floor, at a point (forward, right). */
export const post =
  ({ at, high = 2.1 }: { at: readonly [number, number]; high?: number }): Equipment =>
  () => [boxAt([at[0], high / 2, at[1]], [0.08, high, 0.08], 'frame')]

/** A fixed bar across, between two posts: for pull-ups, or low for rows. */
export const fixedBar =
  ({ at = 0, high = 2.25, wide = 1.5 } = {}): Equipment =>
  () => [
    rod([at, high, -wide / 2], [at, high, wide / 2], 0.016, 'steel'),
    ...[-1, 1].map((s) => boxAt([at, high / 2 + 0.03, (s * wide) / 2], [0.07, high + 0.06, 0.07], 'frame')),
  ]

/** Two parallel bars at the figure's sides, on posts. */
export const dipBars =
  ({ at = 0, high = 1.15, apart = 0.56, long = 0.7 } = {}): Equipment =>
  () =>
    [-1, 1].flatMap((s) => [
      rod([at - long / 2, high, (s * apart) / 2], [at + long / 2, high, (s * apart) / 2], 0.018, 'steel'),
      boxAt([at - long / 2, high / 2, (s * apart) / 2], [0.06, high, 0.06], 'frame'),
      boxAt([at + long / 2, high / 2, (s * apart) / 2], [0.06, high, 0.06], 'frame'),
    ])

/** The upright rails of a Smith machine, which the bar in the hands slides along. */
export const smith =
  ({ at = 0, plates = 0.2 } = {}): Equipment =>
  (body) => [
    ...[-1, 1].flatMap((s) => [
      rod([at, 0, s * 0.62], [at, 2.15, s * 0.62], 0.016, 'steel'),
      boxAt([at - 0.12, 1.08, s * 0.66], [0.07, 2.16, 0.07], 'frame'),
    ]),
    ...loadedBar(spotOf(body, 'hands'), RIGHT, { long: 1.95, plates }),
  ]

/** A wall that the figure faces or leans on, at `at` metres forward. */
export const wall =
  ({ at = -0.3, high = 2.2 } = {}): Equipment =>
  () => [boxAt([at + (at < 0 ? -0.04 : 0.04), high / 2, 0], [0.08, high, 1.7], 'frame')]

export const mat =
  ({ at = 0, long = 1.9 } = {}): Equipment =>
  () => [boxAt([at, 0.006, 0], [long, 0.012, 0.7], 'dark')]

/** A ball at a place: a stability ball of 0.3 m, or a medicine ball of 0.13 m. */
export const ball =
  ({ at, radius = 0.13, colour = 'accent' }: { at: Anchor; radius?: number; colour?: Colour }): Equipment =>
  (body) => [{ ball: spotOf(body, at), radius, colour }]

/** A small wheel with a handle on each side, between the hands. */
export const abWheel = (): Equipment => (body) => {
  const at = spotOf(body, 'hands')
  const along = barAlong(body)
  return [
    disc(at, along, 0.09, 0.05),
    rod(sub(at, times(along, 0.2)), add(at, times(along, 0.2)), 0.014, 'steel'),
  ]
}

/**
 * A plate under the feet that moves with them, such as a leg press's, with weights behind it. The feet stand in its
 * middle, or `above` metres higher. It keeps the angle of the feet, unless `tilt` tells its own, as in calf raises.
 */
export const footPlate =
  ({
    wide = 0.62,
    high = 0.5,
    weights = true,
    above = 0,
    tilt,
    feet = 'both',
  }: {
    wide?: number
    high?: number
    weights?: boolean
    above?: number
    tilt?: number
    feet?: Which
  } = {}): Equipment =>
  (body) => {
    const legs = legsOf(body, feet)
    const { foot } = legs[0]!
    const soles = legs.map((leg) => (tilt === undefined ? pointIn(leg.foot, [0.05, -0.085, 0]) : leg.ball))
    const [ahead, up] = middle(soles[0]!, soles.at(-1)!)
    const sole: Vec = [ahead, up, body.hips.o[2]]
    const turned = tilt === undefined ? foot : turnedFrame(room, RIGHT, tilt)
    const x = unit([turned.x[0], turned.x[1], 0])
    const frame: Frame = {
      o: sub(sub(sole, times(turned.y, 0.025)), times(x, above)),
      x,
      y: turned.y,
      z: RIGHT,
    }
    const behind = (far: number, out: number) => add(pointIn(frame, [0, -far, 0]), [0, 0, out])
    return [
      { box: frame, size: [high, 0.04, wide], colour: 'frame' },
      ...(weights
        ? [
            rod(behind(0.12, -0.5), behind(0.12, 0.5), 0.022, 'steel'),
            ...[-0.4, 0.4].map((out) => disc(behind(0.12, out), RIGHT, 0.19, 0.08)),
          ]
        : []),
    ]
  }

/** A straight rail of the frame, between two points of the room, on both sides at `apart`. */
export const rails =
  ({
    from,
    to,
    apart = 0.6,
  }: {
    from: readonly [number, number]
    to: readonly [number, number]
    apart?: number
  }): Equipment =>
  () =>
    [-1, 1].map((s) =>
      rod([from[0], from[1], (s * apart) / 2], [to[0], to[1], (s * apart) / 2], 0.022, 'frame'),
    )

/** A padded sleeve around a bar on the hips. */
export const barPad = (): Equipment => (body) => {
  const at = spotOf(body, 'hands')
  return [rod(add(at, [0, 0, -0.16]), add(at, [0, 0, 0.16]), 0.04, 'pad')]
}

/** A belt around the hips, from which plates hang on a chain. */
export const weightBelt =
  ({ chain = 0.4, radius = 0.15 } = {}): Equipment =>
  (body) => {
    const ring = Array.from({ length: 24 }, (_, i): Vec => {
      const angle = (i / 24) * 2 * Math.PI
      return pointIn(body.hips, [0.128 * Math.cos(angle) - 0.005, 0.085, 0.165 * Math.sin(angle)])
    })
    const front = pointIn(body.hips, [0.12, 0.03, 0])
    const weight = add(front, [0.02, -chain, 0])
    return [
      ...ring.map((p, i) => rod(p, ring[(i + 1) % ring.length]!, 0.02, 'dark')),
      ...[ring[2]!, ring[22]!].map((p) => rod(p, add(weight, [0, radius * 0.4, 0]), 0.007, 'steel')),
      ...[-0.028, 0.028].map((x) => disc(add(weight, [x, 0, 0]), [1, 0, 0], radius, 0.045)),
    ]
  }
