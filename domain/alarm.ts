/** Finds out whether a trainee's message must alarm the coach. */
import { CONCERNS, DANGERS, EVERYDAY, NAMES } from './alarm-phrases.ts'
import { Phrases, wordsIn } from './phrase-search.ts'

/**
 * danger    somebody's health or life may be at risk, or they are in distress
 * concern   only the coach can answer, and soon: money, and what doctors said
 */
export type Alarm = 'danger' | 'concern'

const names = new Phrases(NAMES)
const everyday = new Phrases(EVERYDAY)
const concerns = new Phrases(CONCERNS)
const dangers = new Phrases(DANGERS)

/** No message is longer. Of a longer text, only the beginning and the end are searched. */
const MOST = 40_000

const endsOf = (text: string): string =>
  text.length > MOST ? `${text.slice(0, MOST / 2)}\n${text.slice(-MOST / 2)}` : text

export const alarmIn = (text: string): Alarm | null => searchForAlarm(text).alarm

/** Also returns the lines of danger, or the whole text if there are none. They may be the last of many. */
export function searchForAlarm(whole: string): { alarm: Alarm | null; part: string } {
  const text = endsOf(whole)
  const words = names.hiddenIn(wordsIn(text))
  let part: readonly [number, number] | undefined
  for (const { from, to } of dangers.matchesOutside(everyday, words)) {
    const lines = [words.lines[from]!, words.lines[to - 1]! + 1] as const
    if (!part || lines[1] - lines[0] < part[1] - part[0]) part = lines
    if (part[1] - part[0] === 1) break
  }
  if (part)
    return {
      alarm: 'danger',
      part: text
        .split('\n')
        .slice(...part)
        .join('\n'),
    }
  return { alarm: concerns.matches(words).next().done ? null : 'concern', part: whole }
}
