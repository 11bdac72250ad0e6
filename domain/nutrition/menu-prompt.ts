/**
 * Builds the AI prompt for a menu. Other menu builders reuse its pieces; the whole prompt is for the coach's builder.
 */
import type { BodyFacts } from '../body-facts.ts'
import { isWoman } from '../genders.ts'
import { goalWord, isGoalRefused } from '../goal.ts'
import { heldIn } from './avoided-foods.ts'
import { buildFoodListForPrompt } from './food-list.ts'
import type { Foods } from './foods.ts'
import { type Meal, valuesOf } from './menu.ts'
import {
  CHANGE_BLOCK,
  FILE_BLOCK,
  MEALS_ONLY,
  OPTIONS_BLOCK,
  OPTIONS_OF_FILE,
  PRESERVE_BLOCK,
  PRINCIPLES,
  ROLE,
  rulesPiece,
  understandBlock,
  WRITTEN,
} from './menu-method.ts'
import type { Targets } from './targets.ts'

/** The trainee's data that the prompt contains. */
interface TraineeFacts {
  person?: BodyFacts
  targets?: Targets
  /** A key such as "cut". Unknown keys are sent as they are. */
  goal?: string | null
  /** Whether the coach chose the goal for this menu. Otherwise it is the card's, and the request may name another. */
  isGoalChosen?: boolean
}

/** Formats targets: "2200 קל׳ | חלבון 160ג׳ | פחמימה —ג׳ | שומן 70ג׳". */
export const targetWords = ({ calories, protein, carbs, fat }: Targets): string =>
  `${calories || '—'} קל׳ | חלבון ${protein || '—'}ג׳ | פחמימה ${carbs || '—'}ג׳ | שומן ${fat || '—'}ג׳`

/** Without it, the AI takes the targets of the prompt's example, or invents a diet. */
const UNKNOWN =
  'המשקל והיעדים של המתאמן לא ידועים. אל תמציא אותם ואל תיקח אותם מהדוגמה. תפריט חדש נבנה ממנות רגילות לפי מה שכן ידוע עליו, בלי גירעון קלורי שלא התבקש.'

/** Returns a prompt line for each known fact about the trainee. */
const factLines = (request: string, { person, targets = {}, goal, isGoalChosen }: TraineeFacts): string[] => [
  ...(person ? bodyLines(person) : []),
  ...(Object.values(targets).some(Boolean) ? [`יעדי מאקרו: ${targetWords(targets)}`] : []),
  ...(!person?.current_weight && !Object.values(targets).some(Boolean) ? [UNKNOWN] : []),
  ...(goal ? [`מטרת המתאמן: ${goalWord(goal)}${aboutGoal(request, goal, isGoalChosen)}`] : []),
]

function aboutGoal(request: string, goal: string, isChosen = false): string {
  if (isChosen) return ' (נבחרה לתפריט הזה)'
  return isGoalRefused(request, goal) ? ' (הבקשה שוללת אותה, וגם את היעדים שנקבעו לה)' : ''
}

function bodyLines({ gender, age, height, current_weight: weight }: BodyFacts): string[] {
  const known = [
    gender && (isWoman(gender) ? 'אישה' : 'גבר'),
    age && `גיל ${age}`,
    height && `גובה ${height} ס"מ`,
  ].filter(Boolean)
  return [
    ...(known.length ? [`המתאמן: ${known.join(' · ')}`] : []),
    ...(weight ? [`משקל המתאמן: ${weight} ק"ג`] : []),
  ]
}

const understood = {
  understood: 'wish',
  targets: { calories: 2200, protein: 160, carbs: 230, fat: 70 },
  goal: '',
  avoid: [],
}

export const formatPiece = (example: object): string =>
  `## פורמט — החזר JSON בלבד ללא markdown, ללא הסברים:\n${JSON.stringify([understood, example])}`

export const joinPieces = (...pieces: string[]): string =>
  pieces
    .map((piece) => piece.trim())
    .filter(Boolean)
    .join('\n\n')

export interface Asked extends TraineeFacts {
  request: string
  hasFile: boolean
  /** The trainee's present menu, which the request may change. */
  current?: readonly Meal[]
  /** What the trainee doesn't eat, as in `avoided-list.ts`. */
  avoid?: readonly string[]
}

/** Returns what all menu prompts begin with: the request, what is known of the trainee, and how to understand both. */
export const askedPieces = ({ request, hasFile, current = [], avoid = [], ...facts }: Asked): string[] => {
  const hasMenu = !hasFile && current.length > 0
  return [
    ROLE,
    `## בקשה:\n"${request}"`,
    ...factLines(request, facts),
    avoid.length ? `המתאמן לא אוכל: ${avoid.join(', ')}. זה נשאר ב-avoid, גם כשהבקשה אומרת אחרת.` : '',
    hasMenu ? `## התפריט הנוכחי:\n${JSON.stringify(current.map(inShort))}` : '',
    understandBlock(hasMenu),
    ...(hasFile ? [FILE_BLOCK] : [PRESERVE_BLOCK, hasMenu ? CHANGE_BLOCK : '', '## מצב: יצירת תפריט חדש']),
    WRITTEN,
  ]
}

/** Leaves out what the AI neither needs nor returns. */
const inShort = ({ meal, day_type, items, variants }: Meal) => ({
  meal,
  day_type,
  items: items.map(itemInShort),
  variants: variants?.map(({ label, items }) => ({ label, items: items.map(itemInShort) })),
})
const itemInShort = (item: Meal['items'][number]) => ({
  food: item.food,
  quantity: item.quantity,
  ...valuesOf(item),
})

export interface MenuPromptInput extends Asked {
  /** True to also ask for complete alternative versions of each meal. */
  wantVariants: boolean
  foods: Foods
}

export const buildMenuPrompt = ({ wantVariants, foods, ...asked }: MenuPromptInput): string =>
  joinPieces(
    ...askedPieces(asked),
    rulesPiece(!asked.hasFile),
    asked.hasFile ? '' : PRINCIPLES,
    wantVariants ? [OPTIONS_BLOCK, ...(asked.hasFile ? [OPTIONS_OF_FILE] : [])].join('\n') : '',
    buildFoodListForPrompt(foods.filter(({ name }) => heldIn(name, asked.avoid ?? []) !== 'surely')),
    MEALS_ONLY,
    formatPiece(wantVariants ? { ...example, variants: [exampleOption] } : example),
  )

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
