/** The studio's classes, each with its bookings, its waiting list, and the coaches who ask to teach it. */
import { html, type TemplateResult } from 'lit-html'
import type { Picked, Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { panel } from '../state.ts'
import { loadStudioPeople } from './people.ts'
import { coachText } from './studio.ts'
import './studio.css'

export type Slot = Tables['studio_slots']['row']
export type ClassType = Tables['studio_class_types']['row']
export type Template = Tables['studio_recurring_classes']['row']

const BOOKING = 'id,slot_id,client_email,workout,punched,attended'
export type Booking = Picked<Tables['studio_bookings']['row'], typeof BOOKING>

export interface StudioClass extends Slot {
  /** The bookings failed to load, so empty lists don't mean that nobody has booked. */
  isBare?: boolean
  bookings: Booking[]
  /** In the order in which trainees joined the list. */
  waiting: { id: number; slot_id: number; client_email: string }[]
  requests: { id: number; slot_id: number; coach_email: string; status: string }[]
}

/** Loads the types of classes that the studio offers. */
export const askTypes = () =>
  sb.from('studio_class_types').select().eq('owner_email', panel.coachEmail).order('id')

/** Loads the weekly template: the classes that repeat every week. */
export const askTemplate = () =>
  sb
    .from('studio_recurring_classes')
    .select()
    .eq('owner_email', panel.coachEmail)
    .eq('active', true)
    .order('start_time')
    .order('id')

/** Loads the people of only the given classes, because a studio has thousands of bookings after two years. */
export function askPeople(slots: readonly Slot[]) {
  const ids = slots.map(({ id }) => id)
  void loadStudioPeople() // not awaited: names can appear later
  return {
    bookings: sb
      .from('studio_bookings')
      .select(BOOKING)
      .in('slot_id', ids)
      .neq('status', 'cancelled')
      .order('id'),
    waiting: sb
      .from('studio_waitlist')
      .select('id,slot_id,client_email')
      .in('slot_id', ids)
      .order('created_at')
      .order('id'),
    requests: sb
      .from('studio_coach_bookings')
      .select('id,slot_id,coach_email,status')
      .in('slot_id', ids)
      .order('id'),
  }
}

export function withPeople(
  slot: Slot,
  people: Pick<StudioClass, 'bookings' | 'waiting' | 'requests'>,
): StudioClass {
  const ofSlot = ({ slot_id }: { slot_id: number }) => slot_id === slot.id
  return {
    ...slot,
    bookings: people.bookings.filter(ofSlot),
    waiting: people.waiting.filter(ofSlot),
    requests: people.requests.filter(ofSlot),
  }
}

/** Renders the coloured mark before a class's name. */
export const colorMark = (color: string): TemplateResult =>
  html`<i class="studio-color" style=${`--class-color: ${color}`}></i>`

/** The class's own coach, or else the one whose request to teach it was approved. Trainees see the same name. */
export function coachOf({ coach_email, requests }: StudioClass): string {
  const coach = coach_email || requests.find(({ status }) => status === 'approved')?.coach_email
  return coach ? coachText(coach) : '—'
}
