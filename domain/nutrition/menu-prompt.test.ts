/*
 * Checks the text of the coach's menu prompt: which pieces it has for a new menu, a changed one or
 * an attached file, what it says of the trainee, and which foods it lists. The prompts are built
 * from one shared input with single fields replaced, and are compared by fragments, whose line
 * breaks also prove the order of neighbouring pieces.
 */
import { expect, test } from 'vitest'
import { buildFoodListForPrompt } from './food-list.ts'
import { rowFood } from './foods.ts'
import { buildMenuPrompt } from './menu-prompt.ts'

const food = (name: string, calories = 100, unit_g: number | null = null) =>
  rowFood({ id: 1, name, calories, protein: 10.5, carbs: 0, fat: 1, unit_g })

/**
 * The protein target of 0 counts as not set and is written as a dash. "powerlifting" shows that a
 * goal without a word of its own is sent as its key.
 */
const asked = {
  request: 'בניית מסה',
  hasFile: false,
  wantVariants: false,
  foods: [food('חזה עוף')],
  person: { gender: 'female', age: 31, height: 170, current_weight: 82.5 },
  targets: { calories: 2200, protein: 0 },
  goal: 'powerlifting',
}
const nobody = { gender: null, age: null, height: 0, current_weight: null }
const targets = 'יעדי מאקרו: 2200 קל׳ | חלבון —ג׳ | פחמימה —ג׳ | שומן —ג׳'

test('the AI first says what it understood, and gets the rules for each kind of request', () => {
  const created = buildMenuPrompt(asked)
  for (const piece of [
    '## בקשה:\n"בניית מסה"\n\nהמתאמן: אישה · גיל 31 · גובה 170 ס"מ\n\nמשקל המתאמן: 82.5 ק"ג\n\n',
    `${targets}\n\nמטרת המתאמן: powerlifting\n\n## 🧭 קודם כול`,
    '## 🔒 מצב שימור',
    '## מצב: יצירת תפריט חדש\n',
    '## חוקי קשיח:\n0. ',
    '\n4. ',
    '## עקרונות התזונה של QL',
    '\n[{"understood":"wish","targets":{',
  ])
    expect(created).toContain(piece)
  // Without a present menu and without variants, the prompt must not mention either, or the AI
  // could answer in a format that nobody asked for.
  expect(created).not.toMatch(/"variants":|"change"|התפריט הנוכחי:/)

  const item = { food: 'ביצה', quantity: '3 יחידות', calories: 230, protein: 19, carbs: 1, fat: 16 }
  // The alternatives must be gone from the prompt, which carries only the food, quantity and four
  // values of an item. Missing day types and variants vanish too, as JSON.stringify skips
  // undefined.
  const current = [{ meal: 'בוקר', items: [{ ...item, alternatives: [{ food_id: 1, name: 'טופו' }] }] }]
  const changed = buildMenuPrompt({ ...asked, current, wantVariants: true })
  expect(changed).toContain(`## התפריט הנוכחי:\n${JSON.stringify([{ meal: 'בוקר', items: [item] }])}\n`)
  expect(changed).toContain('- "change" — ')
  expect(changed).toContain('"variants":[{"label":"אופציה 2"')

  // A file takes precedence over the present menu: although `current` is given, neither it nor the
  // block for changes is sent. The targets stay.
  const copied = buildMenuPrompt({ ...asked, current, hasFile: true })
  expect(copied).toContain('## 📄 מצב: חילוץ מקובץ מצורף')
  expect(copied).toContain(targets)
  expect(copied).not.toMatch(/מצב שימור|התפריט הנוכחי:|## עקרונות/)
  // The warning about unknown data needs both the weight and all targets to be missing; either one
  // alone suppresses it.
  const unknown = buildMenuPrompt({ ...asked, targets: {}, person: nobody, goal: '' })
  expect(unknown).not.toMatch(/יעדי מאקרו:|המתאמן:|מטרת המתאמן:/)
  expect(unknown).toContain('המשקל והיעדים של המתאמן לא ידועים')
  expect(created + copied).not.toContain('לא ידועים')
})

test('each category lists at most 45 foods, those with measures first, and no banned ones', () => {
  const list = buildFoodListForPrompt([
    ...Array.from({ length: 50 }, (_, i) => food(`עוף ${i}`)),
    food('שניצל עוף', 200, 150),
    food('חזה עוף', 165, 50),
    food('תפוח אדמה', 85),
    { ...food('אורז', 0), protein: 0 },
  ])
  // The text before the first heading is skipped.
  const [, protein, carbs, fruit] = list.split('### ')
  // 48 lines are the heading, 45 foods and the two empty strings that the blank line before the
  // next heading leaves after splitting.
  expect(protein?.split('\n')).toHaveLength(48)
  // The food with a measure moves ahead of the 50 that came before it in the library. The
  // schnitzel has a measure too, but is left out.
  expect(protein).toMatch(/^חלבון\nחזה עוף\|165\|10.5\|0\|1 \{יחידה=50ג\}\nעוף 0\|100\|10.5\|0\|1\n/)
  const potato = 'תפוח אדמה|85|10.5|0|1'
  expect([carbs, fruit].map((category) => category?.trim())).toEqual([
    `פחמימה\n${potato}`,
    `פירות\n${potato}`,
  ])
})

test('without a library the prompt lists the 509 common foods', () => {
  const lines = buildFoodListForPrompt([]).split('\n')
  // Two lines precede the foods and one follows them, so the first food is at index 2.
  expect(lines).toHaveLength(2 + 509 + 1)
  expect(lines[2]).toBe('חזה עוף צלוי (ללא עור)|165|31|0|3.6')
})

// A goal chosen for this menu is marked as such. A goal from the card is marked only if the
// request refuses that very goal: refusing "מסה" says nothing about "cut".
test.each([
  ['תפריט מסודר', false, ''],
  ['תפריט מסודר', true, ' (נבחרה לתפריט הזה)'],
  ['מניקה, אסור לה לרדת במשקל', false, ' (הבקשה שוללת אותה, וגם את היעדים שנקבעו לה)'],
  ['לא רוצה מסה', false, ''],
])('for %j, with the goal chosen: %s, the AI reads of the goal:%s', (request, isGoalChosen, about) => {
  const prompt = buildMenuPrompt({ ...asked, request, goal: 'cut', isGoalChosen })
  expect(prompt).toContain(`\nמטרת המתאמן: חיטוב${about}\n`)
})
