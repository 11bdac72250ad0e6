/**
 * What stands in the lobby, from top to bottom: what exists. Whoever brings a feature adds its line where it
 * belongs. Sections of one group share a surface. On a desk the business stands beside the people.
 */
import type { Section } from '../../ui/sections.ts'
import { intakeSection } from '../intake/intake.ts'
import { painSection } from '../pain/pain.ts'
import { attentionSection } from './attention.ts'
import { businessSection } from './business.ts'

type Groups = readonly (readonly Section<object>[])[]

export const business: Groups = [[businessSection]]
export const people: Groups = [[intakeSection], [painSection], [attentionSection]]
