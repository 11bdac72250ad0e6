/**
 * What stands on a trainee's card, from top to bottom. These are functions because sections import the card and
 * the card its sections: a list made while the modules load could find some of them missing.
 */
import { albumSection } from '../album/section.ts'
import { cardioSection } from '../cardio/section.ts'
import { declarationSection } from '../declaration/section.ts'
import { freezeSection } from '../freeze/section.ts'
import { habitsSection } from '../habits/section.ts'
import { injuriesSection } from '../injuries/section.ts'
import { menuSection } from '../menu/section.ts'
import { notesSection } from '../notes/section.ts'
import { peakWeekSection } from '../peak-week/section.ts'
import { profileSection } from '../profile/section.ts'
import { trainingSection } from '../training/section.ts'
import type { Section } from './section.ts'

/** Small marks in the card's head, beside the trainee's name. */
export const chips = (): readonly Section[] => [declarationSection, habitsSection]

export const sections = (): readonly Section[] => [
  injuriesSection,
  freezeSection,
  notesSection,
  profileSection,
  peakWeekSection,
  trainingSection,
  menuSection,
  cardioSection,
  albumSection,
]

/** A self-serve trainee who edits his own plans sees these alone. */
export const ownSections = (): readonly Section[] => [trainingSection, menuSection]
