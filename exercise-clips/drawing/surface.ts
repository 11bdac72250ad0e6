/** Turns a distance field into triangles. */
import type { Vec } from '../figure/vectors.ts'

export interface Surface {
  /** x, y, z of each vertex, and its normal. */
  points: Float32Array
  normals: Float32Array
  triangles: Uint32Array
}

interface Field {
  distance(x: number, y: number, z: number): number
  /** Prepares measurements around a point. Returns 0 if nothing is there. */
  near?(x: number, y: number, z: number, radius: number): number
}

const BLOCK = 8

/** Puts one vertex in each cell that the surface crosses, and joins those of neighbouring cells. `cell` is in metres. */
export function surfaceOf(field: Field, low: Vec, high: Vec, cell: number): Surface {
  const size = [0, 1, 2].map((axis) => Math.ceil((high[axis]! - low[axis]!) / cell / BLOCK) * BLOCK + 1)
  const [nx, ny, nz] = size as [number, number, number]
  const values = new Float32Array(nx * ny * nz).fill(1)
  const index = new Int32Array(nx * ny * nz).fill(-1)
  const blocks: Vec[] = []
  const half = (BLOCK / 2) * cell
  const diagonal = half * Math.sqrt(3) + cell
  for (let bx = 0; bx < nx - 1; bx += BLOCK)
    for (let by = 0; by < ny - 1; by += BLOCK)
      for (let bz = 0; bz < nz - 1; bz += BLOCK) {
        const x = low[0] + bx * cell + half
        const y = low[1] + by * cell + half
        const z = low[2] + bz * cell + half
        if (field.near && !field.near(x, y, z, diagonal)) continue
        blocks.push([bx, by, bz])
        for (let i = bx; i <= bx + BLOCK; i++)
          for (let j = by; j <= by + BLOCK; j++) {
            const o = (i * ny + j) * nz
            for (let k = bz; k <= bz + BLOCK; k++)
              values[o + k] = field.distance(low[0] + i * cell, low[1] + j * cell, low[2] + k * cell)
          }
      }
  const points: number[] = []
  const normals: number[] = []
  const triangles: number[] = []
  const dx = ny * nz
  const corners = [0, 1, nz, nz + 1, dx, dx + 1, dx + nz, dx + nz + 1]
  for (const [bx, by, bz] of blocks) {
    field.near?.(low[0] + bx * cell + half, low[1] + by * cell + half, low[2] + bz * cell + half, diagonal)
    for (let i = bx; i < bx + BLOCK; i++)
      for (let j = by; j < by + BLOCK; j++)
        for (let k = bz; k < bz + BLOCK; k++) {
          const o = (i * ny + j) * nz + k
          let inside = 0
          for (let c = 0; c < 8; c++) if (values[o + corners[c]!]! < 0) inside++
          if (!inside || inside === 8) continue
          let x = 0
          let y = 0
          let z = 0
          let crossings = 0
          for (let c = 0; c < 8; c++)
            for (const bit of [1, 2, 4]) {
              if (c & bit) continue
              const a = values[o + corners[c]!]!
              const b = values[o + corners[c | bit]!]!
              if (a < 0 === b < 0) continue
              const t = a / (a - b)
              x += (c >> 2) + (bit === 4 ? t : 0)
              y += ((c >> 1) & 1) + (bit === 2 ? t : 0)
              z += (c & 1) + (bit === 1 ? t : 0)
              crossings++
            }
          let px = low[0] + (i + x / crossings) * cell
          let py = low[1] + (j + y / crossings) * cell
          let pz = low[2] + (k + z / crossings) * cell
          const e = 0.002
          const d = field.distance(px, py, pz)
          const gx = (field.distance(px + e, py, pz) - d) / e
          const gy = (field.distance(px, py + e, pz) - d) / e
          const gz = (field.distance(px, py, pz + e) - d) / e
          const g2 = gx * gx + gy * gy + gz * gz || 1
          // One step to the exact surface keeps it from shimmering while the figure moves through the cells.
          const step = Math.max(-cell, Math.min(cell, d)) / g2
          px -= gx * step
          py -= gy * step
          pz -= gz * step
          const g = Math.sqrt(g2)
          index[o] = points.length / 3
          points.push(px, py, pz)
          normals.push(gx / g, gy / g, gz / g)
        }
  }
  const quad = (a: number, b: number, c: number, d: number, flip: boolean) => {
    const [i, j, k, l] = [index[a]!, index[b]!, index[c]!, index[d]!]
    if (i < 0 || j < 0 || k < 0 || l < 0) return
    if (flip) triangles.push(i, k, j, i, l, k)
    else triangles.push(i, j, k, i, k, l)
  }
  for (const [bx, by, bz] of blocks)
    for (let i = bx; i < bx + BLOCK; i++)
      for (let j = by; j < by + BLOCK; j++)
        for (let k = bz; k < bz + BLOCK; k++) {
          const o = (i * ny + j) * nz + k
          if (index[o]! < 0) continue
          const a = values[o]! < 0
          if (j && k && a !== values[o + dx]! < 0) quad(o, o - nz, o - nz - 1, o - 1, a)
          if (i && k && a !== values[o + nz]! < 0) quad(o, o - 1, o - dx - 1, o - dx, a)
          if (i && j && a !== values[o + 1]! < 0) quad(o, o - dx, o - dx - nz, o - nz, a)
        }
  return {
    points: Float32Array.from(points),
    normals: Float32Array.from(normals),
    triangles: Uint32Array.from(triangles),
  }
}
