/** Turns a distance field into triangles. */
import type { Vec } from '../figure/vectors.ts'

export interface Surface {
  /** x, y, z of each vertex, and its normal. */
  points: Float32Array
  normals: Float32Array
  triangles: Uint32Array
  /** What the field says is closest to each vertex. */
  tags: Uint8Array
  /** A second measurement of the field at each vertex. */
  extra: Float32Array
}

interface Field {
  distance(x: number, y: number, z: number): number
  /** Prepares measurements around a point. Returns 0 if nothing is there. */
  near?(x: number, y: number, z: number, radius: number): number
  /** What was closest in the last measurement. */
  closest?(): number
  /** Something else about the last measurement, which changes evenly along the surface. */
  extra?(): number
}

/** Cells along each side of a block. Only blocks that the surface may cross are measured. */
const BLOCK = 4
const UNKNOWN = 9

let values = new Float32Array(0)
let index = new Int32Array(0)
let marks = new Uint8Array(0)
let extras = new Float32Array(0)
const points = new Float32Array(3 * 200_000)
const normals = new Float32Array(3 * 200_000)
const tags = new Uint8Array(200_000)
const extra = new Float32Array(200_000)
const triangles = new Uint32Array(6 * 200_000)

/** Puts one vertex in each cell that the surface crosses, and joins those of neighbouring cells. `cell` is in metres. */
export function surfaceOf(field: Field, low: Vec, high: Vec, cell: number): Surface {
  const cells = (axis: 0 | 1 | 2) => Math.ceil((high[axis] - low[axis]) / cell / BLOCK) * BLOCK + 1
  const [nx, ny, nz] = [cells(0), cells(1), cells(2)]
  const size = nx * ny * nz
  if (values.length < size) {
    values = new Float32Array(size)
    index = new Int32Array(size)
    marks = new Uint8Array(size)
    extras = new Float32Array(size)
  }
  values.fill(UNKNOWN, 0, size)
  index.fill(-1, 0, size)
  const blocks = measured(field, low, cell, nx, ny, nz)
  const dx = ny * nz
  let count = 0
  for (let b = 0; b < blocks.length; b += 3)
    for (let i = blocks[b]!; i < blocks[b]! + BLOCK; i++)
      for (let j = blocks[b + 1]!; j < blocks[b + 1]! + BLOCK; j++)
        for (let k = blocks[b + 2]!; k < blocks[b + 2]! + BLOCK; k++) {
          const o = (i * ny + j) * nz + k
          const a = values[o]!
          const az = values[o + 1]!
          const ay = values[o + nz]!
          const ayz = values[o + nz + 1]!
          const ax = values[o + dx]!
          const axz = values[o + dx + 1]!
          const axy = values[o + dx + nz]!
          const axyz = values[o + dx + nz + 1]!
          const inside =
            +(a < 0) + +(az < 0) + +(ay < 0) + +(ayz < 0) + +(ax < 0) + +(axz < 0) + +(axy < 0) + +(axyz < 0)
          if (inside === 0 || inside === 8) continue
          // The vertex is in the middle of the points where the cell's twelve edges cross the surface.
          let x = 0
          let y = 0
          let z = 0
          let n = 0
          if (a < 0 !== ax < 0) {
            x += a / (a - ax)
            n++
          }
          if (ay < 0 !== axy < 0) {
            x += ay / (ay - axy)
            y++
            n++
          }
          if (az < 0 !== axz < 0) {
            x += az / (az - axz)
            z++
            n++
          }
          if (ayz < 0 !== axyz < 0) {
            x += ayz / (ayz - axyz)
            y++
            z++
            n++
          }
          if (a < 0 !== ay < 0) {
            y += a / (a - ay)
            n++
          }
          if (ax < 0 !== axy < 0) {
            y += ax / (ax - axy)
            x++
            n++
          }
          if (az < 0 !== ayz < 0) {
            y += az / (az - ayz)
            z++
            n++
          }
          if (axz < 0 !== axyz < 0) {
            y += axz / (axz - axyz)
            x++
            z++
            n++
          }
          if (a < 0 !== az < 0) {
            z += a / (a - az)
            n++
          }
          if (ax < 0 !== axz < 0) {
            z += ax / (ax - axz)
            x++
            n++
          }
          if (ay < 0 !== ayz < 0) {
            z += ay / (ay - ayz)
            y++
            n++
          }
          if (axy < 0 !== axyz < 0) {
            z += axy / (axy - axyz)
            x++
            y++
            n++
          }
          x /= n
          y /= n
          z /= n
          const [x1, y1, z1] = [1 - x, 1 - y, 1 - z]
          const gx = y1 * (z1 * (ax - a) + z * (axz - az)) + y * (z1 * (axy - ay) + z * (axyz - ayz))
          const gy = x1 * (z1 * (ay - a) + z * (ayz - az)) + x * (z1 * (axy - ax) + z * (axyz - axz))
          const gz = x1 * (y1 * (az - a) + y * (ayz - ay)) + x * (y1 * (axz - ax) + y * (axyz - axy))
          const g = Math.sqrt(gx * gx + gy * gy + gz * gz) || 1
          // One step to where the distance is 0 keeps the surface from shimmering while the figure moves. Where the
          // field is almost even, that would be far outside the cell.
          const d =
            x1 * (y1 * (z1 * a + z * az) + y * (z1 * ay + z * ayz)) +
            x * (y1 * (z1 * ax + z * axz) + y * (z1 * axy + z * axyz))
          const step = Math.max(-0.5, Math.min(0.5, d / g)) / g
          const p = count * 3
          points[p] = low[0] + (i + x - gx * step) * cell
          points[p + 1] = low[1] + (j + y - gy * step) * cell
          points[p + 2] = low[2] + (k + z - gz * step) * cell
          normals[p] = gx / g
          normals[p + 1] = gy / g
          normals[p + 2] = gz / g
          tags[count] = marks[o + (x > 0.5 ? dx : 0) + (y > 0.5 ? nz : 0) + (z > 0.5 ? 1 : 0)]!
          extra[count] =
            x1 *
              (y1 * (z1 * extras[o]! + z * extras[o + 1]!) +
                y * (z1 * extras[o + nz]! + z * extras[o + nz + 1]!)) +
            x *
              (y1 * (z1 * extras[o + dx]! + z * extras[o + dx + 1]!) +
                y * (z1 * extras[o + dx + nz]! + z * extras[o + dx + nz + 1]!))
          index[o] = count++
        }
  let t = 0
  const quad = (a: number, b: number, c: number, d: number, flip: boolean) => {
    const i = index[a]!
    const j = index[flip ? d : b]!
    const k = index[c]!
    const l = index[flip ? b : d]!
    if (i < 0 || j < 0 || k < 0 || l < 0) return
    triangles[t++] = i
    triangles[t++] = j
    triangles[t++] = k
    triangles[t++] = i
    triangles[t++] = k
    triangles[t++] = l
  }
  for (let b = 0; b < blocks.length; b += 3)
    for (let i = blocks[b]!; i < blocks[b]! + BLOCK; i++)
      for (let j = blocks[b + 1]!; j < blocks[b + 1]! + BLOCK; j++)
        for (let k = blocks[b + 2]!; k < blocks[b + 2]! + BLOCK; k++) {
          const o = (i * ny + j) * nz + k
          if (index[o]! < 0) continue
          const a = values[o]! < 0
          if (j && k && a !== values[o + dx]! < 0) quad(o, o - nz, o - nz - 1, o - 1, a)
          if (i && k && a !== values[o + nz]! < 0) quad(o, o - 1, o - dx - 1, o - dx, a)
          if (i && j && a !== values[o + 1]! < 0) quad(o, o - dx, o - dx - nz, o - nz, a)
        }
  return {
    points: points.slice(0, count * 3),
    normals: normals.slice(0, count * 3),
    triangles: triangles.slice(0, t),
    tags: tags.slice(0, count),
    extra: extra.slice(0, count),
  }
}

/** Measures the field in all blocks that the surface may cross. Returns their first cells. */
function measured(field: Field, low: Vec, cell: number, nx: number, ny: number, nz: number): number[] {
  const blocks: number[] = []
  const half = (BLOCK / 2) * cell
  const diagonal = half * Math.sqrt(3) + cell
  for (let bx = 0; bx < nx - 1; bx += BLOCK)
    for (let by = 0; by < ny - 1; by += BLOCK)
      for (let bz = 0; bz < nz - 1; bz += BLOCK) {
        const x = low[0] + bx * cell + half
        const y = low[1] + by * cell + half
        const z = low[2] + bz * cell + half
        if (field.near && !field.near(x, y, z, diagonal)) continue
        if (Math.abs(field.distance(x, y, z)) > diagonal) continue
        blocks.push(bx, by, bz)
        for (let i = bx; i <= bx + BLOCK; i++)
          for (let j = by; j <= by + BLOCK; j++) {
            const o = (i * ny + j) * nz
            for (let k = bz; k <= bz + BLOCK; k++) {
              if (values[o + k] !== UNKNOWN) continue
              values[o + k] = field.distance(low[0] + i * cell, low[1] + j * cell, low[2] + k * cell)
              if (field.closest) marks[o + k] = field.closest()
              if (field.extra) extras[o + k] = field.extra()
            }
          }
      }
  return blocks
}
