/** Tells kinds of foods, such as vegetables and fruit, by words in their names. */

/** Categories by words in a food's name. The first match wins. */
const BY_WORD: [shelf: string, words: RegExp][] = [
  [
    "ג'אנק פוד",
    /חטיף(?! חלבון)|שוקולד|עוג|ופל(?!פל)|סוכרי|מרשמלו|מסטיק|קרמבו$|חלווה|רחת|גלידת|גלידה|שלגון|טילון|ארטיק|קולה|מוגז|צ'יפס(?! בתנור)|פיצה|בורקס|מאפה|סופגני|קרואסון|בקלאווה|כנאפה|רוגלך|אוזני המן|מעמול|מאפין|בראוניז|נקניק|המבורגר.*בלחמנייה|ממסעדה|טבעות בצל|קבוקים|בכוס|ממרח קרמל|מילקשייק/,
  ],
  ['פרווה', /^(חלבון |חלמון |סלט |אבקת חלבון )?ביצ|^חביתה?(?!.*גבינה)|^שקשוקה/],
  ['מקור חלבון', /^חטיף חלבון|טופו|טמפה|אדממה|(טחון|שניצל|בורגר) צמחי/],
  [
    'כללי',
    /^(קינמון|כורכום|פפריקה|ציפורן|פלפל (שחור|לבן)|אבקת (קארי|שום)|ג'ינג'ר|נענע|רוזמרין|טימין|אורגנו|זעתר|שמיר|אגוז מוסקט|סטיביה|סוכרלוז|אספרטיים|חומץ|רוטב|קטשופ|סירופ|ספירולינה|אצות|מלטודקסטרין)/,
  ],
  [
    'ירקות',
    /^(סלט |מרק |מיץ |פלפל |כרוב |לביבות |פטריות |נבטי |עלי )?(ירק|עגבני|מלפפו|חסה|גזר|ברוקולי|כרוב|אדום|ירוק$|צהוב|קלוי|חריף|בצל|קישוא|חציל|תרד|שעועית ירוקה|סלרי|פטרוזיליה|רוקט|קייל|מנגולד|קולרבי|סלק|שומר|צנון|לפת|דלעת|דלורית|אספרגוס|ארטישוק|במיה|כרישה|כוסברה|פטריות|אפונת שלג|עלי בייבי|בוק צ'וי|כתום|עירית|שום$|לבבות דקל)/,
  ],
  [
    'פירות',
    /^(סלט |מיץ |כדור |רסק )?(תפוח עץ|תפוח$|תפוחים|תפוח מיובש|תפוז|בננה|תות|אבטיח|מלון|ענב|אגס|תמר|קיווי|אפרסק|אפרסמון|שזיפ?|אוכמני|רימו[ןנ]|מנגו|קלמנטינה|פירות|אננס|משמש|נקטרינה|דובדבנ|תאנ|אשכולי|פומל|ליצ'י|שסק|גויאבה|פאפיה|פסיפלורה|סברס|אנונה|חבוש|פטל (אדום|שחור)|קרמבולה|פיג'ויה|לימון|ליים|חמוציות|צימוקים$|דומדמניות)/,
  ],
]

export const categoryByWord = (name: string): string | undefined =>
  BY_WORD.find(([, words]) => words.test(name))?.[0]

/**
 * Vegetables replace only each other. They are eaten for their volume, and as many calories of rice are two spoons.
 */
export const isVegetable = (name: string): boolean => categoryByWord(name) === 'ירקות'

export const isFruit = (name: string): boolean => categoryByWord(name) === 'פירות'

const NEVER_KOSHER = /שרימפס|חסילון|לובסטר|סרטן|קלמרי|דיונון|תמנון|מולים|צדפ|חזיר|בייקון|ארנבת/

/** Foods that no kosher kitchen has, such as pork and seafood. They are never proposed, but a search finds them. */
export const isNeverKosher = (name: string): boolean => NEVER_KOSHER.test(name)

/** False for foods that only a search may find: pork and seafood, sweets, and what is eaten by the pinch. */
export const isProposed = (name: string): boolean =>
  !isNeverKosher(name) && !["ג'אנק פוד", 'כללי'].includes(categoryByWord(name) ?? '')
