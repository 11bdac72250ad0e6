import { block, cable, fixedBar, mat, roller, seat, straps } from '../equipment.ts'
import { bothSides, type Exercise } from '../figure/pose.ts'
import { seated } from './shared.ts'

const pulldown: Exercise = {
  view: 145,
  equipment: [
    seat(),
    roller({ at: { on: 'thigh', at: [0.135, -0.3, 0] } }),
    cable({ from: [0.1, 2.2, 0], handle: 'bar', long: 1.05, aside: 0.6 }),
  ],
  poses: [
    { ...seated, lean: -6, hands: [0.06, 1.62, 0.4], elbows: 'down', thumbs: 'in' },
    { lean: -14, hands: [0.1, 1.05, 0.4], squeeze: 0.03, head: -8 },
  ],
}

const seatedRow: Exercise = {
  view: 115,
  equipment: [
    block({ at: [-0.02, 0], size: [0.6, 0.3, 0.34], colour: 'pad' }),
    block({ at: [0.9, 0], size: [0.05, 0.34, 0.5], from: 0.2, colour: 'frame', tilt: -20 }),
    cable({ from: [1.2, 0.62, 0], handle: 'v', aside: 0.08 }),
  ],
  poses: [
    {
      hips: [-0.05, 0.41],
      lean: 6,
      feet: [0.86, 0.43, 0.14],
      heels: -70,
      hands: [0.58, 0.72, 0.05],
      elbows: [-0.6, -0.6, 0.45],
      thumbs: 'up',
      squeeze: -0.04,
    },
    { lean: -4, hands: [0.24, 0.6, 0.06], squeeze: 0.04, hold: 0.7 },
  ],
}

const pullUp: Exercise = {
  view: 160,
  equipment: [fixedBar({ high: 2.3 })],
  poses: [
    {
      shoulders: [0.02, 1.72],
      hands: [0, 2.3, 0.38],
      elbows: 'down out',
      thumbs: 'in',
      feet: { raise: 5, bend: 25 },
      ankles: 120,
    },
    { shoulders: [-0.12, 2.15], lean: -14, squeeze: 0.03 },
  ],
}

const strapRow: Exercise = {
  view: 80,
  equipment: [straps({ from: [1.2, 2.3, 0] })],
  poses: [
    {
      shoulders: [-0.29, 1.066],
      lean: -42,
      feet: [0.72, 0.05, 0.1],
      heels: -15,
      hands: [0.2, 1.44, 0.13],
      thumbs: 'up',
      elbows: 'down',
    },
    { shoulders: [-0.03, 1.248], lean: -28, hands: [0.19, 1.22, 0.2], squeeze: 0.03 },
  ],
}

const birdDog: Exercise = bothSides({
  view: 80,
  equipment: [mat()],
  poses: [
    {
      hips: [-0.35, 0.5],
      lean: 83,
      feet: { raise: 90, bend: 90 },
      ankles: 150,
      hands: [0.12, 0.015, 0.17],
      fingers: [1, 0, 0],
      palms: 'flat',
      thumbs: 'in',
      elbows: 'down',
    },
    {
      right: { hands: { raise: 170, out: 0 }, fingers: 'up', thumbs: 'out' },
      left: { feet: { raise: 0, reach: 1 } },
      hold: 0.5,
    },
  ],
})

export const back: Record<number, Exercise> = {
  152: pulldown, // Wide-Grip Lat Pulldown
  153: seatedRow, // Seated Cable Row
  154: pullUp, // Wide-Grip Pull-Up
  1190: strapRow, // TRX Row
  1216: birdDog, // Bird Dog
}
