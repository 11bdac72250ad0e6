/** Draws one picture: projects triangles, lights them softly from many directions, and smooths their edges. */
import { add, cross, dot, type Frame, length, sub, times, unit, type Vec } from '../figure/vectors.ts'
import type { Surface } from './surface.ts'

export const WIDTH = 480
export const HEIGHT = 540
/** Samples along each side of a pixel. */
const FINE = 2
const [W, H] = [WIDTH * FINE, HEIGHT * FINE]

export interface Camera {
  eye: Vec
  /** To the right of the picture, up, and away from the viewer. */
  right: Vec
  up: Vec
  ahead: Vec
  /** Pixels of the fine picture for a metre at a distance of a metre. */
  zoom: number
  /** Where the middle of the view is in the picture, in fine pixels. */
  shift: readonly [number, number]
}

/** Returns where a point is in the picture, in pixels of the fine picture, and how far away. */
export function seen({ eye, right, up, ahead, zoom, shift }: Camera, p: Vec): Vec {
  const d = sub(p, eye)
  const far = dot(d, ahead)
  return [shift[0] + (zoom * dot(d, right)) / far, shift[1] - (zoom * dot(d, up)) / far, far]
}

/** Looks at all points as closely as possible. With `square`, they fit into the square in the middle. */
export function cameraFor(view: number, above: number, points: readonly Vec[], square = false): Camera {
  const [turn, tilt] = [(view * Math.PI) / 180, (above * Math.PI) / 180]
  const back: Vec = [Math.cos(tilt) * Math.cos(turn), Math.sin(tilt), Math.cos(tilt) * Math.sin(turn)]
  const ahead = times(back, -1)
  const right = unit(cross(ahead, [0, 1, 0]))
  const up = cross(right, ahead)
  const low = [0, 1, 2].map((axis) => Math.min(...points.map((p) => p[axis]!)))
  const high = [0, 1, 2].map((axis) => Math.max(...points.map((p) => p[axis]!)))
  const middle = low.map((l, axis) => (l + high[axis]!) / 2) as unknown as Vec
  const camera: Camera = { eye: add(middle, times(back, 6.5)), right, up, ahead, zoom: 1000, shift: [0, 0] }
  const spots = points.map((p) => seen(camera, p))
  const [left, end] = [Math.min(...spots.map((p) => p[0])), Math.max(...spots.map((p) => p[0]))]
  const [top, bottom] = [Math.min(...spots.map((p) => p[1])), Math.max(...spots.map((p) => p[1]))]
  const scale = Math.min((W * 0.9) / (end - left), ((square ? W : H) * 0.88) / (bottom - top), 3.6)
  return {
    ...camera,
    zoom: 1000 * scale,
    shift: [W / 2 - (scale * (left + end)) / 2, H * 0.5 - (scale * (top + bottom)) / 2],
  }
}

/** Light of a direction: its share, and whether it is the main light. */
interface Ray {
  to: Vec
  share: number
}

/** A bright soft light from the upper left, and a dim one from everywhere. They turn with the camera. */
function raysFor({ right, ahead }: Camera): Ray[] {
  const front = unit([-ahead[0], 0, -ahead[2]])
  const from = (x: number, y: number, z: number) =>
    unit(add(add(times(right, x), [0, y, 0]), times(front, z)))
  const main = Array.from({ length: 7 }, (_, i): Ray => {
    const angle = (i / 6) * 2 * Math.PI
    const spread = i === 6 ? 0 : 0.2
    return {
      to: from(-0.5 + spread * Math.cos(angle), 1.0, 0.62 + spread * Math.sin(angle)),
      share: 0.72 / 7,
    }
  })
  const sky = Array.from({ length: 14 }, (_, i): Ray => {
    const height = 0.12 + (0.86 * (i + 0.5)) / 14
    const angle = i * 2.39996
    const r = Math.sqrt(1 - height * height)
    return { to: from(r * Math.cos(angle), height, r * Math.sin(angle)), share: 0.62 / 14 }
  })
  return [...main, ...sky]
}

const MAP = 176
const MAP_SIZE = 3.4

/** Colours in linear light. */
const linear = (hex: number): Vec =>
  [hex >> 16, (hex >> 8) & 255, hex & 255].map((c) => (c / 255) ** 2.2) as unknown as Vec

const SKIN = linear(0xd9a184)
const SHIRT = linear(0x7f9dc0)
const SHORTS = linear(0x2b3a5c)
const GLOW = linear(0xff6b00)
const GAMMA = Uint8Array.from({ length: 4097 }, (_, i) => Math.round(255 * (i / 4096) ** (1 / 2.2)))
const bright = (light: number) => GAMMA[light >= 1 ? 4096 : light <= 0 ? 0 : (light * 4096) | 0]!

export interface Look {
  colour: Vec
  /** How much it shines, from 0 to 1. */
  shine: number
}

export const LOOKS = {
  skin: { colour: SKIN, shine: 0.1 },
  hair: { colour: linear(0x3a2a20), shine: 0.12 },
  white: { colour: linear(0xf4f1ec), shine: 0.3 },
  eye: { colour: linear(0x2a1a12), shine: 0.6 },
  lips: { colour: linear(0xb87464), shine: 0.1 },
  shoe: { colour: linear(0x24262c), shine: 0.15 },
  sole: { colour: linear(0xe6e6e6), shine: 0.1 },
  steel: { colour: linear(0xc3c8cf), shine: 0.8 },
  dark: { colour: linear(0x26282d), shine: 0.25 },
  pad: { colour: linear(0x33363e), shine: 0.12 },
  frame: { colour: linear(0x7d8592), shine: 0.3 },
  accent: { colour: linear(0xd4552a), shine: 0.2 },
  rope: { colour: linear(0xcbb588), shine: 0.05 },
  band: { colour: linear(0xe0b23c), shine: 0.2 },
  wood: { colour: linear(0xa9825a), shine: 0.1 },
} satisfies Record<string, Look>

const FLOOR = -1
const FLESH = -2

/** How many numbers a vertex has: position, normal, and five that are drawn. */
interface Part {
  surface: Surface
  /** Frame in the room, or null if the surface is there already. `mirror` turns a right hand into a left one. */
  frame: Frame | null
  mirror: boolean
  look: number
  first: number
}

const looks = Object.values(LOOKS)
const lookNames = Object.keys(LOOKS)

export class Picture {
  private parts: Part[] = []
  private count = 0
  private position = new Float32Array(3 * 400_000)
  private normal = new Float32Array(3 * 400_000)
  /** Light, shine, and for the body: how far inside the clothes, how far inside the shorts, and the muscles' glow. */
  private drawn = new Float32Array(5 * 400_000)
  private spot = new Float32Array(3 * 400_000)
  private depth = new Float32Array(W * H)
  private image = new Uint8Array(W * H * 3)
  private maps = new Float32Array(MAP * MAP)

  clear(): void {
    this.parts = []
    this.count = 0
  }

  /** Adds a rigid part with one look. */
  add(surface: Surface, frame: Frame, look: keyof typeof LOOKS, mirror = false): void {
    this.place(surface, frame, lookNames.indexOf(look), mirror)
  }

  /** Adds the body. `paint` has three numbers for each vertex: inside the clothes, inside the shorts, and the glow. */
  addFlesh(surface: Surface, paint: Float32Array): void {
    const first = this.place(surface, null, FLESH, false)
    for (let i = 0; i < paint.length / 3; i++)
      this.drawn.set(paint.subarray(i * 3, i * 3 + 3), (first + i) * 5 + 2)
  }

  private place(surface: Surface, frame: Frame | null, look: number, mirror: boolean): number {
    const { points, normals } = surface
    const first = this.count
    const s = mirror ? -1 : 1
    const { position, normal } = this
    if (!frame) {
      position.set(points, first * 3)
      normal.set(normals, first * 3)
    } else {
      const { o, x, y, z } = frame
      for (let i = 0; i < points.length; i += 3) {
        const [a, b, c] = [points[i]!, points[i + 1]!, points[i + 2]! * s]
        const [l, m, n] = [normals[i]!, normals[i + 1]!, normals[i + 2]! * s]
        for (let axis = 0; axis < 3; axis++) {
          position[first * 3 + i + axis] = o[axis]! + x[axis]! * a + y[axis]! * b + z[axis]! * c
          normal[first * 3 + i + axis] = x[axis]! * l + y[axis]! * m + z[axis]! * n
        }
      }
    }
    this.parts.push({ surface, frame, mirror, look, first })
    this.count += points.length / 3
    return first
  }

  draw(camera: Camera): Uint8Array {
    this.place(floorAround(camera), null, FLOOR, false)
    this.light(camera)
    this.project(camera)
    this.image.set(backdrop())
    this.depth.fill(1e9)
    for (const part of this.parts) if (part.look === FLOOR) this.fill(part)
    this.depth.fill(1e9)
    for (const part of this.parts) if (part.look !== FLOOR) this.fill(part)
    return smaller(this.image)
  }

  /** Every vertex asks from each direction whether another one is in its light. */
  private light(camera: Camera): void {
    const { position, normal, drawn, count, maps } = this
    const floor = this.parts.at(-1)!.first
    for (let i = 0; i < count; i++) {
      drawn[i * 5] = i >= floor ? 0 : 0.13 + 0.05 * normal[i * 3 + 1]!
      drawn[i * 5 + 1] = 0
    }
    const middle = add(camera.eye, times(camera.ahead, 6.5))
    const texel = MAP_SIZE / MAP
    let full = 0
    for (const { to, share } of raysFor(camera)) {
      const side = unit(cross(to, Math.abs(to[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
      const over = cross(side, to)
      const [ox, oy] = [dot(middle, side) - MAP_SIZE / 2, dot(middle, over) - MAP_SIZE / 2]
      maps.fill(-1e9)
      for (let i = 0; i < floor; i++) {
        const x = position[i * 3]!
        const y = position[i * 3 + 1]!
        const z = position[i * 3 + 2]!
        const u = ((x * side[0] + y * side[1] + z * side[2] - ox) / texel) | 0
        const v = ((x * over[0] + y * over[1] + z * over[2] - oy) / texel) | 0
        if (u < 0 || v < 0 || u >= MAP || v >= MAP) continue
        const near = x * to[0] + y * to[1] + z * to[2]
        if (near > maps[v * MAP + u]!) maps[v * MAP + u] = near
      }
      const half = unit(sub(to, camera.ahead))
      full += share * Math.max(0, to[1])
      for (let i = 0; i < count; i++) {
        const n = i * 3
        const facing = normal[n]! * to[0] + normal[n + 1]! * to[1] + normal[n + 2]! * to[2]
        if (facing <= 0) continue
        // Measured a little above the surface, so that it doesn't shade itself.
        const x = position[n]! + normal[n]! * 0.012
        const y = position[n + 1]! + normal[n + 1]! * 0.012
        const z = position[n + 2]! + normal[n + 2]! * 0.012
        const u = (x * side[0] + y * side[1] + z * side[2] - ox) / texel - 0.5
        const v = (x * over[0] + y * over[1] + z * over[2] - oy) / texel - 0.5
        const iu = Math.floor(u)
        const iv = Math.floor(v)
        let open = 1
        if (iu >= 0 && iv >= 0 && iu < MAP - 1 && iv < MAP - 1) {
          const near = x * to[0] + y * to[1] + z * to[2] + 0.018
          const o = iv * MAP + iu
          const fu = u - iu
          const fv = v - iv
          open =
            (1 - fv) * ((1 - fu) * clear(maps[o]! - near) + fu * clear(maps[o + 1]! - near)) +
            fv * ((1 - fu) * clear(maps[o + MAP]! - near) + fu * clear(maps[o + MAP + 1]! - near))
        }
        drawn[i * 5] = drawn[i * 5]! + share * facing * open
        if (i < floor && share > 0.08) {
          const shine = normal[n]! * half[0] + normal[n + 1]! * half[1] + normal[n + 2]! * half[2]
          if (shine > 0.7) drawn[i * 5 + 1] = drawn[i * 5 + 1]! + share * shine ** 24 * open
        }
      }
    }
    for (let i = floor; i < count; i++) drawn[i * 5] = 0.3 + (0.7 * drawn[i * 5]!) / full
    // A faint light from behind sets the figure off from the wall.
    for (let i = 0; i < floor; i++) {
      const n = i * 3
      const dx = position[n]! - camera.eye[0]
      const dy = position[n + 1]! - camera.eye[1]
      const dz = position[n + 2]! - camera.eye[2]
      const away =
        -(normal[n]! * dx + normal[n + 1]! * dy + normal[n + 2]! * dz) /
        Math.sqrt(dx * dx + dy * dy + dz * dz)
      const rim = 1 - Math.max(0, away)
      drawn[i * 5 + 1] = drawn[i * 5 + 1]! + 0.16 * rim * rim * rim * (0.6 + 0.4 * normal[n + 1]!)
    }
  }

  private project({ eye, right, up, ahead, zoom, shift }: Camera): void {
    const { position, spot, count } = this
    for (let i = 0; i < count * 3; i += 3) {
      const x = position[i]! - eye[0]
      const y = position[i + 1]! - eye[1]
      const z = position[i + 2]! - eye[2]
      const far = x * ahead[0] + y * ahead[1] + z * ahead[2]
      spot[i] = shift[0] + (zoom * (x * right[0] + y * right[1] + z * right[2])) / far
      spot[i + 1] = shift[1] - (zoom * (x * up[0] + y * up[1] + z * up[2])) / far
      spot[i + 2] = far
    }
  }

  private fill({ surface: { triangles }, look, first }: Part): void {
    const { spot, drawn, depth, image } = this
    const colour = look >= 0 ? looks[look]!.colour : SKIN
    const shiny = look >= 0 ? looks[look]!.shine : 0.1
    for (let t = 0; t < triangles.length; t += 3) {
      const a = first + triangles[t]!
      const b = first + triangles[t + 1]!
      const c = first + triangles[t + 2]!
      const ax = spot[a * 3]!
      const ay = spot[a * 3 + 1]!
      const bx = spot[b * 3]!
      const by = spot[b * 3 + 1]!
      const cx = spot[c * 3]!
      const cy = spot[c * 3 + 1]!
      const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
      if (Math.abs(area) < 1e-6) continue
      const x0 = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
      const x1 = Math.min(W - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
      const y0 = Math.max(0, Math.ceil(Math.min(ay, by, cy) - 0.5))
      const y1 = Math.min(H - 1, Math.floor(Math.max(ay, by, cy) - 0.5))
      if (x0 > x1 || y0 > y1) continue
      const az = spot[a * 3 + 2]!
      const bz = spot[b * 3 + 2]!
      const cz = spot[c * 3 + 2]!
      const [a5, b5, c5] = [a * 5, b * 5, c * 5]
      for (let y = y0; y <= y1; y++) {
        const py = y + 0.5
        for (let x = x0; x <= x1; x++) {
          const px = x + 0.5
          const wa = ((bx - px) * (cy - py) - (by - py) * (cx - px)) / area
          const wb = ((cx - px) * (ay - py) - (cy - py) * (ax - px)) / area
          const wc = 1 - wa - wb
          if (wa < 0 || wb < 0 || wc < 0) continue
          const z = wa * az + wb * bz + wc * cz
          const o = y * W + x
          if (z >= depth[o]!) continue
          depth[o] = z
          const light = wa * drawn[a5]! + wb * drawn[b5]! + wc * drawn[c5]!
          const p = o * 3
          if (look === FLOOR) {
            const shade = light < 1 ? Math.sqrt(Math.max(0, light)) : 1
            image[p] = image[p]! * shade
            image[p + 1] = image[p + 1]! * shade
            image[p + 2] = image[p + 2]! * shade
            continue
          }
          const shine = wa * drawn[a5 + 1]! + wb * drawn[b5 + 1]! + wc * drawn[c5 + 1]!
          let [red, green, blue] = colour
          let gloss = shine * shiny
          let own = light
          if (look === FLESH) {
            const clothes = wa * drawn[a5 + 2]! + wb * drawn[b5 + 2]! + wc * drawn[c5 + 2]!
            if (clothes > 0) {
              const shorts = wa * drawn[a5 + 3]! + wb * drawn[b5 + 3]! + wc * drawn[c5 + 3]!
              ;[red, green, blue] = shorts > 0 ? SHORTS : SHIRT
              gloss = shine * 0.05
            }
            const glow = wa * drawn[a5 + 4]! + wb * drawn[b5 + 4]! + wc * drawn[c5 + 4]!
            if (glow > 0.01) {
              red += (GLOW[0] - red) * glow
              green += (GLOW[1] - green) * glow
              blue += (GLOW[2] - blue) * glow
              own += 0.3 * glow * (1 - light * 0.5)
            }
          }
          image[p] = bright(red * own + gloss)
          image[p + 1] = bright(green * own + gloss)
          image[p + 2] = bright(blue * own + gloss)
        }
      }
    }
  }
}

const clear = (above: number) => (above <= 0 ? 1 : above >= 0.03 ? 0 : 1 - above / 0.03)

function floorAround({ eye, ahead }: Camera): Surface {
  const middle = add(eye, times(ahead, 6.5))
  const [steps, cell] = [84, 0.04]
  const points: number[] = []
  const triangles: number[] = []
  for (let i = 0; i <= steps; i++)
    for (let j = 0; j <= steps; j++) {
      points.push(middle[0] + (i - steps / 2) * cell, 0, middle[2] + (j - steps / 2) * cell)
      const o = i * (steps + 1) + j
      if (i && j) triangles.push(o, o - 1, o - steps - 1, o - 1, o - steps - 2, o - steps - 1)
    }
  const normals = new Float32Array(points.length)
  for (let i = 1; i < normals.length; i += 3) normals[i] = 1
  return { points: new Float32Array(points), normals, triangles: new Uint32Array(triangles) }
}

let wall: Uint8Array | undefined
/** A plain studio wall, brightest behind the figure. */
function backdrop(): Uint8Array {
  if (wall) return wall
  wall = new Uint8Array(W * H * 3)
  for (let y = 0; y < H; y++)
    for (let x = 0; x < W; x++) {
      const away = length([(x / W - 0.5) * 1.1, (y / H - 0.42) * 1.1, 0])
      const t = Math.max(0, 1 - away * 1.25)
      const o = (y * W + x) * 3
      wall[o] = 62 + 62 * t
      wall[o + 1] = 66 + 65 * t
      wall[o + 2] = 76 + 68 * t
    }
  return wall
}

function smaller(image: Uint8Array): Uint8Array {
  const out = new Uint8Array(WIDTH * HEIGHT * 3)
  for (let y = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++)
      for (let c = 0; c < 3; c++) {
        const o = (y * FINE * W + x * FINE) * 3 + c
        out[(y * WIDTH + x) * 3 + c] =
          (image[o]! + image[o + 3]! + image[o + W * 3]! + image[o + W * 3 + 3]! + 2) >> 2
      }
  return out
}
