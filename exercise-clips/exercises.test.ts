/*
 * Checks the exercise table against the body model and against the JSON records, which are read
 * once at load by a path relative to the working directory. Exercises and records are joined by
 * id, and the tests share no state that they change.
 */
import { existsSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { faultsOf } from './check.ts'
import { exercises } from './exercises/index.ts'
import { movementOf } from './figure/movement.ts'
import { SIZE } from './figure/skeleton.ts'
import { distance } from './figure/vectors.ts'

interface Row {
  id: number
  english: string
  video: string
  thumb: string
}

const rows: Row[] = JSON.parse(readFileSync('public/data/strength_exercises.json', 'utf8'))
/**
 * Object keys arrive as strings while record ids are numbers, hence the conversion; an id with no
 * record gives undefined.
 */
const nameOf = (id: string) => rows.find((row) => row.id === Number(id))?.english

test('hands and feet reach their places, and nothing goes through the body or the floor', () => {
  // Faults of all exercises are gathered before the single assertion, so one failure lists them
  // all.
  const faults = Object.entries(exercises).flatMap(([id, exercise]) =>
    faultsOf(exercise).map((fault) => `${id} ${nameOf(id)}: ${fault}`),
  )
  expect(faults).toEqual([])
})

test('every exercise has a record, and limbs keep their length', () => {
  for (const [id, exercise] of Object.entries(exercises)) {
    expect(nameOf(id), id).toBeDefined()
    for (const { arms, legs } of movementOf(exercise).keys) {
      for (const { shoulder, elbow, wrist } of arms) {
        // Two digits means a difference below 0.005.
        expect(distance(shoulder, elbow), id).toBeCloseTo(SIZE.upperArm, 2)
        expect(distance(elbow, wrist), id).toBeCloseTo(SIZE.forearm, 2)
      }
      for (const { hip, knee, ankle } of legs) {
        expect(distance(hip, knee), id).toBeCloseTo(SIZE.thigh, 2)
        expect(distance(knee, ankle), id).toBeCloseTo(SIZE.shin, 2)
      }
    }
  }
})

test('each video that a record names is there, with its still picture', () => {
  for (const { id, video, thumb } of rows) {
    // A record without a video must have an empty thumb too; with one, id 12 needs videos/12.mp4
    // and thumbs/12.jpg.
    expect([video, thumb]).toEqual(video ? [`videos/${id}.mp4`, `thumbs/${id}.jpg`] : ['', ''])
    if (video) expect([video, thumb].filter((file) => !existsSync(`public/${file}`))).toEqual([])
  }
})
