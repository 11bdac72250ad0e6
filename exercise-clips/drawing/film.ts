/** Makes the pictures of an exercise, and with ffmpeg its clip, its still picture, and contact sheets. */
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { FRAMES_PER_SECOND, movementOf } from '../figure/movement.ts'
import type { Exercise } from '../figure/pose.ts'
import type { Body } from '../figure/skeleton.ts'
import { add, distance, sub, type Vec } from '../figure/vectors.ts'
import { addFigure, addShape } from './figure.ts'
import { type Camera, cameraFor, HEIGHT, Picture, WIDTH } from './picture.ts'

/** Raise this number after a change in how things look: then all clips are drawn again. */
const LOOK = 1

export interface Drawn {
  id: number
  english: string
  name: string
  muscles: readonly number[]
  exercise: Exercise
}

const picture = new Picture()

/** What must be in the picture: the whole figure, and its hands with something in them. */
const pointsOf = (body: Body): Vec[] => [
  add(body.head.o, [0, 0.13, 0]),
  add(body.head.o, [0.12, 0, 0]),
  add(body.head.o, [-0.12, 0, 0]),
  add(body.hips.o, [0, -0.12, 0]),
  add(body.hips.o, [-0.12, 0, 0]),
  ...body.arms.flatMap(({ grip, elbow }) => [
    add(grip, [0, 0.06, 0.04]),
    add(grip, [0, -0.06, -0.04]),
    elbow,
  ]),
  ...body.legs.flatMap(({ ankle, ball, knee, foot }) => [
    add(ankle, [0, -0.05, 0]),
    knee,
    add(ball, [foot.x[0] * 0.09, foot.x[1] * 0.09, foot.x[2] * 0.09]),
  ]),
]

/** Looks at the figure and at whatever moves with it, such as a barbell. What only stands there may be cut off. */
function cameraOn(exercise: Exercise, bodies: readonly Body[], square = false): Camera {
  const shapes = bodies.map((body) => endsOf(exercise, body))
  const moving = shapes.flatMap((ends) => ends.filter((p, i) => distance(p, shapes[0]![i] ?? p) > 0.01))
  const { view = 40, above = 8 } = exercise
  return cameraFor(view, above, [...bodies.flatMap(pointsOf), ...moving], square)
}

const endsOf = ({ equipment = [] }: Exercise, body: Body): Vec[] =>
  equipment
    .flatMap((piece) => piece(body))
    .flatMap((shape): Vec[] => {
      if ('box' in shape) return [shape.box.o]
      const high: Vec = [0, shape.radius, 0]
      return ('rod' in shape ? shape.rod : [shape.ball]).flatMap((p) => [add(p, high), sub(p, high)])
    })

function draw({ exercise, muscles }: Drawn, body: Body, camera: Camera): Uint8Array {
  picture.clear()
  addFigure(picture, body, muscles, exercise.works)
  for (const piece of exercise.equipment ?? []) for (const shape of piece(body)) addShape(picture, shape)
  return picture.draw(camera)
}

/** Returns a code of all that decides how a clip looks. It is stored in the clip. */
export function codeOf({ exercise, muscles }: Drawn, movement = movementOf(exercise)): string {
  const round = (_: string, value: unknown) => (typeof value === 'number' ? Math.round(value * 5000) : value)
  const { bodies, order, still } = movement
  const shapes = bodies.map((body) => (exercise.equipment ?? []).map((piece) => piece(body)))
  const { view, above, works } = exercise
  const all = JSON.stringify(
    [LOOK, muscles, view, above, order, still, bodies, shapes, ...(works ? [works] : [])],
    round,
  )
  return `clip ${createHash('sha256').update(all).digest('hex').slice(0, 24)}`
}

/** Runs ffmpeg with raw pictures as its input. */
async function encode(args: readonly string[], size: string, frames: Iterable<Uint8Array>): Promise<void> {
  const input = ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', size, '-r', `${FRAMES_PER_SECOND}`, '-i', '-']
  const ffmpeg = spawn('ffmpeg', ['-y', '-loglevel', 'error', ...input, ...args], {
    stdio: ['pipe', 'inherit', 'inherit'],
  })
  const ended = new Promise<number | null>((resolve, reject) =>
    ffmpeg.on('close', resolve).on('error', reject),
  )
  ffmpeg.stdin.on('error', () => {}) // ffmpeg says itself what went wrong
  for (const frame of frames)
    if (!ffmpeg.stdin.write(frame))
      await Promise.race([new Promise((go) => ffmpeg.stdin.once('drain', go)), ended])
  ffmpeg.stdin.end()
  const code = await ended
  if (code !== 0) throw Error(`ffmpeg ended with ${code}`)
}

const SIZE = `${WIDTH}x${HEIGHT}`

/** The size of a clip in bytes. */
const MOST = 45 * 1024

/** Draws a clip that phones can play while it loads, and its still picture. */
export async function drawClip(drawn: Drawn, video: string, thumb: string): Promise<void> {
  const { exercise } = drawn
  const movement = movementOf(exercise)
  const { bodies, order, still } = movement
  const camera = cameraOn(exercise, bodies)
  const frames = bodies.map((body) => draw(drawn, body, camera))
  const code = codeOf(drawn, movement)
  // Phones load a clip in the middle of a workout, so one that is too large is stored again with less detail.
  for (const quality of [27, 30, 33]) {
    const h264 = ['-c:v', 'libx264', '-preset', 'slower', '-tune', 'animation', '-crf', `${quality}`]
    const file = [
      '-pix_fmt',
      'yuv420p',
      '-movflags',
      '+faststart',
      '-metadata',
      `comment=${code}`,
      '-f',
      'mp4',
      video,
    ]
    await encode(
      [...h264, '-threads', '1', ...file],
      SIZE,
      order.map((i) => frames[i]!),
    )
    if (statSync(video).size <= MOST) break
  }
  const body = bodies[still]!
  const close = draw(drawn, body, cameraOn(exercise, [body], true))
  const top = (HEIGHT - WIDTH) / 2
  const jpeg = [
    '-vf',
    `crop=${WIDTH}:${WIDTH}:0:${top},scale=192:192:flags=lanczos`,
    '-frames:v',
    '1',
    '-q:v',
    '4',
  ]
  await encode([...jpeg, '-f', 'mjpeg', thumb], SIZE, [close])
}

const MOMENTS = 8
const LABEL = 30

/**
 * Draws eight pictures of each exercise into one image, with its names above them. Those of a single exercise are in two
 * rows and in full size.
 */
export async function drawSheet(all: readonly Drawn[], file: string, named: boolean): Promise<void> {
  const shrink = all.length === 1 ? 1 : 2
  const columns = all.length === 1 ? MOMENTS / 2 : MOMENTS
  const [wide, high] = [WIDTH / shrink, HEIGHT / shrink]
  const row = (high * MOMENTS) / columns + LABEL
  const sheet = new Uint8Array(wide * columns * row * all.length * 3).fill(24)
  all.forEach((drawn, number) => {
    const { bodies } = movementOf(drawn.exercise)
    const camera = cameraOn(drawn.exercise, bodies)
    for (let moment = 0; moment < MOMENTS; moment++) {
      const frame = draw(drawn, bodies[frameOf(moment, bodies.length, drawn.exercise)]!, camera)
      const left = (moment % columns) * wide
      const top = number * row + LABEL + Math.floor(moment / columns) * high
      for (let y = 0; y < high; y++)
        for (let x = 0; x < wide; x++)
          for (let c = 0; c < 3; c++) {
            const o = (y * shrink * WIDTH + x * shrink) * 3 + c
            const right = o + (shrink - 1) * 3
            const down = (shrink - 1) * WIDTH * 3
            const sum = frame[o]! + frame[right]! + frame[o + down]! + frame[right + down]!
            sheet[((top + y) * wide * columns + left + x) * 3 + c] = sum >> 2
          }
    }
  })
  const folder = mkdtempSync(join(tmpdir(), 'sheet-'))
  const label = (text: string, name: string, x: string, y: number) => {
    writeFileSync(join(folder, name), text)
    return `drawtext=textfile=${join(folder, name)}:expansion=none:font=DejaVu Sans:fontsize=19:fontcolor=white:x=${x}:y=${y + 6}`
  }
  const labels = all.flatMap(({ id, english, name }, i) => {
    if (!named) return [label(`${i + 1}`, `${i}`, '8', i * row)]
    return [
      label(`${id}  ${english.trim()}`, `${i}-english`, '8', i * row),
      label(`\u202b${name.trim()}`, `${i}-name`, 'w-tw-8', i * row),
    ]
  })
  const size = `${wide * columns}x${row * all.length}`
  await encode(['-vf', labels.join(','), '-frames:v', '1', file], size, [sheet])
  rmSync(folder, { recursive: true })
}

/** The last picture of a movement that goes back is its end; that of a round is just before it begins again. */
const frameOf = (moment: number, number: number, { loop }: Exercise) =>
  loop === 'round'
    ? Math.floor((moment * number) / MOMENTS)
    : Math.round((moment * (number - 1)) / (MOMENTS - 1))
