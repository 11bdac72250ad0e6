/**
 * Builds the AI prompt for a menu. Other menu builders reuse its pieces; the whole prompt is for the coach's builder.
 */
import { goalWord } from '../goal.ts'
import { buildFoodListForPrompt } from './food-list.ts'
import type { Foods } from './foods.ts'
import {
  FILE_BLOCK,
  FIRST_RULE_OF_NEW,
  LAST_RULE_OF_NEW,
  MEALS_ONLY,
  NEW_MENU,
  OPTIONS_BLOCK,
  OPTIONS_OF_FILE,
  PRESERVE_BLOCK,
  PRINCIPLES,
  ROLE,
  RULES,
} from './menu-method.ts'
import { looksLikeMenu, type Targets } from './menu-request.ts'

/** The trainee's data that the prompt contains. */
interface TraineeFacts {
  /** Kilograms. */
  weight?: number | null
  targets?: Targets
  /** A key such as "cut". Unknown keys are sent as they are. */
  goal?: string | null
}

/** Formats targets: "2200 קל׳ | חלבון 160ג׳ | פחמימה —ג׳ | שומן 70ג׳". */
export const targetWords = ({ calories, protein, carbs, fat }: Targets): string =>
  `${calories || '—'} קל׳ | חלבון ${protein || '—'}ג׳ | פחמימה ${carbs || '—'}ג׳ | שומן ${fat || '—'}ג׳`

/** Returns a prompt line for each known fact about the trainee. */
export const factLines = ({ weight, targets = {}, goal }: TraineeFacts): string[] => [
  ...(weight ? [`משקל המתאמן: ${weight} ק"ג`] : []),
  ...(Object.values(targets).some(Boolean) ? [`יעדי מאקרו: ${targetWords(targets)}`] : []),
  ...(goal ? [`מטרת המתאמן: ${goalWord(goal)}`] : []),
]

export const requestPiece = (request: string): string => `## בקשה:\n"${request}"`

/** Returns the rules. A menu copied from a text or file gets only those that apply to all menus. */
export const rulesPiece = (isNew: boolean): string =>
  (isNew
    ? ['## חוקי קשיח:', FIRST_RULE_OF_NEW, ...RULES, LAST_RULE_OF_NEW]
    : ['## חוקי נוספים:', ...RULES]
  ).join('\n')

export const formatPiece = (example: object): string =>
  `## פורמט — החזר JSON בלבד ללא markdown, ללא הסברים:\n${JSON.stringify([example])}`

export const joinPieces = (...pieces: string[]): string =>
  pieces
    .map((piece) => piece.trim())
    .filter(Boolean)
    .join('\n\n')

export interface MenuRequest extends TraineeFacts {
  request: string
  hasFile: boolean
  /** True to also ask for complete alternative versions of each meal. */
  wantVariants: boolean
  foods: Foods
}

/** Tells whether the request contains a written menu, which the AI must keep. An attached file takes precedence. */
export const isPreserved = ({ request, hasFile }: Pick<MenuRequest, 'request' | 'hasFile'>): boolean =>
  !hasFile && looksLikeMenu(request)

export function buildMenuPrompt(asked: MenuRequest): string {
  const { request, hasFile, wantVariants, foods, targets, ...facts } = asked
  const isWritten = isPreserved(asked)
  const isNew = !hasFile && !isWritten
  return joinPieces(
    ROLE,
    requestPiece(request),
    // Leave out the targets for a written menu, because they will be derived from it.
    ...factLines(isWritten ? facts : { ...facts, targets }),
    hasFile ? FILE_BLOCK : NEW_MENU,
    isWritten ? PRESERVE_BLOCK : '',
    rulesPiece(isNew),
    isNew ? PRINCIPLES : '',
    wantVariants ? [OPTIONS_BLOCK, ...(hasFile ? [OPTIONS_OF_FILE] : [])].join('\n') : '',
    buildFoodListForPrompt(foods),
    MEALS_ONLY,
    formatPiece(wantVariants ? { ...example, variants: [exampleOption] } : example),
  )
}

const example = {
  meal: 'ארוחת בוקר',
  day_type: 'any',
  items: [
    { food: 'שיבולת שועל', quantity: '1/2 כוס (40 גרם)', calories: 152, protein: 5, carbs: 27, fat: 2.8 },
    {
      food: 'גבינה לבנה 5% שומן',
      quantity: '4 כפות (80 גרם)',
      calories: 78,
      protein: 7.2,
      carbs: 3.4,
      fat: 4,
    },
  ],
  protein_options: ['יוגורט יווני 0%', 'קוטג׳ 5% שומן', 'חלבון ביצה'],
  carbs_options: ['שיבולת שועל', 'לחם מלא', 'פריכיות אורז'],
  fat_options: ['שקדים', 'אבוקדו', 'טחינה גולמית'],
}

const exampleOption = {
  label: 'אופציה 2',
  items: [
    { food: 'לחם מלא', quantity: '2 פרוסות (60 גרם)', calories: 150, protein: 6, carbs: 28, fat: 2 },
    { food: 'חלבון ביצה', quantity: '200 גרם', calories: 90, protein: 21, carbs: 2, fat: 0 },
  ],
}
