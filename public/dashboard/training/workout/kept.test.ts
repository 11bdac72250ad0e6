/*
 * Runs the keeping of workouts against a `localStorage` in memory whose room can be limited. One
 * test follows workouts between the active place and the finished list. The other fills the device
 * to the brim and checks that a failed `keep` loses nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { app } from '../../state.ts'
import { finishedWorkouts, getSavedWorkout, keep, keptOf } from './kept.ts'

/** A device whose storage has room for this many characters. */
const device = { room: Infinity, values: new Map<string, string>() }
const used = () => [...device.values].reduce((sum, [key, value]) => sum + key.length + value.length, 0)
vi.stubGlobal('localStorage', {
  getItem: (key: string) => device.values.get(key) ?? null,
  removeItem: (key: string) => device.values.delete(key),
  setItem(key: string, value: string) {
    const before = device.values.get(key)
    // A new key costs its own length plus that of the value, a known key only the difference: 130
    // characters in place of 100 need 30 more. Throwing before the change leaves the old value in
    // place.
    if (used() + value.length - (before?.length ?? -key.length) > device.room) throw new Error('full')
    device.values.set(key, value)
  },
})

/**
 * `startTime` identifies a workout, `letters` sets its size, and `endedAt` makes it a finished
 * one.
 */
const workout = (startTime: number, letters: number, endedAt?: number) =>
  ({ startTime, endedAt, exercises: [{ name: 'x'.repeat(letters) }] }) as unknown as WorkoutSession

beforeEach(() => {
  // The keys end in this email. Without it, nothing would be stored.
  app.currentEmail = 'uri@example.test'
  Object.assign(device, { room: Infinity, values: new Map() })
})

test('a finished workout makes room for the next one, unless it goes on', () => {
  expect([keep(workout(1, 10)), keep(workout(1, 10, 5)), getSavedWorkout()]).toEqual([true, true, null])
  // The same start time without an end takes the workout off the finished list and makes it active
  // again.
  expect([keep(workout(1, 10)), finishedWorkouts(), getSavedWorkout()?.startTime]).toEqual([true, [], 1])
  expect([keep(workout(1, 10, 5)), keep(workout(2, 10)), finishedWorkouts().length]).toEqual([true, true, 1])
})

test('a full device loses no workout that it has, however the next version grows or shrinks', () => {
  for (let room = 0; room < 150; room++)
    for (const [first, second] of [
      [100, 130],
      [130, 100],
      [100, 100],
    ] as const) {
      device.room = Infinity
      device.values.clear()
      keep(workout(1, 50, 5))
      keep(workout(2, first))
      // The limit is set only after both workouts are stored, so `room` is exactly what is left
      // for growth.
      device.room = used() + room
      // These follow one another without a reset: changed, then finished, then finished and 10
      // letters longer. Each starts from whatever the one before left behind.
      for (const next of [workout(2, second), workout(2, second, 9), workout(2, second + 10, 9)]) {
        const isKept = keep(next)
        // `room` and `isKept` stand on both sides only to show up in a failure. What is checked is
        // that both workouts are still found.
        expect([room, isKept, !!keptOf(next), !!keptOf(workout(1, 50))]).toEqual([room, isKept, true, true])
        // The new version is there exactly when `keep` returned true; otherwise an earlier one is.
        expect(JSON.stringify(keptOf(next)) === JSON.stringify(next)).toBe(isKept)
      }
    }
})
