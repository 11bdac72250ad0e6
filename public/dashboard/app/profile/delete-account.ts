/** Lets trainees delete their account with all their data. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { sendProof } from '../../../session/proof.ts'
import { adminCall } from '../../../session/session.ts'
import { signOut } from '../../../session/sign-out.ts'
import { expectDeletion } from '../../../session/watch.ts'
import { tell } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { textField } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { coachOrOwner } from '../../coach.ts'
import { app } from '../../state.ts'

/**
 * Runs the deletion from a sheet whose state is one Deletion object, which the view reads and the
 * steps below change. Submitting the form leads to deleteAccount, which gives null for a deleted
 * account or else a reason to show. After success the browser's storage is emptied, a farewell
 * appears and the session ends. After a failure the sheet stays open for another try.
 */
const WORD = 'מחק'

interface Deletion {
  typed: string
  isDeleting: boolean
  error: string
  /** Set when a request got no answer: the account may be gone. */
  isUnsure: boolean
  /** The deletion was refused to somebody who signed in with a password that their coach had set. */
  needsLink: boolean
  sheet?: Dialog
}

export function openDeleteAccount(): void {
  const deletion: Deletion = { typed: '', isDeleting: false, error: '', isUnsure: false, needsLink: false }
  // The sheet is kept on the object because the cancel button closes it from there. It refuses to
  // close while the request runs, so that the outcome still has a place to appear.
  deletion.sheet = openSheet({ title: '🗑 מחיקת החשבון שלך', mayClose: () => !deletion.isDeleting }, () =>
    view(deletion),
  )
}

/**
 * Spaces around the word don't count. The button and the submit handler share this test.
 */
const isMeant = ({ typed }: Deletion): boolean => typed.trim() === WORD

function view(deletion: Deletion): TemplateResult {
  const tokens = app.clientData?.tokens_balance
  return html`
  <form class="stack" @submit=${press(() => confirmDeleteAccount(deletion))}>
    <p>הפעולה מוחקת לצמיתות את החשבון ואת כל מה ששמור בו: תוכניות אימון ותזונה, יומני אימון, מדידות, תמונות
      התקדמות, הודעות עם ${coachOrOwner().the} והיסטוריית התשלומים. <b>לא ניתן לשחזר.</b></p>
    ${tokens ? html`<p>גם הטוקנים שנשארו לך (${number(tokens)}) יימחקו.</p>` : nothing}
    <p>להמשך, הקלד <b>${WORD}</b> בשדה:</p>
    ${textField({
      label: 'אישור המחיקה',
      placeholder: WORD,
      value: deletion.typed,
      disabled: deletion.isDeleting,
      error: deletion.error,
      input: (typed) => update(deletion, { typed }),
    })}
    ${deletion.needsLink ? html`<button type="button" class="button" @click=${press(() => sendProof(app.currentEmail))}>📬 שלח לי קישור כניסה</button>` : nothing}
    <div class="buttons">
      <button type="button" class="button main" ?disabled=${deletion.isDeleting} @click=${() => deletion.sheet?.close()}>ביטול</button>
      <button class="button danger" ?disabled=${deletion.isDeleting || !isMeant(deletion)}>${deletion.isDeleting ? 'מוחק...' : 'מחק לצמיתות'}</button>
    </div>
  </form>`
}

async function confirmDeleteAccount(deletion: Deletion): Promise<void> {
  if (!isMeant(deletion)) return
  update(deletion, { isDeleting: true, error: '' })
  const deleting = deleteAccount(deletion)
  // Handed over before the wait below, so that the watcher knows of the deletion while the request
  // is still running. The promise gives true only if the account was deleted.
  expectDeletion(deleting.then((why) => why === null))
  const why = await deleting
  if (why !== null) {
    // The sign-in is looked up only when no request has lost its answer; otherwise the account may
    // already be gone.
    const needsLink = !deletion.isUnsure && (await hasCoachsPassword())
    return update(deletion, { isDeleting: false, error: `המחיקה נכשלה: ${why}`, needsLink })
  }
  try {
    localStorage.clear()
    sessionStorage.clear()
  } catch {
    // Storage is blocked, so there is nothing to clear.
  }
  await tell('החשבון נמחק. תודה שהיית איתנו 🙏')
  // If signing out fails, the page goes to the login screen anyway, because the account no longer
  // exists.
  await signOut({ thisDevice: true }).catch(() => location.replace('/login/'))
}

/**
 * Without a session, or without a lender on the user, the answer is false. The value 'platform'
 * doesn't count as a coach.
 */
async function hasCoachsPassword(): Promise<boolean> {
  const session = await sb.auth.session()
  const lender = session && (await sb.auth.userOf(session.access_token)).data?.lender
  return !!lender && lender !== 'platform'
}

const SIGNED_OUT = 'פג תוקף ההתחברות — התחבר מחדש ונסה שוב'

/** Returns null when the account was deleted. After a lost answer, it looks whether the session has ended too. */
async function deleteAccount(deletion: Deletion): Promise<string | null> {
  const { ok, error, reason } = (await sb.auth.session())
    ? await adminCall({ action: 'delete_account', email: app.currentEmail })
    : { error: SIGNED_OUT }
  if (ok) return null
  // Stays true for later tries: if the lost request did delete the account, a retry can only fail,
  // and the ended session is what reveals the success.
  deletion.isUnsure ||= reason === 'network'
  // A 401 counts as a deletion only after a lost answer. Otherwise a session that merely expired
  // would pass for a deleted account.
  if (deletion.isUnsure && (await sb.auth.renew()).error?.status === 401) return null
  // A known code gives its translation, such as 'forbidden'. An unknown or absent code falls back
  // to the error text, and then to a general message.
  return REASONS[reason ?? ''] ?? error ?? 'שגיאת שרת'
}

/** Translations of the server's error codes, which aren't meant for users. */
const REASONS: Readonly<Record<string, string>> = {
  'coach accounts must be removed by an admin': 'חשבון של מאמן נמחק רק על ידי מנהל המערכת',
  'no auth': SIGNED_OUT,
  unauthorized: SIGNED_OUT,
  forbidden: 'אין הרשאה למחוק את החשבון הזה',
  'bad input': 'החשבון לא נמחק. רענן את הדף ונסה שוב.',
}
