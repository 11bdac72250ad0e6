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
export function cameraFor(
  view: number,
  above: number,
  points: readonly Vec[],
  square = false,
  most = 3.6,
): Camera {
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
  const scale = Math.min((W * 0.9) / (end - left), ((square ? W : H) * 0.88) / (bottom - top), most)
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

/** A bright soft light from above, on the side that the figure looks to, and a dim one from everywhere. */
function raysFor({ right, ahead }: Camera): Ray[] {
  const front = unit([-ahead[0], 0, -ahead[2]])
  const from = (x: number, y: number, z: number) =>
    unit(add(add(times(right, x), [0, y, 0]), times(front, z)))
  const side = right[0] > 0.25 ? 0.5 : -0.5
  const main = Array.from({ length: 5 }, (_, i): Ray => {
    const angle = (i / 5) * 2 * Math.PI
    const spread = 0.17
    return {
      to: from(side + spread * Math.cos(angle), 1.0, 0.62 + spread * Math.sin(angle)),
      share: 0.72 / 5,
    }
  })
  const sky = Array.from({ length: 11 }, (_, i): Ray => {
    const height = 0.12 + (0.86 * (i + 0.5)) / 11
    const angle = i * 2.39996
    const r = Math.sqrt(1 - height * height)
    return { to: from(r * Math.cos(angle), height, r * Math.sin(angle)), share: 0.62 / 11 }
  })
  return [...main, ...sky]
}

const MAP = 176
const MAP_SIZE = 3.4

/** Colours in linear light. */
const linear = (hex: number): Vec =>
  [hex >> 16, (hex >> 8) & 255, hex & 255].map((c) => (c / 255) ** 2.2) as unknown as Vec

const SKIN = linear(0xe2ad90)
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

const LOOKS = {
  skin: { colour: SKIN, shine: 0.1 },
  hair: { colour: linear(0x3a2a20), shine: 0.12 },
  white: { colour: linear(0xf4f1ec), shine: 0.3 },
  eye: { colour: linear(0x2a1a12), shine: 0.6 },
  lips: { colour: linear(0xc0806c), shine: 0.12 },
  shoe: { colour: linear(0x4a5262), shine: 0.12 },
  sole: { colour: linear(0xe6e6e6), shine: 0.1 },
  steel: { colour: linear(0xc3c8cf), shine: 0.8 },
  dark: { colour: linear(0x26282d), shine: 0.25 },
  pad: { colour: linear(0x33363e), shine: 0.12 },
  frame: { colour: linear(0x7d8592), shine: 0.3 },
  accent: { colour: linear(0xb4bcc8), shine: 0.3 },
  rope: { colour: linear(0xcbb588), shine: 0.05 },
  band: { colour: linear(0xe0b23c), shine: 0.2 },
  wood: { colour: linear(0xa9825a), shine: 0.1 },
} satisfies Record<string, Look>

const FLESH = -1
/** The depth where nothing is but the wall. */
const FAR = 1e9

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
  /** 1 for vertices that face away from the viewer. */
  private turned = new Uint8Array(400_000)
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
    const floor = this.place(floorAround(camera), null, 0, false)
    this.parts.pop()
    this.light(camera, floor)
    this.project(camera, floor)
    this.depth.fill(FAR)
    for (const part of this.parts) this.fill(part)
    return this.onWall(this.shadows(camera, floor))
  }

  /** Every vertex asks from each direction whether another one is in its light. */
  private light(camera: Camera, floor: number): void {
    const { position, normal, drawn, count, maps, turned } = this
    for (let i = 0; i < count; i++) {
      drawn[i * 5] = i >= floor ? 0 : 0.13 + 0.05 * normal[i * 3 + 1]!
      drawn[i * 5 + 1] = 0
    }
    const middle = add(camera.eye, times(camera.ahead, 6.5))
    const texel = MAP_SIZE / MAP
    const fine = this.parts[1]?.first ?? 0 // the body is added first
    let full = 0
    for (const { to, share } of raysFor(camera)) {
      const side = unit(cross(to, Math.abs(to[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
      const over = cross(side, to)
      // Plain numbers, because these loops run for every vertex and direction.
      const [tx, ty, tz] = to
      const [ux, uy, uz] = times(side, 1 / texel)
      const [vx, vy, vz] = times(over, 1 / texel)
      const u0 = MAP / 2 - dot(middle, side) / texel
      const v0 = MAP / 2 - dot(middle, over) / texel
      maps.fill(-1e9)
      for (let i = 0; i < floor; i++) {
        const x = position[i * 3]!
        const y = position[i * 3 + 1]!
        const z = position[i * 3 + 2]!
        const u = (x * ux + y * uy + z * uz + u0) | 0
        const v = (x * vx + y * vy + z * vz + v0) | 0
        if (u < 0 || v < 0 || u >= MAP - 1 || v >= MAP - 1) continue
        const near = x * tx + y * ty + z * tz
        const o = v * MAP + u
        if (near > maps[o]!) maps[o] = near
        if (i < fine) continue
        // Equipment has fewer vertices, so each covers more.
        if (near > maps[o + 1]!) maps[o + 1] = near
        if (near > maps[o + MAP]!) maps[o + MAP] = near
        if (near > maps[o + MAP + 1]!) maps[o + MAP + 1] = near
      }
      const half = unit(sub(to, camera.ahead))
      full += share * Math.max(0, to[1])
      for (let i = 0; i < count; i++) {
        const n = i * 3
        const nx = normal[n]!
        const ny = normal[n + 1]!
        const nz = normal[n + 2]!
        const facing = nx * tx + ny * ty + nz * tz
        if (facing <= 0) continue
        // Measured a little above the surface, so that it doesn't shade itself.
        const x = position[n]! + nx * 0.012
        const y = position[n + 1]! + ny * 0.012
        const z = position[n + 2]! + nz * 0.012
        const u = x * ux + y * uy + z * uz + u0 - 0.5
        const v = x * vx + y * vy + z * vz + v0 - 0.5
        let open = 1
        if (u >= 0 && v >= 0 && u < MAP - 1 && v < MAP - 1) {
          const iu = u | 0
          const iv = v | 0
          const near = x * tx + y * ty + z * tz + 0.018
          const o = iv * MAP + iu
          const fu = u - iu
          const fv = v - iv
          open =
            (1 - fv) * ((1 - fu) * clear(maps[o]! - near) + fu * clear(maps[o + 1]! - near)) +
            fv * ((1 - fu) * clear(maps[o + MAP]! - near) + fu * clear(maps[o + MAP + 1]! - near))
        }
        drawn[i * 5] = drawn[i * 5]! + share * facing * open
        if (i < floor && share > 0.08) {
          const shine = nx * half[0] + ny * half[1] + nz * half[2]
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
      turned[i] = away < -0.1 ? 1 : 0
      const rim = 1 - Math.max(0, away)
      drawn[i * 5 + 1] = drawn[i * 5 + 1]! + 0.16 * rim * rim * rim * (0.6 + 0.4 * normal[n + 1]!)
    }
  }

  private project({ eye, right, up, ahead, zoom, shift }: Camera, count: number): void {
    const { position, spot } = this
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
    const { spot, drawn, depth, image, turned } = this
    const colour = look >= 0 ? looks[look]!.colour : SKIN
    const shiny = look >= 0 ? looks[look]!.shine : 0.1
    for (let t = 0; t < triangles.length; t += 3) {
      const a = first + triangles[t]!
      const b = first + triangles[t + 1]!
      const c = first + triangles[t + 2]!
      if (turned[a]! + turned[b]! + turned[c]! === 3) continue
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
      // The three weights of a pixel change by the same amount from each pixel to the next.
      const nextA = (by - cy) / area
      const nextB = (cy - ay) / area
      const startA = ((bx - x0 - 0.5) * (cy - y0 - 0.5) - (by - y0 - 0.5) * (cx - x0 - 0.5)) / area
      const startB = ((cx - x0 - 0.5) * (ay - y0 - 0.5) - (cy - y0 - 0.5) * (ax - x0 - 0.5)) / area
      const downA = (cx - bx) / area
      const downB = (ax - cx) / area
      for (let y = y0; y <= y1; y++) {
        let wa = startA + (y - y0) * downA - nextA
        let wb = startB + (y - y0) * downB - nextB
        for (let x = x0; x <= x1; x++) {
          wa += nextA
          wb += nextB
          const wc = 1 - wa - wb
          if (wa < 0 || wb < 0 || wc < 0) continue
          const z = wa * az + wb * bz + wc * cz
          const o = y * W + x
          if (z >= depth[o]!) continue
          depth[o] = z
          const light = wa * drawn[a5]! + wb * drawn[b5]! + wc * drawn[c5]!
          const p = o * 3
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

  /** Returns how bright the floor is at every fourth pixel: 1 where nothing shades it. */
  private shadows({ eye, right, up, ahead, zoom, shift }: Camera, floor: number): Float32Array {
    const { position, drawn } = this
    const [x0, z0] = [position[floor * 3]!, position[floor * 3 + 2]!]
    const shades = new Float32Array(COLUMNS * ROWS).fill(1)
    for (let row = 0; row < ROWS; row++)
      for (let column = 0; column < COLUMNS; column++) {
        const a = (column * STEP * FINE - shift[0]) / zoom
        const b = (shift[1] - row * STEP * FINE) / zoom
        const down = ahead[1] + a * right[1] + b * up[1]
        if (down >= 0) continue
        const far = -eye[1] / down
        const u = (eye[0] + far * (ahead[0] + a * right[0] + b * up[0]) - x0) / TILE
        const v = (eye[2] + far * (ahead[2] + a * right[2] + b * up[2]) - z0) / TILE
        if (u < 0 || v < 0 || u >= TILES || v >= TILES) continue
        const [i, j] = [Math.floor(u), Math.floor(v)]
        const light = (m: number, n: number) => drawn[(floor + m * (TILES + 1) + n) * 5]!
        const [fu, fv] = [u - i, v - j]
        const here =
          (1 - fu) * ((1 - fv) * light(i, j) + fv * light(i, j + 1)) +
          fu * ((1 - fv) * light(i + 1, j) + fv * light(i + 1, j + 1))
        shades[row * COLUMNS + column] = Math.sqrt(Math.min(1, Math.max(0, here)))
      }
    return shades
  }

  /** Returns the picture in its final size, with the wall and the floor's shadows behind it. */
  private onWall(shades: Float32Array): Uint8Array {
    const { image, depth } = this
    const wall = backdrop()
    const out = new Uint8Array(WIDTH * HEIGHT * 3)
    for (let y = 0; y < HEIGHT; y++) {
      const row = Math.floor(y / STEP)
      const down = y / STEP - row
      for (let column = 0; column < WIDTH / STEP; column++) {
        const s = row * COLUMNS + column
        const left = shades[s]! + (shades[s + COLUMNS]! - shades[s]!) * down
        const right = shades[s + 1]! + (shades[s + COLUMNS + 1]! - shades[s + 1]!) * down
        for (let i = 0; i < STEP; i++) {
          const x = column * STEP + i
          const p = (y * WIDTH + x) * 3
          const shade = left + ((right - left) * i) / STEP
          const o = y * FINE * W + x * FINE
          const a = depth[o] === FAR
          const b = depth[o + 1] === FAR
          const c = depth[o + W] === FAR
          const d = depth[o + W + 1] === FAR
          if (a && b && c && d) {
            out[p] = wall[p]! * shade
            out[p + 1] = wall[p + 1]! * shade
            out[p + 2] = wall[p + 2]! * shade
            continue
          }
          for (let colour = 0; colour < 3; colour++) {
            const behind = wall[p + colour]! * shade
            const q = o * 3 + colour
            out[p + colour] =
              ((a ? behind : image[q]!) +
                (b ? behind : image[q + 3]!) +
                (c ? behind : image[q + W * 3]!) +
                (d ? behind : image[q + W * 3 + 3]!)) /
              4
          }
        }
      }
    }
    return out
  }
}

const clear = (above: number) => (above <= 0 ? 1 : above >= 0.03 ? 0 : 1 - above / 0.03)

/** Pixels between two measurements of the floor's shadows, and their number. */
const STEP = 4
const COLUMNS = WIDTH / STEP + 2
const ROWS = Math.ceil(HEIGHT / STEP) + 2
/** The floor that can be shaded: so many tiles of so many metres along each side. */
const TILES = 64
const TILE = 0.055

/** Returns the corners of the floor's tiles. */
function floorAround({ eye, ahead }: Camera): Surface {
  const middle = add(eye, times(ahead, 6.5))
  const points = new Float32Array((TILES + 1) ** 2 * 3)
  const normals = new Float32Array(points.length)
  for (let i = 0, o = 0; i <= TILES; i++)
    for (let j = 0; j <= TILES; j++, o += 3) {
      points[o] = middle[0] + (i - TILES / 2) * TILE
      points[o + 2] = middle[2] + (j - TILES / 2) * TILE
      normals[o + 1] = 1
    }
  return {
    points,
    normals,
    triangles: new Uint32Array(0),
    tags: new Uint8Array(0),
    extra: new Float32Array(0),
  }
}

let wall: Float32Array | undefined
/** A plain studio wall, brightest behind the figure. */
function backdrop(): Float32Array {
  if (wall) return wall
  wall = new Float32Array(WIDTH * HEIGHT * 3)
  for (let y = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++) {
      const away = length([(x / WIDTH - 0.5) * 1.1, (y / HEIGHT - 0.42) * 1.1, 0])
      const t = Math.max(0, 1 - away * 1.25)
      wall.set([92 + 66 * t, 98 + 68 * t, 110 + 70 * t], (y * WIDTH + x) * 3)
    }
  return wall
}
