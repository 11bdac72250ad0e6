/** Small pictures drawn from rules: the example's trainees have photos and signatures, and nobody's likeness. */
import { crc32, deflateSync } from 'node:zlib'

type Colour = readonly [red: number, green: number, blue: number]
interface Size {
  width: number
  height: number
}

/** A picture's file, from the colour of each of its points. */
function png({ width, height }: Size, colourAt: (x: number, y: number) => Colour): Buffer {
  const rows = Buffer.alloc(height * (1 + width * 3)) // each row begins with its filter: none
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) rows.set(colourAt(x, y), y * (1 + width * 3) + 1 + x * 3)
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  head.set([8, 2], 8) // eight bits of each colour
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([signature, part('IHDR', head), part('IDAT', deflateSync(rows)), part('IEND')])
}

function part(name: string, content = Buffer.alloc(0)): Buffer {
  const body = Buffer.concat([Buffer.from(name), content])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(content.length, 0)
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}

const mix = (a: Colour, b: Colour, share: number): Colour => {
  const part = Math.min(1, Math.max(0, share))
  return [0, 1, 2].map((i) => Math.round(a[i]! + (b[i]! - a[i]!) * part)) as unknown as Colour
}

/** Half the body's width at a height, through the given points, without corners. */
const outline =
  (...points: (readonly [height: number, width: number])[]) =>
  (y: number): number => {
    const next = points.findIndex(([height]) => height >= y)
    if (next < 1) return next === 0 && points[0]![0] === y ? points[0]![1] : 0
    const [[from, before], [to, after]] = [points[next - 1]!, points[next]!]
    const share = (y - from) / (to - from)
    return before + (after - before) * share * share * (3 - 2 * share)
  }

export interface Figure {
  /** Circumferences in centimetres. */
  waist: number
  shoulders: number
  pose: 'front' | 'side' | 'back'
}

const light: Colour = [216, 186, 160]
const wall: Colour = [58, 52, 48]

/** A person who stands before a wall, as a shape alone. Heights go from 0, the crown, to 1, the soles. */
export function silhouette({ waist, shoulders, pose }: Figure): Buffer {
  const size = { width: 300, height: 400 }
  const isSide = pose === 'side'
  const [chest, belly] = isSide ? [shoulders / 1300, waist / 1050] : [shoulders / 880, waist / 900]
  const trunk = outline(
    [0, 0.02],
    [0.03, 0.048],
    [0.1, 0.05],
    [0.14, 0.032],
    [0.165, 0.036],
    [0.2, chest],
    [0.27, chest * 0.95],
    [0.4, belly],
    [0.5, belly * 1.12 + 0.01],
    [0.56, belly * 1.08],
  )
  const leg = outline([0.5, 0.058], [0.6, 0.052], [0.72, 0.034], [0.79, 0.038], [0.93, 0.02], [0.97, 0.034])
  const arm = outline([0.19, 0.026], [0.3, 0.029], [0.38, 0.021], [0.5, 0.016], [0.54, 0.014])

  return png(size, (px, py) => {
    const y = (py - 22) / 356
    const x = Math.abs(px - 150) / 356
    const legAt = isSide ? 0.012 : 0.06 + (y - 0.5) * 0.04
    const armAt = isSide ? 0.005 : chest + 0.002 + (y - 0.19) * (pose === 'back' ? 0.2 : 0.12)
    const inside = Math.max(trunk(y) - x, leg(y) - Math.abs(x - legAt), arm(y) - Math.abs(x - armAt))
    const shade = mix(light, [150, 112, 88], x * 3 + y * 0.35)
    return mix(mix(wall, [26, 23, 21], y * 0.9), shade, inside * 356 + 0.5)
  })
}

/** Written with a finger; each name has a hand of its own. Gives the address that a page stores. */
export function signature(name: string): string {
  const hand = [...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0)
  const points = Array.from({ length: 240 }, (_, step) => {
    const t = step / 240
    return [
      360 - t * 290 + Math.sin(t * 38 + hand) * 16,
      66 + Math.sin(t * (26 + (hand % 9)) + hand) * 30 * (1 - t * 0.7) + Math.cos(t * 61) * 5,
    ] as const
  })
  const drawn = png({ width: 420, height: 130 }, (x, y) => {
    const nearest = Math.min(...points.map(([px, py]) => Math.hypot(px - x, py - y)))
    return mix([26, 26, 94], [255, 255, 255], nearest - 1)
  })
  return `data:image/png;base64,${drawn.toString('base64')}`
}
