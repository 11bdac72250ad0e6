/**
 * The section for a deputy's share of a trainee's payments, which the senior coach sets. A deputy who collects the
 * payments owes the senior coach the rest, and therefore has to agree first.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { lastChoice } from '../../../rows/last-choice.ts'
import { storeRow } from '../../../rows/latest.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { checkField, numberField } from '../../../ui/field.ts'
import type { Section } from '../../../ui/sections.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { deputiesOf } from '../../deputies.ts'
import { accepted, mayEdit, requireEdit } from '../../edit-rights.ts'
import { changeMoney, type Money, money, moneyLine } from '../../money.ts'
import { panel } from '../../state.ts'
import { prove } from '../../team/invitation/section.ts'
import './split.css'

/**
 * Draws a trainee's payment split in the card: an editor for the senior coach, a summary for the
 * deputy, who can also agree to it there. Both read from `money` and stay empty until it has
 * loaded. A changed field goes through `saving`, which stores it and puts the returned row into
 * `money`, and after that `money` is loaded again. Meanwhile `shownSplit` lays the pending change
 * over the stored share for display, but whether the deputy still has to agree is judged by the
 * stored share alone.
 */
type Stored = Tables['coaching_splits']['row']
/**
 * Leaves out the columns that a share has only once it is stored, so that `noShare` can stand in
 * for a missing row.
 */
type Split = Omit<Stored, 'id' | 'client_email' | 'senior_email' | 'created_at' | 'updated_at'>

export const splitSection: Section<Card> = {
  id: 'split',
  view(card) {
    const read = money.of(card)
    if (card.isDeputy) return read ? ownShare(card, read) : nothing
    const split = read && splitOf(card, read)
    if (!split) return nothing
    // The line shows the pending choice, but the editor below gets the plain `split`, because it
    // needs the stored values as well and adds the pending ones itself.
    const { deputy_email, active, deputy_pct } = shownSplit(card, split)
    return moneyLine(card, {
      id: 'split',
      icon: '🤝',
      title: html`חלוקת הכנסה עם <bdi dir="ltr">${deputy_email}</bdi>`,
      summary: () => (active ? `${number(deputy_pct)}%` : 'לא פעילה'),
      body: () => editor(card, split),
    })
  },
}

/** Returns the share that applies to the next receipt, or else that of the trainee's first deputy. */
function splitOf({ email }: Card, { splits, next_split }: Money): Split | null {
  // If `next_split` is null or matches no loaded share, the trainee's first deputy decides which
  // share is edited. Without a deputy there is nothing to split, and the section stays away.
  const next = splits.find(({ id }) => id === next_split)
  const deputy_email = next?.deputy_email ?? deputiesOf(email)[0]
  if (!deputy_email) return null
  const stored = next ?? splits.find((split) => split.deputy_email === deputy_email)
  return stored ?? noShare(deputy_email)
}

/**
 * Stands for a deputy with no stored share. Nothing is written until the senior coach changes a
 * field; these values then go along as `ifNew`.
 */
const noShare = (deputy_email: string): Split => ({
  deputy_email,
  deputy_pct: 0,
  collector: 'senior',
  active: false,
  agreed_at: null,
  earlier_pct: null,
  earlier_collector: null,
})

/** Whether the deputy still has to agree to collect the payments. */
const isAsked = ({ active, collector, agreed_at }: Split): boolean =>
  active && collector === 'deputy' && !agreed_at

/** Names the share that counts until the deputy agrees to the new one. Empty if there was none. */
const untilThen = ({ earlier_pct, earlier_collector }: Split, senior: string, deputy: string): string =>
  earlier_pct
    ? `עד אז נשאר מה שהיה: ${number(earlier_pct)}%, ${earlier_collector === 'deputy' ? deputy : senior}.`
    : ''

/**
 * The deputy is part of the key, so that pending choices for two deputies of one trainee don't
 * mix.
 */
const keyOf = ({ email }: Card, { deputy_email }: Split): string => `${email} ${deputy_email}`

/** Returns the share with what was chosen last, even while that is still being saved. */
const shownSplit = (card: Card, split: Split): Split => ({
  ...split,
  ...saving.shown(keyOf(card, split), { card, split, change: {} }).change,
})

function editor(card: Card, stored: Split): TemplateResult {
  const split = shownSplit(card, stored)
  const save = (change: Partial<Split>) => {
    // Redraws after a refusal, because the input may already show the value that wasn't accepted.
    if (!requireEdit()) return changed()
    const key = keyOf(card, stored)
    const chosen = { card, split: stored, change: {} }
    // Adds the new field to those still being saved. If 30% is pending and the collector then
    // changes to the deputy, the change holds both. With the collector alone, the last choice
    // would replace the pending one and the 30% could be lost.
    chosen.change = { ...saving.shown(key, chosen).change, ...change }
    // Another share may now apply to the next receipt.
    void saving.choose(key, chosen).then(() => money.load(card))
  }
  const deputy = panel.myDeputies.find(({ deputy_email }) => deputy_email === split.deputy_email)
  // A deputy who hasn't agreed to be one at all also counts as waiting. The earlier share isn't
  // mentioned then.
  const isNew = !!deputy && !deputy.agreed_at
  const earlier = isNew ? '' : untilThen(stored, 'אתה גובה', 'הסגן גובה')
  // The percentage may be 0 to 100, both included. An emptied field saves 0, and 0 is shown as an
  // empty field with its placeholder. A typed 120 is not saved: it gives a message and a redraw
  // that brings back the previous value.
  return html`
    <fieldset class="stack" ?disabled=${!mayEdit()}>
      ${checkField({ label: 'פעילה', name: 'split-on', value: split.active, change: (active) => save({ active }) })}
      ${numberField({
        label: 'אחוז לסגן (%)',
        name: 'split-pct',
        placeholder: '0',
        unit: '%',
        value: split.deputy_pct || null,
        change(typed) {
          const deputy_pct = typed ?? 0
          if (deputy_pct >= 0 && deputy_pct <= 100) return save({ deputy_pct })
          toast('אחוז חייב להיות בין 0 ל-100', 'err')
          changed()
        },
      })}
      ${choice({
        label: 'מי גובה מהמתאמן',
        chosen: split.collector,
        choices: [
          ['senior', 'אני'],
          ['deputy', 'הסגן'],
        ],
        choose: (collector) => save({ collector }),
      })}
      <p class="quiet">
        האחוז מחושב ממה ששולם בפועל, ונשמר על כל קבלה בנפרד — שינוי כאן לא משנה קבלות שכבר הונפקו. ביטול קבלה מוריד את חלקו.
        ${split.collector === 'deputy' ? 'הסגן גובה — ההפרש ייזקף כחוב שלו אליך.' : nothing}
      </p>
      ${isNew || isAsked(stored) ? html`<p class="tone warn">ממתין לאישורו של הסגן. ${earlier || 'עד אז חלקו לא נכנס לקבלות.'}</p>` : nothing}
    </fieldset>`
}

interface Chosen {
  card: Card
  split: Split
  /**
   * Only the fields that the coach changed and that may not be stored yet.
   */
  change: Partial<Split>
}

/** Saves a field as soon as it changes, without the other fields. Saves never overlap, so the last choice wins. */
const saving = lastChoice(async (_key, { card, split, change }: Chosen) => {
  const { deputy_email, deputy_pct, collector, active } = split
  // Looks the row up when the save runs, not when the field changed, since a save that finished in
  // between may have put a newer row into `money`.
  const follows = money.of(card)?.splits.find((stored) => stored.deputy_email === deputy_email)
  const answer = await storeRow(
    'coaching_splits',
    { client_email: card.email, deputy_email },
    { senior_email: panel.coachEmail, ...change },
    { follows, ifNew: { deputy_pct, collector, active } },
  )
  if (!accepted(answer)) return
  const [stored] = answer.data
  // Replaces the row with the same id, or adds it if this was the deputy's first one. Either way
  // it ends up last in the list.
  changeMoney(card, ({ splits }) => ({ splits: [...splits.filter(({ id }) => id !== stored!.id), stored!] }))
  toast('החלוקה נשמרה ✓')
})

function ownShare(card: Card, { splits, next_split }: Money): TemplateResult {
  // Only an active share counts as the deputy's own. If there is none, the line shows a dash and
  // the body says that no split was set.
  const split = splits.find(({ deputy_email, active }) => active && deputy_email === panel.coachEmail)
  const byMe = split?.collector === 'deputy'
  // Receipts carry one deputy's share.
  const isOthersTurn = !!split && next_split !== null && next_split !== split.id
  return moneyLine(card, {
    id: 'split',
    icon: '🤝',
    title: 'החלוקה שלי בליווי הזה',
    summary: () => (split ? `${number(split.deputy_pct)}%${isOthersTurn ? ' · לא בקבלות' : ''}` : '—'),
    // Opens by itself while the deputy's agreement is awaited, so that the button to agree is in
    // sight.
    startsOpen: () => !!split && isAsked(split),
    body: () =>
      split
        ? html`
          <p>החלק שלי: <b class="num">${number(split.deputy_pct)}%</b> ממה ששולם</p>
          <p>הגבייה: ${byMe ? 'אני גובה' : 'המאמן גובה'}</p>
          ${
            isOthersTurn
              ? html`<p class="tone warn">בכל קבלה נרשם חלק של סגן אחד. עכשיו זה סגן אחר, והחלק שלך לא נכנס לקבלות.</p>`
              : nothing
          }
          ${byMe ? html`<p class="tone warn">⚠ אתה גובה מהמתאמן — ההפרש נרשם כחוב שלך למאמן</p>` : nothing}
          ${
            isAsked(split)
              ? html`
                <p class="quiet">החלוקה תיכנס לקבלות רק אחרי שתאשר אותה. ${untilThen(split, 'המאמן גובה', 'אתה גובה')}</p>
                <button class="button main" @click=${press(() => agree(card, split))}>אשר</button>`
              : nothing
          }`
        : html`<p class="quiet">לא הוגדרה חלוקה בליווי הזה.</p>`,
  })
}

async function agree(card: Card, { id, deputy_pct }: Stored): Promise<void> {
  // Sends the percentage that the deputy saw, so that the agreement is tied to it. An answer other
  // than `unproved` or `agreed` is reported as a split that the coach has changed.
  const answer = await sb.rpc('agree_to_collect', { p_split: id, p_pct: deputy_pct })
  if (!succeeded(answer)) return
  if (answer.data === 'unproved') return prove()
  if (answer.data === 'agreed') toast('החלוקה אושרה ✓')
  else toast('המאמן שינה את החלוקה. בדוק אותה ואשר שוב.', 'err')
  // Loads after a changed split too, so that the deputy sees the current terms before agreeing
  // again.
  await money.load(card)
}
