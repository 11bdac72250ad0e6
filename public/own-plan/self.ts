/** The trainee's row, plan and menu. Every save reaches only the rows of whoever is signed in. */
import type { Tables } from '../../backend/client/client.ts'
import { enrichPlanForSave } from '../../domain/training/exercise-media.ts'
import { refusal } from '../rows/answers.ts'
import { changePerson } from '../rows/latest.ts'
import { type Charge, idsOf } from '../shared/credits/wallet.ts'
import { exerciseSource, libraryForSave } from '../shared/libraries/exercises.ts'
import type { Person } from '../shared/libraries/files.ts'
import { foodSource } from '../shared/libraries/foods.ts'
import { openFoodAdd } from '../shared/libraries/own-food.ts'
import {
  type EditedMenu,
  type MenuPage,
  newMenu,
  storedMenus,
  targetsIn,
} from '../shared/menu-editor/menu.ts'
import { watchMenu } from '../shared/menu-editor/saving.ts'
import { type Saved, storedPlan, tellSaved } from '../shared/plans/stored.ts'
import { openDemoPicker } from '../shared/training-editor/demo.ts'
import { type EditedPlan, newPlan, type PlanPage, storedPlans } from '../shared/training-editor/plan.ts'
import { watchPlan } from '../shared/training-editor/saving.ts'
import { changed } from '../ui/draw.ts'
import { toast } from '../ui/toast.ts'

type Trainee = Tables['clients']['row']

/** The trainee, whose own foods and videos are part of the libraries. */
interface Me extends Person {
  /** Changes when the platform's owner corrects it. */
  email: string
  readonly isOwn: true
}

export interface Self {
  /**
   * Stays the same object for good, as the functions of both editors hold on to it. A corrected
   * address is written into it, and they use it from then on.
   */
  readonly me: Me
  row: Trainee
  plan: EditedPlan
  menu: EditedMenu
  /** Charges for builds that are not stored yet. */
  unpaid: Record<'plan' | 'menu', Charge[]>
}

/** Null until the trainee's row is read. */
let self: Self | null = null
export const currentSelf = (): Self | null => self

/** After a failed read nothing may be saved: an empty editor would replace the stored plan. */
const mayEdit = (): boolean => !!self && self.plan.isRead && self.menu.isRead

/**
 * Asks the same as `mayEdit`, but tells the trainee why nothing happens. It suits presses;
 * `mayEdit` suits rendering and saving by itself.
 */
function requireEdit(): boolean {
  if (mayEdit()) return true
  toast('הטעינה לא הושלמה — רענן לפני עריכה', 'err')
  return false
}

/**
 * Not the opposite of `mayEdit`: while the reads are still under way, both are false.
 */
export const hasFailed = ({ plan, menu }: Self): boolean =>
  !!storedPlans.failure(plan) || !!storedMenus.failure(menu)

/**
 * Both editors are made before `self` is set. So their functions may read it only when they are
 * called later, not while they are being made.
 */
export function setSelf(row: Trainee): Self {
  const me: Me = { email: row.email, isOwn: true }
  self = {
    me,
    row,
    plan: newPlan(planPage(me)),
    menu: newMenu(menuPage(me)),
    unpaid: { plan: [], menu: [] },
  }
  return self
}

/**
 * Saves a plan or menu together with the ids of the charges for its builds, and strikes those
 * charges off once it is stored.
 */
async function savePaid<Saves extends Saved<'training_plans' | 'nutrition_plans'>>(
  kind: 'plan' | 'menu',
  silent: boolean | undefined,
  save: (charges?: number[]) => Promise<Saves>,
): Promise<Saves> {
  const { unpaid } = self!
  // A copy, since a build may push a charge while the save is under way. If A is sent and B
  // arrives meanwhile, B isn't in the copy and stays for the next save. Without the copy, B would
  // be struck off unsent.
  const sent = [...unpaid[kind]]
  const saved = await save(idsOf(sent))
  // Any other outcome keeps the charges, so that the next attempt sends them again.
  if (saved.how === 'saved') unpaid[kind] = unpaid[kind].filter((charge) => !sent.includes(charge))
  // A silent caller reports the result itself, as the builder does for a first plan.
  if (!silent) tellSaved(saved, kind === 'plan' ? 'תוכנית נשמרה ✓' : 'תפריט נשמר ✓')
  return saved
}

/** What both editors ask. */
const own = { isOpen: () => true, isOwn: true as const, mayEdit, requireEdit }

function planPage(me: Me): PlanPage {
  const document = storedPlan('training_plans', me)
  return {
    ...own,
    document,
    library: exerciseSource(me),
    chooseVideo: openDemoPicker,
    // Worked out at each call: null while a built plan's charge is open, and a name with the
    // current address once a save has struck it off.
    draftName: () => (self!.unpaid.plan.length ? null : `zv_plan_draft_${me.email}`),
    save: ({ active }, silent) =>
      savePaid('plan', silent, (charges) =>
        document.save({ plan: enrichPlanForSave(active, libraryForSave(me)), charges }),
      ),
  }
}

function menuPage(me: Me): MenuPage {
  const document = storedPlan('nutrition_plans', me)
  return {
    ...own,
    document,
    requireChange: requireEdit,
    savesItself: mayEdit,
    library: foodSource(me),
    addFood: (name, added) => requireEdit() && openFoodAdd(me, name, added),
    // Looks the row up at each call, because `showTargets` puts a new object in its place.
    targets: () => targetsIn(self!.row),
    person: () => self!.row,
    setTargets: async (targets) =>
      refusal(await changePerson('clients', me.email, targets, self!.row), 'לא נשמר'),
    // Changes only what the page shows; `setTargets` is what stores the targets.
    showTargets(targets) {
      self!.row = { ...self!.row, ...targets }
      changed()
    },
    // The charges go in the same save as the menu that they pay for, while `targets` are handed
    // over separately.
    save: ({ plan, day_targets, avoid }, silent, _isNew, targets) =>
      savePaid('menu', silent, (charges) => document.save({ plan, charges, day_targets, avoid }, targets)),
  }
}

// Gets a function, not the plan itself, because this runs on loading, when `self` is still null.
watchPlan(() => self?.plan ?? null)
watchMenu(() => self?.menu ?? null)
