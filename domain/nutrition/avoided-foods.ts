/**
 * Knows which foods and dishes hold what a trainee doesn't eat: walnuts and marzipan for "אגוזים", cottage cheese for
 * "חלב", honey for "טבעוני". Any other word, such as "קוטג'", stands for the foods that it names.
 */
import { withoutFinalLetters } from '../final-letters.ts'
import { onFirstUse, onFirstUseFor } from '../on-first-use.ts'
import { areSameWords, spelledWords } from '../training/exercise-spelling.ts'
import { REASONS, reasonIn, reasonOf, wordOf } from './avoided-list.ts'
import { isFruit, isVegetable } from './food-category.ts'
import { foodItself, normalFoodName } from './food-names.ts'
import type { Foods } from './foods.ts'

/**
 * The foods behind a word. In these lists, a star stands for any ending. Plurals of single words, and prefixes such as
 * "with", needn't be listed. A word in brackets has no plural.
 */
interface Group {
  /** The words that mean this group when somebody doesn't eat them. Pages show the first one. */
  said: string
  /** Foods that people name when they are allergic to this group, such as a snack of peanuts. */
  blamed?: string
  foods?: string
  /** Names that look like these foods, but aren't. */
  others?: string
  /** Dishes that often hold these foods, but not always. */
  unsure?: string
  /** Words that promise a food without these, such as "vegan". */
  free?: string
  /** Dishes that hold these foods only in what they are made of, and that. A sandwich is as its bread. */
  made?: readonly (readonly [dishes: string, of: string])[]
  /** Other groups that belong to this one. */
  all?: readonly string[]
  is?: (name: string) => boolean
}

const PLANTS =
  'סויה|שקד\\S*|אורז|שיבולת\\S*|קוקוס|קשיו|אגוז\\S*|בוטנים|פיסטוק\\S*|קקאו|אפונה|המפ|זרעי\\S*|גרעיני\\S*|חמניות|חומוס|עדשים|טופו|אלפרו'
/** What replaces meat in dishes that are named after it. */
const MEATLESS =
  'תירס|עדשים|ירק|ירקות|פטרי\\S*|פורטובלו|טופו|כרובית|חציל|סויה|קינואה|חומוס|שעועית|כרישה|תרד|דלעת|בטטה|סייטן|סלק|ביונד|אימפוסיבל|טבעול'
const MEAT_DISHES =
  '(סטייק|קציצה|קציצות|קציצת|שניצל|נאגטס|המבורגר|בורגר|קבב|שיפודי|שיפוד|נקניקי\\S*|שווארמה|גולש|בולונז|קרפציו|טרטר)'
/** "Milk substitute" and "imitation honey" name what they replace. */
const INSTEAD = '(תחליף|תחליפי|דמוי|דמויי)'
const FLOURS =
  '(?:מ|מקמח |קמח )?(?:אורז|תירס|קונג.?ק|עדשים|חומוס|כוסמת|שקדים|קוקוס|טף|קינואה|טפיוקה|תפוחי אדמה|חרובים|סויה)'
const VEGAN = 'טבעוני*, צמחי, צמחית, צמחיים, צמחיות, צמחוני*, מהצומח, מן הצומח, על בסיס צמחי, vegan'
const BAKED =
  'עוגה, עוגי*, מאפה, מאפי*, מאפין, מופין, בראוני*, פנקייק*, ופל, ופלי, וואפל, קרואסון*, בורקס*, רוגלך, סופגני*, מעמול, אוזני המן, פאי, דונאט, בריוש, קרפ, לוטוס, בבקה, שטרודל, פחזני*'
const BREADS =
  'לחם, לחמי, לחמניה, לחמניית, לחמנית, באן, פיתה, לאפה, חלה, בגט, באגט, גבטה, ציאבטה, פוקאצה, פוקצה, בייגל'
const SANDWICHES = 'כריך, סנדוויץ, טוסט'
const SNACKS = 'חטיף, חטיפי, שוקולד, גלידה'
/** Sweets with milk and wheat in all their kinds. */
const SWEETS =
  'כיף כף, קיט קט, טוויקס, קליק, פסק זמן, עד חצות, טורטית, פררו, קינדר בואנו, מלטיזרס, קרמשניט, אלפחורס, אקלר'

const GROUPS: Readonly<Record<string, Group>> = {
  nuts: {
    said: 'אגוזים, אגוז, אגוזי, אגוזי עץ, פיצוחים, nuts, nut',
    all: ['peanuts'],
    foods:
      'אגוז*, שקד, שקדי, קשיו, קאשיו, פיסטוק*, פקאן*, לוז, מקדמיה, צנובר*, ערמון, מרציפן, נוגט, נוטלה, פרלין, בקלאווה, בקלוואה, פסטו, וולדורף, פררו, קינדר בואנו, אמרטי, קרוקנט, מקרון, מוחמרה, דוקה, פיצוחים, פסק זמן, טורטית, רפאלו, טובלרון, almond*, cashew*, walnut*, pistachio*, hazelnut*, pecan*, nuts',
    others: 'אגוז* מוסקט, אגוז* קוקוס, שקדי מרק, שקדים לבנים למרק',
    unsure: `גרנולה, מוזלי, טרייל, ${BAKED}, ${SNACKS}, קינדר, ממרח שוקולד, קינוח*, חלווה, לחם זרעים, לחם דגנים, כדורי אנרגיה, כדורי תמרים`,
  },
  peanuts: {
    said: 'בוטנים, בוטן, אגוזי אדמה, peanut, peanuts',
    blamed: 'במבה',
    foods: 'בוטן, בוטני, במבה, סניקרס, קבוקים, (פאד|פד) תאי, סאטה, סאטיי, סאטאי, peanut*, pb2',
    unsure: `אגוזים, גרנולה, מוזלי, ${SNACKS}, נוגט, פיצוחים, ${BAKED}, כדורי אנרגיה`,
  },
  sesame: {
    said: 'שומשום, שומשומים, שומשומין, סומסום, טחינה, sesame',
    foods:
      'שומשום, סומסום, טחינה, חלווה, חלבה, חומוס, מסבחה, משוואשה, זעתר, דוקה, גומסיו, (באבא|בבא) (גנוש|גאנוש), סביח, סיניה, בייגלה ירושלמי, tahini, sesame',
    others:
      '(גרגירי|גרגרי|קמח|פסטת|חביתת|סמבוסק|תבשיל|מרק|נבטי) ה?חומוס, חומוס (מבושל|יבש|קלוי|לפני בישול), (פסטה|חביתה) (מ|מקמח )חומוס',
    unsure:
      'פלאפל, שווארמה, סושי, מוקפץ*, נודלס, לחמניי*, לחמניה, בייגל*, קרקר*, גרנולה, חטיף אנרגיה, לחם זרעים, לחם חמישה זרעים, לחם דגנים, גריסיני, חלה',
  },
  milk: {
    said: 'חלב, חלבי, חלביים, מוצר חלב, חלב פרה, חלב ניגר, חלבון חלב, חלבוני חלב, קזאין, dairy, milk',
    blamed: 'מי גבינה, ויי, וואי, whey',
    all: ['cheese', 'butter'],
    foods: `חלב, חלבי, חלבית, יוגורט*, שמנת, חמאה, גהי, קפיר, אשל, לבן (1.5%|3%), איירן, לאסי, צזיקי, צאטציקי, רייטה, סקיר, מעדן, מעדני, ויי, וואי, קזאין, whey, casein, wpi, אבקת חלבון, חלבון מי, שייק חלבון, משקה חלבון, פרוטאין, סקופ* חלבון, גיינר, פודינג*, גלידה, שלגון*, מגנום, טילון, שוקו, מילקשייק, מלבי, סחלב, קפוצינו, לאטה, הפוך, אייס קפה, קצפת, מוקרם, מוקרמת, פנקוטה, רוויון, בר חלבון, קרם פרש, בשמל, טירמיסו, פנה קוטה, אלפרדו, קרמבו, קינדר, שוקולד לבן, חטיף חלבון, חטיפי חלבון, פיצה, לזניה, סלט קיסר, סלט יווני, רביולי, קרם ברולה, נוטלה, מילקה, מרס, סניקרס, באונטי, רפאלו, טובלרון, מקופלת, ${SWEETS}, יופלה, דנונה, מילקי, דני, גמדים, אקטימל, חצאפורי, שוקולד פרה, milk, yogurt*, butter`,
    others: `פיסטוק* חלבי*, (חלב|יוגורט|שמנת|מעדן|חמאת|גלידת|קרם|משקה|אבקת חלבון|חלבון|שייק חלבון) (מ|מ?חלב )?(${PLANTS}|ביצה|ביצים|קולגן), פודינג (סויה|שקדים|קוקוס|ציה), ${INSTEAD} (חלב|שמנת|חמאה|יוגורט), גלידת סורבה, גלידת פרווה, לגלידה, יין רוזה, ארטיק, חלב אם, תירס גמדי, לזניה בשרית, (peanut|almond|cashew|nut) butter, (soy|almond|oat|rice|coconut) (milk|yogurt)`,
    free: `${VEGAN}, פרווה, סורבה`,
    unsure: `${BAKED}, ${SNACKS}, (פירה), סופלה, מוס, קנלוני, ארנציני, סקונס, קוגל, לחמניות חלב, רוזה, ממרח אגוזי לוז, ממרח שוקולד, טראפלס, רוטב פטריות, רוטב שום, מרק כתום, מרק קרם, קרם, קיש, פשטידה, ניוקי, בלינצס, ריזוטו, סטרוגנוף, מוסקה, מסאלה, באטר ציקן, גרנולה, קינוח*, מלבין קפה, מרגרינה, חלבה, חלווה`,
    is: (name) => /^לבן(?: מבושל.*)?$/.test(name),
  },
  lactose: {
    said: 'לקטוז, lactose',
    foods: 'לקטוז',
    all: ['milk'],
    free: 'דל לקטוז, דלת לקטוז, מופחת לקטוז',
  },
  butter: { said: 'חמאה, butter', foods: 'חמאה, גהי, butter', others: `חמאת (${PLANTS})`, free: VEGAN },
  cheese: {
    said: 'גבינות, גבינה, גבינת',
    foods:
      'גבינה, קוטג, מוצרלה, מוצארלה, פרמזן, פטה, בולגרית, צפתית, חלומי, ריקוטה, לאבנה, לבנה (5%|3%|9%), מסקרפונה, צדר, גאודה, קממבר, ברי, רוקפור, פקורינו, פרובולונה, גרויר, אמנטל, ברינזה, קשקבל, עמק (9%|28%), פסטו, פיצה, קלצונה, ציזבורגר, ציז, קסדייה, כנאפה, סלט יווני, גבינצ, נפוליאון, סימפוניה, פילדלפיה, בייבי בל, cheese',
    others: `(גבינה|גבינת) (${PLANTS}), ${INSTEAD} גבינה, גוגי ברי`,
    free: VEGAN,
    unsure: 'בורקס*, פשטידה, קיש, לזניה, רביולי, טוסט, סלט קיסר, פסטה ברוטב, ריזוטו',
    // In "שעועית לבנה", the word only describes.
    is: (name) => /(?:^|(?:עם|כריך|טוסט|כדורי) )ו?לבנה(?!\p{L})|^עמק$/u.test(name),
  },
  eggs: {
    said: 'ביצים, ביצה, ביצי, ביצי תרנגולת, חלבון ביצה, חלבוני ביצה, egg, eggs',
    foods:
      'egg, eggs, ביצה, ביצים, ביצי, ביציה, חביתה, חביתי*, חלמון, חלבונים, חלבון ביצה, אומלט, שקשוקה, מקושקשת, בנדיקט, הולנדז, מיונז, איולי, מרנג, מקרון, פרנץ טוסט, קיש, פשטידה, פריטטה, סלט (קיסר|ניסואז), רוטב קיסר, רוטב טרטר, קולסלאו, אלף האיים, סביח, קרמבו, קרם ברולה, קרבונרה, אגרול ביצה, (פאד|פד) תאי, גפילטע, כבד קצוץ, סופלה, קוגל, קרמשניט, אלפחורס, אקלר, קניידל*, מצה בריי*',
    others: `ביצי דגים, ביצת שוקולד, ביצי שוקולד, (חביתה|חביתת|שקשוקת|מקושקשת|אומלט) (מ|מקמח )?(חומוס|טופו), ${INSTEAD} (ביצה|ביצים)`,
    free: VEGAN,
    unsure: `${BAKED}, שניצל*, נגיסי עוף, מוס, סקונס, לטקס, קציצה, קציצות, המבורגר ביתי, לביבה, אטריות, פסטה טרייה, ניוקי, לזניה, סלט טונה, סלט תפוחי אדמה, נאגטס, טמפורה, גלידה, חלה, בלינצס, אורז מוקפץ, מלאווח, רביולי, כרוב קנוי, קינוח*, טירמיסו, מוסקה, פריקסה, פריקסיי`,
  },
  fish: {
    said: 'דגים, דג, דגי ים, דגי, fish',
    all: ['seafood'],
    foods:
      'דג, דגי, סלמון, טונה, אמנון, מושט, טילפיה, דניס, לברק, ברמונדי, סי בס, בקלה, קוד, מקרל, סקומבריה, פלמידה, סרדין, הרינג, מטיאס, אנשובי, נסיכת הנילוס, נסיכה, פורל, קרפיון, בורי, מוסר ים, לוקוס, סול, ברבוניה, פרידה, הליבוט, הייק, זהבון, פנגסיוס, אינטיאס, טרוטה, גפילטע, חריימה, סורימי, פיש, איקרה, קוויאר, סשימי, סושי, ניגירי, צירשי, ציראשי, סביצה, לקס, גרבלקס, מרלוזה, פילה מדג, רוטב דגים, אומגה 3 דגים, ניסואז, לקרדה, salmon, tuna',
    others: `סושי (אבוקדו|ירקות|צמחוני|טבעוני|טופו|בטטה|מלפפון), מלח גס, קוד פתוח, ${INSTEAD} (דג|דגים|טונה|סלמון), אצות ים`,
    free: VEGAN,
    unsure:
      'סלט קיסר, רוטב קיסר, רוטב ווסטר*, (פאד|פד) תאי, פוקה, כמוסות אומגה, אומגה 3, פאייה, שניצל ים, קציצות ים, פריקסה, פריקסיי',
  },
  seafood: {
    said: 'פירות ים, מאכלי ים, רכיכות, סרטנים, שרימפס, שרימפסים, shellfish, shrimp',
    foods:
      'פירות ים, מאכלי ים, שרימפ*, חסילון, לובסטר, סרטן, קלמרי, קלמארי, דיונון, תמנון, מולים, צדפה, סקאלופ*',
    others: 'סרטן השד',
    unsure: 'פאייה, סושי',
    free: VEGAN,
  },
  raw: {
    said: 'דג נא, דגים נאים, דג חי, דגים חיים, דג לא מבושל, דגים לא מבושלים, דגים נא, דגה נאה, sushi, raw fish',
    foods:
      '(דג|דגים|סלמון|טונה|דניס|לברק|אינטיאס|פילה)( \\S+)? (נא|נאה|נאים|חי|חיים), סושי, סשימי, ניגירי, מאקי, צירשי, ציראשי, פוקה, פוקי, סביצה, קרפציו (דג|סלמון|טונה), טרטר (דג|דגים|סלמון|טונה), טטאקי, גרבלקס, לקס, (סלמון|דג|דגים|טונה|פורל|מקרל|בקלה)( \\S+)? (מעושן|מעושנת|מעושנים|כבוש|כבושים|מלוח|מלוחים|מיובש), הרינג, מטיאס, איקרה, קוויאר, ממרח סלמון, לקרדה, אינסייד אאוט (סלמון|דג|טונה), (בייגל|כריך|רול) סלמון',
    others: '(סושי|פוקה) (אבוקדו|ירקות|צמחוני|טבעוני|טופו|בטטה|מלפפון|עוף)',
    free: VEGAN,
  },
  soy: {
    said: 'סויה, פולי סויה, soy, soya',
    foods:
      'סויה, טופו, טמפה, אדממה, אדמאמה, מיסו, נאטו, טמארי, הויסין, הוי סין, טריאקי, המבורגר צמחי, בורגר צמחי, שניצל צמחי, טחון צמחי, נקניקיות צמחיות, קציצות צמחיות, נקניקיות טבעוניות, המבורגר טבעוני, בורגר טבעוני, שניצל טבעוני, טבעול, ביונד*, אימפוסיבל, tofu',
    unsure:
      'סושי, ראמן, מוקפץ*, נודלס, סייטן, (פאד|פד) תאי, תחליף בשר, תחליפי בשר, אלפרו, נוטלה, (יוגורט|מעדן|גבינה|משקה|חלבון|אבקת חלבון) (טבעוני|טבעונית|צמחי|צמחית), חטיף חלבון, חטיפי חלבון, רוטב אסייתי, שוקולד, מרגרינה, פוקה, שניצל תירס',
  },
  gluten: {
    said: 'גלוטן, חיטה, קמח, קמח חיטה, gluten, gluten free, gluten-free, wheat',
    all: ['bread'],
    foods: `גלוטן, חיטה, שעורה, שיפון, כוסמין, בורגול, קוסקוס, סולת, פתית, פתיתים, פתיתי אפייה, פריקה, פריקי, גריסים, גריסי פנינה, סובין, סייטן, קמח, פסטה, אורזו, ספגטי, פנה, פוזילי, לינגוויני, פטוציני, מקרוני, לזניה, ניוקי, רביולי, טורטליני, אטריות, נודלס, ראמן, אודון, מנה חמה, קורנפלקס, ברנפלקס, ויטביקס, ציריוס, קינמון לבוקר, ${SWEETS}, גרנולה, מוזלי, שיבולת, קוואקר, דייסת שיבולת, קרקר, לחמית, מצה, גריסיני, בייגלה, קרוטונים, פירורי לחם, שקדי מרק, פתי בר, פתיבר, ביסקוויט*, ביסלי, לוטוס, פיצה, קלצונה, טבולה, טאבולה, קובה, אגרול, סמבוסק, סיגר, אמפנדה, גיוזה, כיסונים, כיסוני, ספרינג רול, קנלוני, ארנציני, סקונס, קוגל, צולנט, נגיסי עוף, אוזן המן, פתוש, בלינצס, קרפ, קיש, מלאווח, מלוואח, גחנון, לחוח, קובנה, זיווה, בצק, פילו, פאי, בקלאווה, בקלוואה, כנאפה, אוזני המן, מעמול, קרמבו, טילון, בירה, מאלט, לתת, רוטב סויה, טריאקי, שניצל*, נאגטס, קורנדוג, פיש אנד ציפס, אצבעות דג, (ציפוי|בציפוי) פריך, (דג|עוף|ירקות) בציפוי, מטוגן בציפוי, טמפורה, (פריכיות|לחמית) (חיטה|כוסמין|שיפון), כריות נוגט, עוגה, עוגי*, מאפה, מאפי*, מאפין, מופין, דונאט, דונאטס, בראוני*, פנקייק*, ופל, ופלי, וואפל, בבקה, שטרודל, פחזני*, קרואסון*, בורקס*, סופגני*, רוגלך, בריוש, ציזבורגר, סביח, חמין, עראייס, ערייס, ראפ, לחמעגון, לחמגון, חצאפורי, פירוזקי, ורניקי, פלמני, שישברק, ספינג, פריקסה, פריקסיי, מוסלי, קניידל*`,
    others: `קמח ${FLOURS}, (פתיתי|פתיתים|פסטה|פסטת|פנה|ספגטי|אטריות|נודלס|קרקר|קרקרים|פצפוצי|טורטיה|טורטיית|לחם|פנקייק|פנקייקים|סולת|טאקו) ${FLOURS}, אטריות שעועית, פתיתי (פירה|צילי), גריסי (תירס|כוסמת), פרמזן בפתיתים, אורז תפוח, סובין אורז, רוטב טמארי, פנה קוטה, לפסטה, לקוסקוס, לטוסט`,
    free: 'gluten free, gluten-free',
    made: [
      [SANDWICHES, BREADS],
      [`${BAKED}, פיצה, קלצונה, בלינצס, קיש`, 'קמח, בצק, (?<!על )בסיס'],
    ],
    unsure:
      'קציצה, קציצות, קבב, המבורגר, נקניק, נקניקי*, סורימי, פלאפל, שווארמה, סושי, מוקפץ*, מיסו, חטיף, חטיפי, רוטב, רטבים, מרק, סלט קיסר, פשטידה, לביבות, לביבה, (טחון|בורגר|המבורגר) (צמחי|טבעוני), תחליף בשר, תחליפי בשר, שוקולד, גלידה, קינוח*, מגדרה, ממולא*, דגני בוקר, דגנים, גיינר, כדורי שוקולד, גפילטע, סופלה, דים סאם, לטקס, בר חלבון, טבעות, פצפוצי*, מעורב, סטרוגנוף, אינגרה, סוכריות, קסדייה, בוריטו, טורטיה, טאקו',
  },
  bread: {
    said: 'לחם, לחמים, bread',
    foods: `${BREADS}, ${SANDWICHES}, קרוסטיני, ברוסקטה`,
    others: 'פירורי לחם, לטוסט, עוגיות סנדוויץ',
  },
  meat: {
    said: 'בשר, בשרי, בשרים, meat',
    all: ['beef', 'chicken', 'pork'],
    foods:
      'בשר, בשרי, בשרית, הודו, ברווז, אווז, נקניק*, סלמי, פסטרמה, קבנוס, קורקבן, קורקבני, כבד, לבבות, לשון, שניצל*, שווארמה, מעורב ירושלמי, צלי, חמין, ארנבת, צבי, קציצה, קציצות, בורגר, נאגטס, חמוסטה, שיפוד, שיפודי',
    others: `לבבות (דקל|ארטישוק), ${MEAT_DISHES} (מ?)(${MEATLESS}|דג|דגים|סלמון|טונה|גבינה|אנשובי|נסיכה), (ביונד|אימפוסיבל) (המבורגר|בורגר), ${INSTEAD} (בשר|עוף), אגוז הודו`,
    free: VEGAN,
    unsure:
      'מרק, קובה, ממולא*, לזניה, מוסקה, פשטידה, פיצה, גלטין, גלי, סוכריות גומי, מרשמלו, מגדרה, סמבוסק, מקלובה',
  },
  beef: {
    said: 'בשר אדום, בקר, בשר בקר, beef',
    foods:
      'בקר, עגל, כבש, טלה, אנטריקוט, סינטה, שייטל, אסאדו, רוסטביף, אווזית, גולש, בולונז, קון קרנה, סטרוגנוף, צלעות, סטייק, המבורגר, ציזבורגר, קבב, מרגז, בשר טחון, פיקניה, אונטריב',
    others: `${MEAT_DISHES} (מ?)(${MEATLESS}|עוף|הודו|פרגית|פרגיות|דג|דגים|סלמון|טונה), צלעות עוף, (ביונד|אימפוסיבל) (המבורגר|בורגר), לחמניי?ה להמבורגר, כבשים, מסטיק`,
    free: VEGAN,
    unsure: 'קציצה, קציצות, קובה, ממולא*, לזניה, מוסקה, חמין, נקניק*, שווארמה, שיפוד, שיפודי, בורגר',
  },
  chicken: {
    said: 'עוף, עופות, chicken',
    foods: 'עוף, פרגית, כנפיים, כרעיים, כרעי, שוקיים, פולקע',
    others: `${INSTEAD} עוף`,
    free: VEGAN,
    unsure: 'שניצל, נאגטס, שווארמה, מעורב ירושלמי, נקניקיות, קציצות, שיפודים, מרק צח',
  },
  pork: {
    said: 'חזיר, בשר חזיר, pork',
    foods: 'חזיר, בייקון, פרושוטו, פפרוני, bacon',
    others: '(בייקון|פרושוטו|פפרוני) (הודו|בקר|עוף|אווז)',
    free: VEGAN,
    unsure: 'נקניק, סלמי, מורטדלה',
  },
  honey: {
    said: 'דבש, דבש דבורים, honey',
    foods: 'דבש, דבשה',
    free: 'טבעוני*',
    others: `מלון דבש, ${INSTEAD} דבש`,
  },
  vegetarian: {
    said: 'בשר ודגים, צמחוני, צמחונית, צמחוניים, צמחונות, תזונה צמחונית, vegetarian',
    all: ['meat', 'fish'],
  },
  vegan: {
    said: 'מוצרים מן החי, טבעוני, טבעונית, טבעוניים, טבעונות, תזונה טבעונית, מוצרים מהחי, מן החי, מהחי, vegan',
    foods: 'קולגן, גלטין',
    all: ['meat', 'fish', 'milk', 'eggs', 'honey'],
  },
  legumes: {
    said: 'קטניות, קטנית, legumes',
    foods:
      'קטניות, עדשים, חומוס, שעועית, אפונה, פול, פולי, סויה, טופו, טמפה, אדממה, לוביה, תורמוס, פלאפל, מגדרה, מסבחה, קון קרנה, בוטנים, חמין',
    others: 'שעועית ירוקה, אפונת שלג, חלבון אפונה, רוטב סויה, פולי (קקאו|קפה)',
  },
  fava: { said: 'פול', foods: 'פול', others: 'פול ירוק סויה', unsure: 'פלאפל' },
  grains: {
    said: 'דגנים, דגן',
    all: ['gluten'],
    foods: 'דגנים, דגני, אורז, תירס, כוסמת, קינואה, דוחן, פולנטה, אמרנט, פופקורן, טורטיה',
  },
  alcohol: {
    said: 'אלכוהול, משקאות חריפים, alcohol',
    foods: 'בירה, (?<!\\p{L})יין, וודקה, ויסקי, ערק, ברנדי, גין, רום, ליקר, קוקטייל אלכוהולי',
    others: 'חומץ (בן )?יין',
  },
  caffeine: {
    said: 'קפאין, caffeine',
    foods: 'קפה, אספרסו, קפוצינו, לאטה, קולה, משקה אנרגיה, מאצה, תה (שחור|ירוק)',
    free: 'נטול, נטולת',
    unsure: 'תה, שוקולד, קקאו',
  },
  citrus: {
    said: 'הדרים, פירות הדר, פרי הדר, citrus',
    foods: 'תפוז, לימון, ליים, אשכולית, פומלה, פומלית, קלמנטינה, מנדרינה, לימונדה',
  },
  fruit: { said: 'פירות, פרי, fruit', is: isFruit },
  vegetables: { said: 'ירקות, ירק, vegetables', is: isVegetable },
}

/** Whether a dish holds something: certainly, or often. Null: not that one could tell by its name. */
type Held = 'surely' | 'maybe' | null

type Test = (name: string) => Held

/** Doubled letters and quote marks vary: "לחמניה" and "לחמנייה", "קוטג'" and "קוטג". */
const plain = (text: string): string =>
  normalFoodName(text).replace(/['"]/g, '').replace(/יי+/g, 'י').replace(/וו+/g, 'ו')

/** "and", "in the", "from the", "with" and others, which Hebrew writes together with the next word. */
const PREFIX = '(?:ו?(?:[בלמהש]|מה|שב|של)?)?'

/** Splits a list at its commas, except those in brackets, and matches its entries as whole words. */
const anyOf = (list: string | undefined): RegExp | null =>
  list
    ? new RegExp(
        `(?<!\\p{L})${PREFIX}(?:${plain(list)
          .split(/, (?![^(]*\))/)
          .map(withEndings)
          .join('|')})(?!\\p{L})`,
        'gu',
      )
    : null

/** Adds the plural and the construct state to a single word: "מוצרלה" is also "מוצרלות", and "פסטה" also "פסטת". */
function withEndings(entry: string): string {
  if (/^[א-ת]{2,}ה$/.test(entry)) return `${entry.slice(0, -1)}(?:ה|ת|ות)`
  if (/^[א-ת]{2,}ית$/.test(entry)) return `${entry.slice(0, -1)}(?:ת|ות)`
  const final = /^(?!.*ים$)[א-ת]{2,}([םןץף])$/.exec(entry)?.[1]
  if (final) return `${entry.slice(0, -1)}(?:${final}|${withoutFinalLetters(final)}(?:ים|ות))`
  if (/^[א-ת]{2,}(?<!ים|ת)$/.test(entry)) return `${entry}(?:ים|ות)?`
  return entry
    .replace(/ן\*/g, '[ןנ]*')
    .replace(/ץ\*/g, '[ץצ]*')
    .replace(/(?<=[א-תa-z\]])\*/g, '\\p{L}*')
}

/** "without", "free of", and what the dish doesn't have: "ללא גלוטן", "בלי תוספת סוכר", "ללא חלב וביצים". */
const WITHOUT = /(?<!\p{L})(?:בלי|ללא|נטול\p{L}*|לא מכיל\p{L}*) (?:תוספת )?([^\s,()]+(?: ו[^\s,()]+)*)/gu

/** The letter that means "and". Some words begin with it: vanilla, whey, wafers and others. */
const VAV = 'ו(?!ניל|יי?(?!\\p{L})|יניגרט|ו?פל(?:ים)?(?!\\p{L})|ו?דקה|יסקי|ו?לדורף)'

/** The start of another part of a dish: "with", "and", "in a sauce". */
const PART = new RegExp(
  `(?=[,+/]|\\s(?:עם|על|ליד|לצד|ב(?:רוטב|שמנת|תוספת|מילוי|ציפוי|פית|לחם|לחמני|באגט|טורטי|מיונז|יוגורט|חמאה)\\p{L}*)(?!\\p{L})|(?<!(?:בלי|ללא|נטול\\p{L}*) (?:תוספת )?\\S+)\\s${VAV}\\p{L})`,
  'u',
)

/**
 * Finds dishes whose name goes on with what they are made of: "כריך טונה עם לחם". In "כריך ולחם" and "כריך ליד לחם", that is
 * another food.
 */
const madeOf = ([dishes, of]: readonly [string, string]): RegExp =>
  new RegExp(
    `${anyOf(dishes)!.source}(?=(?: (?!(?:עם|על|ליד|לצד) |${VAV})[^\\s,+/]+){0,4}? (?:(?:עם|על|בתוך) )?(?:\\d+ )?(?:פרוס\\p{L}+ )?(?!${VAV})${anyOf(of)!.source})`,
    'gu',
  )

/** What people put on bread, and is sold as free of something that it could hold. */
const SPREADS = anyOf(
  'מיונז, איולי, קטשופ, חרדל, חומוס, טחינה, ממרח, מטבל, סלסה, ריבה, סילאן, חמאת (שקדים|בוטנים)',
)

const isIn = (words: RegExp | null, text: string): boolean => !!words && text.search(words) >= 0

function testOf(key: string): Test {
  const { said, foods, others, unsure, free, all = [], is, made = [] } = GROUPS[key]!
  const [names, sure, notThese, dishes, promised] = [said, foods, others, unsure, free].map(anyOf) as [
    RegExp,
    ...(RegExp | null)[],
  ]
  const contained = all.map(testOf)
  const asMade = made.map(madeOf)
  const holds = (text: string): Held => {
    const left = text.replace(WITHOUT, ' ').replace(notThese ?? /$^/, ' ')
    if (isIn(sure!, left) || is?.(left)) return 'surely'
    let isPossible = isIn(dishes!, left)
    for (const test of contained) {
      const held = test(left)
      if (held === 'surely') return held
      isPossible ||= !!held
    }
    return isPossible ? 'maybe' : null
  }
  const isWithout = (part: string) =>
    isIn(names, [...part.matchAll(WITHOUT)].map(([, what]) => what!).join(' '))
  return (written) => {
    // "Tuna in vegetable oil" is no vegan tuna.
    const named = written.replace(/(?<=שו?מן) צמחי(?!\p{L})/gu, '')
    const name = asMade.reduce((text, dishes) => text.replace(dishes, ' '), named)
    if (name.search(WITHOUT) < 0 && !isIn(promised!, name)) return holds(name)
    // "Schnitzel with vegan cheese" is only free of milk.
    const parts = name.split(PART).filter((part) => !isIn(promised!, part))
    const without = parts.filter(isWithout)
    // "Pasta with tomatoes, gluten-free" speaks of the pasta. "Bread with gluten-free mayonnaise" doesn't speak of the bread.
    if (without.some((part) => !holds(part) && !isIn(SPREADS, part))) return null
    return holds(parts.filter((part) => !without.includes(part)).join(''))
  }
}

/** Tests for the words of a food that is in no group: "קוטג'" is in "קוטג' 5%", and "פטריות" in "פסטה עם פטריות". */
function testOfFood(word: string): Test {
  const roots = rootsOf(word)
  return (name) => {
    const without = name.replace(WITHOUT, ' ')
    const found = [rootsOf(without), rootsOf(without.replace(/(?<!\S)ו?[בלמכהש]?(?=\S{3})/g, ''))]
    return roots.length && found.some((all) => roots.every((root) => all.includes(root))) ? 'surely' : null
  }
}

const rootsOf = (name: string): string[] => foodItself(name).split(' ').filter(Boolean)

const HARM = `(?:${REASONS.allergy.said}|${REASONS.sensitivity.said})\\p{L}*`
const BEFORE = [
  'בלי|ללא|נטול\\p{L}*|לא אוכל\\p{L}*|לא|כולל|כל|מה|שום|דבר|סוגי|מוצרי?|מוצרים(?! מ)|מאכלי',
  '(?:מאכלים|מזונות|מזון)(?! שמ(?:ן|נים))|תזונה|תפריט|דיאטה|[הש]?מכיל\\p{L}*|שיש ב\\p{L}+|עם|עקבות',
].join('|')
const AFTER = [
  'למיני\\p{L}+|לסוגי\\p{L}+|מכל ה?(?:סוג|סוגים|מין)|וכדומה|(?<=תפוחי? )עץ',
  'ו?(?:נגזרותי|מוצרי)\\p{L}{1,2}|בכלל|לגמרי',
].join('|')
/** What people write before and after the food itself. "רגיש לקטוז" lacks a letter. */
export const AROUND = new RegExp(
  `^(?:${HARM}(?: \\S+){0,2}? ל-?(?!קטוז)|${HARM} |(?:${BEFORE}) )+|(?<=\\p{L}) (?:${AFTER})$`,
  'giu',
)

/** Whoever keeps kosher eats meat and milk, but not together. */
const TOGETHER =
  /(?<!\p{L})(?:ב?יחד|באותה ארוחה|בארוחה אחת|(?:בשר|עוף)\p{L}* עם חלב\p{L}*|חלב\p{L}* עם (?:בשר|עוף)\p{L}*)(?!\p{L})/u

/** "fish except tuna" */
export const EXCEPT = / ?(?:\(|,|-)? ?(?:חוץ מ|מלבד |למעט |פרט ל)-?/

const groupsByName = onFirstUse(
  () =>
    new Map(
      Object.entries(GROUPS)
        .flatMap(([key, { said }]) =>
          plain(said)
            .split(', ')
            .map((name) => [name, key] as const),
        )
        .toReversed(),
    ),
)

/** Returns the group that a word names, also with an article. */
function groupOf(word: string): string | undefined {
  const text = plain(word.split(EXCEPT)[0]!).toLowerCase().replace(AROUND, '')
  return groupsByName().get(text) ?? groupsByName().get(text.replace(/(?<!\S)ה(?=\S+$)/, ''))
}

/** What an excepted food only describes: "שניצל" in "שניצל עוף". */
const KINDS = `${MEAT_DISHES}|מרק|חזה|פילה|ירך`

/**
 * Takes excepted foods out of a dish, with the words that they describe: nothing is left of "דג טונה", and of "עוגת שקדים
 * ואגוזי מלך", the walnuts.
 */
function withoutExcepted(name: string, isExcepted: (name: string) => boolean, said: string): string {
  const words = name.split(' ')
  for (const length of [1, 2, 3])
    for (let at = 0; at + length <= words.length; at++)
      if (isExcepted(words.slice(at, at + length).join(' '))) words.splice(at, length, '§')
  const described = [plain(KINDS), anyOf(said)?.source].filter(Boolean).join('|')
  return words.join(' ').replace(new RegExp(`(?:(?:${described}) )*§`, 'gu'), '')
}

const tests = new Map<string, Test>()

/** Returns the test for an entry of the list. */
function testFor(entry: string): Test {
  const known = tests.get(entry)
  if (known) return known
  const [avoided = '', ...but] = wordOf(entry).split(EXCEPT)
  const key = groupOf(avoided)
  const test = key ? testOf(key) : testOfFood(plain(avoided).replace(AROUND, ''))
  // In "ביצים חוץ מחלבון ביצה", the exception names the same group.
  const excepted = but
    .flatMap((words) => words.split(AND))
    .map((word) => (groupOf(word) === key ? testOfFood(plain(word)) : testFor(word)))
  // Somebody has typed the word. In an expression, its brackets and stars would mean something else.
  const said = key ? GROUPS[key]!.said : avoided.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()
  const isExcepted = (name: string) => excepted.some((other) => other(name) === 'surely')
  const results = new Map<string, Held>()
  const remembered: Test = (written) => {
    const before = results.get(written)
    if (before !== undefined) return before
    const name = plain(written).toLowerCase()
    const held = test(but.length ? withoutExcepted(name, isExcepted, said) : name)
    results.set(written, held)
    return held
  }
  tests.set(entry, remembered)
  return remembered
}

/** Tells whether a food or dish holds any of the avoided foods. */
export function heldIn(name: string, avoided: readonly string[]): Held {
  const held = avoided.map((entry) => testFor(entry)(name))
  return held.find((how) => how === 'surely') ?? held.find((how) => how) ?? null
}

/** Nutrients, parts of the body, and words that only describe a food. */
const NO_FOOD =
  /^(?:חלבון|חלבונים|שומן|שומנים|פחמימ\p{L}*|סיב\p{L}*|קלורי\p{L}*|קל|קלה|קשה|קשים|רך|רכה|רזה|חזק|מלא|מלאה|לבן|לבנה|לבנים|לבנות|שמנה|שמנות|טבעי\p{L}*|טחו[ןנ]\p{L}*|פרוס\p{L}*|כדור\p{L}*|קרם|תערובת|מיני|טרי|טרייה|ביתי\p{L}*|בית|מים|אבק|אבקה|אבקת|אבקות|דיאט\p{L}*|עליי?ה|תוספ\p{L}*|ארוחות|עם|קר|קרה|יבש|יבשה|כתף|חזה|שוק|ירך|רגל|יד|גב|לב|צלעות|כנף|עין|עור)$/u

/** The foods by each word of their names. */
const foodsByRoot = onFirstUseFor((foods: Foods) => {
  const byRoot = new Map<string, string[][]>()
  for (const { name } of foods) {
    const roots = rootsOf(plain(name))
    for (const root of roots) byRoot.set(root, [...(byRoot.get(root) ?? []), roots])
  }
  return byRoot
})

/**
 * Returns the usual words for what somebody has written: "מוצרי חלב" is "חלב", "טבעונית" is "מוצרים מן החי", and "חלב, ביצים
 * ואגוזים" are three.
 */
export function usualWords(written: string): string[] {
  const text = written.trim()
  if (EXCEPT.test(text)) return [text]
  if (TOGETHER.test(text)) return []
  const key = groupOf(text)
  if (key) return [plainName(key)]
  const parts = text.split(AND).filter(Boolean)
  return parts.length > 1 ? parts.flatMap(usualWords) : [text.replace(AROUND, '') || text]
}

export const AND = new RegExp(
  `(?:\\s*[,/;+()]\\s*|\\s+(?:או|כולל|כמו)\\s+|\\s+(?=${VAV}))(?:${VAV}-?(?=\\p{L}{3}))?`,
  'u',
)

const plainName = (key: string): string => GROUPS[key]!.said.split(', ')[0]!

/**
 * Tells whether a word names a group of foods, or any food in the list. `isItself`: also not if it only describes one, as
 * "חום" in "אורז חום".
 */
export function namesFood(word: string, foods: Foods, isItself = false): boolean {
  if (groupOf(word)) return true
  const text = plain(word)
  if (text.length < 3 || NO_FOOD.test(text)) return false
  const [first, ...others] = rootsOf(text)
  const named = first === undefined ? [] : (foodsByRoot(foods).get(first) ?? [])
  return named.some(
    (all) =>
      others.every((root) => all.includes(root)) && (!isItself || all[0] === first || holdsAllergen(text)),
  )
}

/** Returns the avoided words that name nothing known, so the product can't find them in a menu. */
export const unknownWords = (avoid: readonly string[], foods: Foods): string[] =>
  avoid.map(wordOf).filter((word) => !namesFood(word, foods))

const ALLERGENS = ['nuts', 'peanuts', 'sesame', 'milk', 'lactose', 'eggs', 'fish', 'seafood', 'soy', 'gluten']

export const isAllergen = (word: string): boolean => ALLERGENS.includes(groupOf(word) ?? '')

const holdsAllergen = (name: string): boolean => heldIn(name, ALLERGENS.map(plainName)) === 'surely'

const allergenNames = onFirstUse(() =>
  ALLERGENS.map((key) => ({
    allergen: plainName(key),
    names: anyOf([GROUPS[key]!.said, GROUPS[key]!.blamed].filter(Boolean).join(', ')),
  })),
)

/** "אגוז מלך" and "דג סלמון" are one kind. */
const KIND_OF = /(?<!\p{L})(?:אגוזי?|דגי?) (?=\p{L})/gu

/** Returns the allergens that a text names: "בוטנים" for "חמאת בוטנים". "חלב סויה" holds soy, and no milk. */
export function allergensIn(text: string): string[] {
  const name = plain(text).toLowerCase().replace(KIND_OF, '')
  return allergenNames().flatMap(({ allergen, names }) =>
    isIn(names, name) && heldIn(name, [allergen]) === 'surely' ? allergen : [],
  )
}

/** Allergens whose foods are kinds of them, however they are prepared. A yoghurt or a bread says nothing about others. */
const KINDS_OF_ALLERGENS = ['אגוזים', 'שומשום', 'ביצים', 'דגים', 'סויה']

/** "קמח תירס" is nothing but corn. */
export const MADE_OF =
  /^(?:מרק|סלט|קמח|שמן|שמנים|רוטב|חלבון|מיץ|נקטר|רסק|ריבת|חמאת|ממרח|אבקת|גרגי?רי|משקה|חלב)(?!\p{L})/u

/**
 * Returns what causes an allergy that has this name. That is the allergen in it, or the food of which it is made: "קשיו" for
 * "אגוזי קשיו". Other groups, such as vegetables, cause none as a whole.
 */
export function causesOf(name: string, foods: Foods): string[] {
  if (groupOf(name)) return [name]
  const allergens = allergensIn(name)
  if (allergens.length) return allergens
  const isKnown = namesFood(name, foods) && !MADE_OF.test(name)
  if (isKnown && heldIn(name, KINDS_OF_ALLERGENS) !== 'surely') return [name]
  const isCause = (word: string): boolean =>
    groupOf(word)
      ? !isKnown && holdsAllergen(word)
      : heldIn(word, KINDS_OF_ALLERGENS) === 'surely' ||
        (!isKnown && !MADE_OF.test(word) && namesFood(word, foods, true))
  const food = name.split(' ').findLast((word) => isCause(word) && heldIn(name, [word]) === 'surely')
  return food ? usualWords(food) : [name]
}

/** Returns the allergen that a misspelt word means. Short words would resemble too many others. */
export function misspeltAllergen(word: string): string | undefined {
  const spelled = spelledWords(word)
  return ALLERGENS.flatMap((key) => GROUPS[key]!.said.split(', ')).find(
    (name) => /^[א-ת]{5,}$/.test(name) && areSameWords(spelledWords(name), spelled),
  )
}

const withParts = (key: string): string[] => [key, ...(GROUPS[key]!.all ?? []).flatMap(withParts)]

/** Tells whether somebody who avoids the one also avoids the other: "אגוזים" covers "בוטנים" and "שקדים". */
export function covers(avoided: string, other: string): boolean {
  const [key, part] = [groupOf(wordOf(avoided)), groupOf(wordOf(other))]
  // Milk without lactose is still milk, but those who are only "sensitive to milk" can drink it.
  if (key === 'lactose' && reasonIn(reasonOf(other)) !== REASONS.sensitivity) return part === key
  // Oats without gluten still harm somebody who is also allergic to oats.
  if (key === 'gluten' && reasonIn(reasonOf(other)) !== REASONS.celiac) return part === key
  if (key && part) return withParts(key).includes(part === 'lactose' ? 'milk' : part)
  return !part && heldIn(wordOf(other), [avoided]) === 'surely'
}
