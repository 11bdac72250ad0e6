/** Points and directions in metres: x is forward, y is up, z is to the figure's right. */
export type Vec = readonly [number, number, number]

/** A place with three axes of length 1: x is its front, y is along the bone or the trunk, z is to the right. */
export interface Frame {
  o: Vec
  x: Vec
  y: Vec
  z: Vec
}

export const add = (a: Vec, b: Vec): Vec => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
export const sub = (a: Vec, b: Vec): Vec => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const times = (a: Vec, s: number): Vec => [a[0] * s, a[1] * s, a[2] * s]
export const dot = (a: Vec, b: Vec): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const cross = (a: Vec, b: Vec): Vec => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
export const length = (a: Vec): number => Math.hypot(a[0], a[1], a[2])
export const distance = (a: Vec, b: Vec): number => length(sub(a, b))
export const mix = (a: Vec, b: Vec, t: number): Vec => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
  a[2] + (b[2] - a[2]) * t,
]
export const middle = (a: Vec, b: Vec): Vec => mix(a, b, 0.5)

/** Returns the direction of `a`, or `otherwise` if `a` has next to no length. */
export function unit(a: Vec, otherwise: Vec = [0, 1, 0]): Vec {
  const l = length(a)
  return l > 1e-6 ? times(a, 1 / l) : otherwise
}

/** Returns the part of `a` at right angles to the direction `to`, with length 1. */
export const across = (a: Vec, to: Vec, otherwise: Vec = [1, 0, 0]): Vec => {
  const part = sub(a, times(to, dot(a, to)))
  if (length(part) > 1e-3) return unit(part)
  const other = sub(otherwise, times(to, dot(otherwise, to)))
  return length(other) > 1e-3 ? unit(other) : unit(cross(to, [0.3, 0.5, 0.8]))
}

/** Turns `a` around the direction `axis` by an angle in degrees (counter-clockwise, seen from the tip of the axis). */
export function turned(a: Vec, axis: Vec, degrees: number): Vec {
  const angle = (degrees * Math.PI) / 180
  const [c, s] = [Math.cos(angle), Math.sin(angle)]
  return add(add(times(a, c), times(cross(axis, a), s)), times(axis, dot(axis, a) * (1 - c)))
}

export const turnedFrame = (f: Frame, axis: Vec, degrees: number): Frame => ({
  o: f.o,
  x: turned(f.x, axis, degrees),
  y: turned(f.y, axis, degrees),
  z: turned(f.z, axis, degrees),
})

/** Returns the direction in the room that a frame calls `v`. */
export const directionIn = (f: Frame, v: Vec): Vec =>
  add(add(times(f.x, v[0]), times(f.y, v[1])), times(f.z, v[2]))
/** Returns the point in the room that a frame calls `v`. */
export const pointIn = (f: Frame, v: Vec): Vec => add(f.o, directionIn(f, v))
/** Returns what a frame calls a point of the room. */
export const seenFrom = (f: Frame, p: Vec): Vec => {
  const d = sub(p, f.o)
  return [dot(d, f.x), dot(d, f.y), dot(d, f.z)]
}
export const at = (f: Frame, o: Vec): Frame => ({ ...f, o })

/** Returns a frame at `o` whose y-axis points along `y`, and whose front is as close to `front` as that allows. */
export function frameAlong(o: Vec, y: Vec, front: Vec): Frame {
  const up = unit(y)
  const x = across(front, up)
  return { o, x, y: up, z: cross(x, up) }
}
export const room: Frame = { o: [0, 0, 0], x: [1, 0, 0], y: [0, 1, 0], z: [0, 0, 1] }
