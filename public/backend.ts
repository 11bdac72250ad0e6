/** This page's connection to the backend. */
import { connect } from '../backend/client/client.ts'
import { settings } from './settings.ts'

/** Without a trailing slash. Uploaded files are under it. */
export const backendUrl = settings.backendUrl || location.origin

export const sb = connect({ url: backendUrl, key: settings.key, mayReplace })

/**
 * Asks first, because somebody may have sent the link in order to read what is written in their account from then on.
 */
async function mayReplace(here: string, coming: string): Promise<boolean> {
  const { ask } = await import('./ui/ask.ts')
  const text = `להחליף חשבון במכשיר הזה?
המכשיר מחובר לחשבון \u2068${here}\u2069, והקישור פותח את החשבון \u2068${coming}\u2069.
לא ביקשת את הקישור? כדאי להישאר: מה שתכתוב בחשבון של מישהו אחר, הוא יוכל לקרוא.`
  return ask(text, { yes: 'החלף חשבון', no: 'הישאר', danger: true })
}
