/**
 * The exercises and foods that all use, read once, when something needs them. Whoever changes one says so here: then the
 * editors offer it at once.
 */
import { sb } from '../../backend.ts'
import { reading } from '../../session/reading.ts'
import type { desk } from '../people.ts'

export const exerciseRows = reading((_: typeof desk) => sb.from('exercises').select().order('name'))

export const foodRows = reading((_: typeof desk) => sb.from('food_items').select().order('name'))
