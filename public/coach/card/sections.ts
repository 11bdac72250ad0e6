/**
 * What stands on a trainee's card, from top to bottom. These are functions because sections import the card and
 * the card its sections: a list made while the modules load could find some of them missing.
 *
 * Money, log, cycle, progress, measurements, chat, check-ins and meetings keep their place here, and show
 * nothing until their feature fills their module.
 */
import { albumSection } from '../album/section.ts'
import { cardioSection } from '../cardio/section.ts'
import { chatSection } from '../chat/section.ts'
import { checkinsSection } from '../checkins/section.ts'
import { cycleSection } from '../cycle/section.ts'
import { debtSection } from '../debts/section.ts'
import { declarationSection } from '../declaration/section.ts'
import { freezeSection } from '../freeze/section.ts'
import { habitsSection } from '../habits/section.ts'
import { injuriesSection } from '../injuries/section.ts'
import { logSection } from '../log/section.ts'
import { measurementsSection } from '../measurements/section.ts'
import { meetingsSection } from '../meetings/section.ts'
import { menuSection } from '../menu/section.ts'
import { notesSection } from '../notes/section.ts'
import { packageSection } from '../packages/section.ts'
import { paymentsSection } from '../payments/section.ts'
import { peakWeekSection } from '../peak-week/section.ts'
import { profileSection } from '../profile/section.ts'
import { progressSection } from '../progress/section.ts'
import { receiptsSection } from '../receipts/section.ts'
import { trainingSection } from '../training/section.ts'
import type { Section } from './section.ts'

/** Small marks in the card's head, beside the trainee's name. */
export const chips = (): readonly Section[] => [declarationSection, habitsSection]

export const sections = (): readonly Section[] => [
  injuriesSection,
  freezeSection,
  notesSection,
  profileSection,
  paymentsSection,
  packageSection,
  debtSection,
  peakWeekSection,
  receiptsSection,
  trainingSection,
  menuSection,
  logSection,
  cardioSection,
  cycleSection,
  progressSection,
  measurementsSection,
  albumSection,
  chatSection,
  checkinsSection,
  meetingsSection,
]

/** A self-serve trainee who edits his own plans sees these alone. */
export const ownSections = (): readonly Section[] => [trainingSection, menuSection]
