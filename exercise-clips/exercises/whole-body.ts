import type { Exercise } from '../figure/pose.ts'

export const wholeBody: Record<number, Exercise> = {}
