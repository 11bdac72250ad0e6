/** Approves or rejects a deputy's proposal. The plan that an approved one replaces goes to the archive. */
import { html, type TemplateResult } from 'lit-html'
import { stripNonMeals } from '../../../../domain/nutrition/menu.ts'
import { avoidedNote, liftedNote, newlyAvoided } from '../../../../domain/nutrition/menu-avoided.ts'
import { targetsOfMenu } from '../../../../domain/nutrition/targets.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { together } from '../../../rows/reading.ts'
import { targetColumns } from '../../../shared/menu-editor/menu.ts'
import { mayStoreTarget } from '../../../shared/profile/target-question.ts'
import { ask, choose } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { toast } from '../../../ui/toast.ts'
import { loadDeputyState } from '../../deputies.ts'
import { accepted } from '../../edit-rights.ts'
import { selectClient } from '../../select-client.ts'
import { changeTrainee, type Proposal, panel, traineeOf } from '../../state.ts'

/** `isMain`: approving is the screen's main action. `decided` is called after either button, even after a failure. */
export const decisions = (
  proposal: Proposal,
  { isMain, decided }: { isMain: boolean; decided?: () => unknown },
): TemplateResult => html`
  <button class="button" @click=${press(() => decideChange(proposal, false).then(decided))}>✕ דחה</button>
  <button class=${`button ${isMain ? 'main' : ''}`} @click=${press(() => decideChange(proposal, true).then(decided))}>✓ אשר והחל</button>`

/** Loads the current plan or menu, which the proposal would replace. */
export const currentPlan = ({ kind, client_email }: Proposal) =>
  sb
    .from(kind === 'training_plan' ? 'training_plans' : 'nutrition_plans')
    .select('plan,updated_at')
    .eq('client_email', client_email)
    .maybeOne()

/** Whether the stored plan isn't the version that the deputy has changed. Approving the proposal would undo what is newer. */
export const isOvertaken = ({ plan_seen }: Proposal, stored: { updated_at: string } | null): boolean =>
  !!stored && (!plan_seen || Date.parse(stored.updated_at) !== Date.parse(plan_seen))

/** Loads what the trainee doesn't eat. */
export const avoidedFoods = ({ client_email }: Proposal) =>
  sb.from('nutrition_plans').select('avoid').eq('client_email', client_email).maybeOne()

/** Warns of a proposed menu that holds what the trainee doesn't eat, also by its own words, or would allow it again. */
export function avoidedIn(
  proposal: Proposal,
  { payload, avoid }: { payload: unknown; avoid: string[] | null },
  { current, avoided }: { current: { updated_at: string } | null; avoided: { avoid: string[] } | null },
): string {
  if (proposal.kind !== 'nutrition_plan') return ''
  const before = avoided?.avoid ?? []
  // If the menu has changed since, the database allows nothing again.
  const lifted = isOvertaken(proposal, current) ? '' : liftedNote(before, avoid)
  const held = avoidedNote(stripNonMeals(payload).plan, [...before, ...(avoid ?? [])])
  return [held, lifted].filter(Boolean).join('\n')
}

export const overtaken = ({ kind }: Proposal): string =>
  kind === 'training_plan' ? 'התוכנית השתנתה מאז שהסגן פתח אותה' : 'התפריט השתנה מאז שהסגן פתח אותו'

async function decideChange(proposal: Proposal, approve: boolean): Promise<void> {
  const { id, client_email } = proposal
  let seen: string | null = null
  let targets: ReturnType<typeof targetColumns> | null = null
  const keepsAvoided = approve ? false : await mayKeepAvoided(proposal)
  if (keepsAvoided === null) return
  if (approve) {
    const { data, error } = await together({
      current: currentPlan(proposal),
      avoided: avoidedFoods(proposal),
      open: sb
        .from('pending_changes')
        .select('payload,is_new,avoid')
        .eq('id', id)
        .eq('status', 'pending')
        .maybeOne(),
    })
    if (error) return toast('שגיאה בארכוב התוכנית הקודמת — ההצעה לא הוחלה', 'err')
    // Ask only if the proposal is still open. If it isn't, the coach is told so below.
    const why = data.open && [
      isOvertaken(proposal, data.current) &&
        `${overtaken(proposal)}\nמה שהשתנה בינתיים יוחלף בהצעה. הגרסה הנוכחית תישמר בארכיון.`,
      avoidedIn(proposal, data.open, data),
    ]
    const question = why?.filter(Boolean).join('\n\n')
    if (question && !(await ask(question, { yes: 'אשר והחל', no: 'חזרה', danger: true }))) return
    seen = data.current?.updated_at ?? null
    if (data.open?.is_new) targets = await targetsOf(proposal, data.open.payload)
  }
  const decision = { p_id: id, p_approve: approve, p_seen: seen, p_targets: targets }
  const answer = await once(sb.rpc('decide_proposal', { ...decision, p_keeps_avoided: keepsAvoided }))
  if (!accepted(answer, 'שגיאה בהחלה')) return
  if (answer.data === 'changed') return decideChange(proposal, true) // the plan has just changed: check it again
  if (answer.data === 'decided') toast('ההצעה כבר טופלה במכשיר אחר', 'info')
  else {
    if (targets) changeTrainee(client_email, targets)
    const rejected = keepsAvoided ? 'ההצעה נדחתה, ומה שהמתאמן לא אוכל נרשם ✓' : 'ההצעה נדחתה'
    toast(approve ? 'השינוי אושר והוחל ✓' : rejected)
  }
  await loadDeputyState()
  if ((approve || keepsAvoided) && panel.activeEmail === client_email) void selectClient(client_email)
}

/**
 * Asks whether an allergy in a rejected menu is stored all the same: the coach may not have noticed it. Returns null if the
 * coach closes the question.
 */
async function mayKeepAvoided(proposal: Proposal): Promise<boolean | null> {
  if (proposal.kind !== 'nutrition_plan') return false
  const { data, error } = await together({
    proposed: sb.from('pending_changes').select('avoid').eq('id', proposal.id).one(),
    avoided: avoidedFoods(proposal),
  })
  if (error) {
    toast('ההצעה לא נדחתה. נסה שוב.', 'err')
    return null
  }
  const added = newlyAvoided(data.avoided?.avoid ?? [], data.proposed.avoid)
  if (!added) return false
  return choose(`בהצעה כתוב שהמתאמן לא אוכל: ${added}.\nלרשום את זה גם בלי התפריט שהוצע?`, [
    [false, 'דחה הכול'],
    [true, 'דחה ורשום'],
  ])
}

/** Returns the targets that follow from a proposed menu. Null if the coach doesn't want them. */
async function targetsOf({ client_email }: Proposal, payload: unknown) {
  const targets = targetsOfMenu({ plan: stripNonMeals(payload).plan, day_targets: null })
  const { calories } = targets
  return (await mayStoreTarget({ calories, last: traineeOf(client_email)?.target_calories ?? null }))
    ? targetColumns(targets)
    : null
}
