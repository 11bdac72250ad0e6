/**
 * Knows which foods and dishes hold what a trainee doesn't eat: walnuts and marzipan for "אגוזים", cottage cheese for
 * "חלב", honey for "טבעוני". Any other word, such as "קוטג'", stands for the foods that it names.
 */
import { onFirstUse, onFirstUseFor } from '../on-first-use.ts'
import { isFruit, isVegetable } from './food-category.ts'
import { foodItself, normalFoodName } from './food-names.ts'
import type { Foods } from './foods.ts'

/**
 * The foods behind a word. In these lists, a star stands for any ending, and prefixes such as "with" needn't be listed.
 */
interface Group {
  /** The words that mean this group when somebody doesn't eat them. Pages show the first one. */
  said: string
  foods?: string
  /** Names that look like these foods, but aren't. */
  others?: string
  /** Dishes that often hold these foods, but not always. */
  unsure?: string
  /** Words that promise a dish without these foods, such as "vegan". */
  free?: string
  /** Other groups that belong to this one. */
  all?: readonly string[]
  is?: (name: string) => boolean
}

const PLANTS =
  'סויה|שקד\\S*|אורז|שיבולת\\S*|קוקוס|קשיו|אגוז\\S*|בוטנים|פיסטוק\\S*|קקאו|אפונה|המפ|זרעי\\S*|גרעיני\\S*|חמניות|חומוס|עדשים|טופו'
const VEGAN = 'טבעוני*, צמחי, צמחית, צמחיים, צמחיות, צמחוני*, מהצומח, מן הצומח, על בסיס צמחי, vegan'
const BAKED =
  'עוגה, עוגת, עוגות, עוגי*, מאפה, מאפי*, מאפין, מאפינס, בראוני*, פנקייק*, ופל, ופלים, ופלי, קרואסון*, בורקס*'
const SNACKS = 'חטיף, חטיפי, חטיפים, שוקולד, גלידה, גלידת'

const GROUPS: Readonly<Record<string, Group>> = {
  nuts: {
    said: 'אגוזים, אגוז, אגוזי עץ, פיצוחים, nuts, nut',
    all: ['peanuts'],
    foods:
      'אגוז*, שקד, שקדי, שקדים, קשיו, קאשיו, פיסטוק*, פקאן*, לוז, מקדמיה, צנובר*, ערמון, ערמונים, מרציפן, נוגט, נוטלה, פרלין, פרלינים, בקלאווה, פסטו, וולדורף, פררו, קינדר בואנו, דוקה, פיצוחים, almond*, cashew*, walnut*, pistachio*, hazelnut*, pecan*, nuts',
    others: 'אגוז* מוסקט, אגוז* קוקוס, שקדי מרק, שקדים לבנים למרק',
    unsure: `גרנולה, מוזלי, טרייל, ${BAKED}, ${SNACKS}, ממרח שוקולד, קינוח*, חלווה, לחם זרעים, לחם דגנים, כדורי אנרגיה, כדורי תמרים`,
  },
  peanuts: {
    said: 'בוטנים, בוטן, peanut, peanuts',
    foods: 'בוטן, בוטני, בוטנים, במבה, סניקרס, פאד תאי, סאטה, סאטיי, סאטאי, peanut*, pb2',
    unsure: `אגוזים, גרנולה, מוזלי, ${SNACKS}, נוגט, פיצוחים, ${BAKED}, כדורי אנרגיה`,
  },
  sesame: {
    said: 'שומשום, שומשומים, סומסום, טחינה, sesame',
    foods:
      'שומשום, סומסום, טחינה, טחינת, חלווה, חומוס, מסבחה, משוואשה, זעתר, דוקה, באבא גנוש, בבא גנוש, סביח, בייגלה ירושלמי, tahini, sesame',
    others:
      'גרגירי חומוס, גרגרי חומוס, גרגירי החומוס, חומוס מבושל, חומוס יבש, חומוס קלוי, חומוס לפני בישול, קמח חומוס, פסטת חומוס, פסטה מחומוס, חביתת חומוס, סמבוסק חומוס',
    unsure:
      'פלאפל, שווארמה, סושי, מוקפץ*, לחמניי*, לחמניה, לחמניות, בייגל*, קרקר*, גרנולה, לחם זרעים, לחם חמישה זרעים, לחם דגנים, גריסיני, חלה',
  },
  milk: {
    said: 'חלב, חלבי, מוצרי חלב, מוצר חלב, חלב פרה, חלבון חלב, חלבוני חלב, חלב ומוצריו, קזאין, dairy, milk',
    all: ['cheese'],
    foods:
      'חלב, חלבי, חלבית, חלביים, חלביות, יוגורט*, שמנת, חמאה, חמאת, גהי, קפיר, אשל, לבן 1.5%, לבן 3%, איירן, מעדן, מעדני, מעדנים, ויי, וואי, קזאין, whey, casein, אבקת חלבון, חלבון מי*, שייק חלבון, משקה חלבון, פודינג*, גלידה, גלידת, גלידות, שלגון*, טילון, שוקו, מילקשייק, מלבי, סחלב, קפוצינו, לאטה, הפוך, אייס קפה, קצפת, בשמל, טירמיסו, אלפרדו, קרמבו, חטיף חלבון, חטיפי חלבון, פיצה, לזניה, סלט קיסר, סלט יווני, רביולי, קרם ברולה, פרוטאין, סקופ* חלבון, יופלה, דנונה, מילקי, דני, גמדים, אקטימל, (?<=^)לבנה, milk, yogurt*, butter',
    others: `(חלב|יוגורט|שמנת|מעדן|חמאת|גלידת|קרם|פודינג|משקה|אבקת חלבון|חלבון|שייק חלבון) (מ|מ?חלב )?(${PLANTS}|ביצה|ביצים|קולגן), גלידת סורבה, גלידת פרווה, ארטיק, חלב אם, תירס גמדי, לזניה בשרית, (peanut|almond|cashew|nut) butter, (soy|almond|oat|rice|coconut) (milk|yogurt)`,
    free: `${VEGAN}, פרווה, סורבה`,
    unsure: `${BAKED}, ${SNACKS}, פירה, לחמניות חלב, רוטב רוזה, רוטב פטריות, רוטב שום, מרק כתום, מרק קרם, קרם, קיש, פשטידה, פשטידת, ניוקי, בלינצס, גרנולה, קינוח*, אבקת שוקו, חלבה, חלווה`,
  },
  lactose: {
    said: 'לקטוז, lactose',
    all: ['milk'],
    free: 'דל לקטוז, דלת לקטוז, מופחת לקטוז',
  },
  cheese: {
    said: 'גבינות, גבינה, גבינת',
    foods:
      "גבינה, גבינת, גבינות, קוטג', קוטג, מוצרלה, מוצארלה, פרמזן, פטה, בולגרית, צפתית, חלומי, ריקוטה, לאבנה, לבנה 5%, לבנה 3%, לבנה 9%, מסקרפונה, צדר, גאודה, קממבר, ברי, רוקפור, פקורינו, קשקבל, עמק 9%, עמק 28%, פסטו, פיצה, קלצונה, סלט יווני, גבינצ, נפוליאון, סימפוניה, פילדלפיה, cheese",
    others: `(גבינה|גבינת) (${PLANTS}), גוגי ברי`,
    free: VEGAN,
    unsure: 'בורקס*, פשטידה, פשטידת, קיש, לזניה, רביולי, טוסט, סלט קיסר, פסטה ברוטב',
  },
  eggs: {
    said: 'ביצים, ביצה, ביצי, חלבון ביצה, חלבוני ביצה, egg, eggs',
    foods:
      'egg, eggs, חביתי*, ביצה, ביצת, ביצים, ביצי, ביציה, חביתה, חביתת, חביתות, חלמון, חלמונים, חלבונים, חלבון ביצה, אומלט, שקשוקה, מקושקשת, מיונז, איולי, מרנג, פרנץ טוסט, קיש, פשטידה, פשטידת, פריטטה, סלט קיסר, רוטב קיסר, רוטב טרטר, קולסלאו, אלף האיים, סביח, קרמבו, קרם ברולה, קרבונרה, אגרול ביצה',
    others: 'ביצי דגים, ביצת שוקולד, ביצי שוקולד, חביתת חומוס',
    free: `${VEGAN}, תחליף ביצה, תחליף ביצים`,
    unsure: `${BAKED}, שניצל*, קציצה, קציצות, קציצת, לביבה, לביבות, לביבת, אטריות, פסטה טרייה, ניוקי, סלט טונה, סלט תפוחי אדמה, נאגטס, גלידה, גלידת, חלה, בלינצס, אורז מוקפץ, מלאווח, רביולי, כרוב קנוי, קינוח*, מוסקה, קרפ`,
  },
  fish: {
    said: 'דגים, דג, fish',
    all: ['seafood'],
    foods:
      'דג, דגי, דגים, סלמון, טונה, אמנון, מושט, טילפיה, דניס, לברק, בקלה, קוד, מקרל, סרדין, סרדינים, הרינג, מטיאס, אנשובי, נסיכת הנילוס, נסיכה, פורל, קרפיון, בורי, מוסר ים, לוקוס, סול, ברבוניה, פרידה, הליבוט, אינטיאס, טרוטה, גפילטע, חריימה, סורימי, פיש, איקרה, קוויאר, סשימי, סושי, סביצה, לקס, גרבלקס, מרלוזה, פילה מדג, רוטב דגים, אומגה 3 דגים, salmon, tuna',
    others: 'סושי (אבוקדו|ירקות|צמחוני|טבעוני|טופו|בטטה|מלפפון), מלח גס, קוד פתוח',
    free: VEGAN,
    unsure:
      'סלט קיסר, רוטב קיסר, רוטב ווסטר*, פאד תאי, פוקה, כמוסות אומגה, אומגה 3, פאייה, שניצל ים, קציצות ים',
  },
  seafood: {
    said: 'פירות ים, מאכלי ים, שרימפס, שרימפסים, shellfish',
    foods:
      'פירות ים, מאכלי ים, שרימפס*, חסילון, חסילונים, לובסטר, סרטן, סרטנים, קלמרי, דיונון, תמנון, מולים, צדפה, צדפות, סקאלופ*',
    others: 'סרטן השד',
    unsure: 'פאייה, סושי',
    free: VEGAN,
  },
  raw: {
    said: 'דג נא, דגים נאים, דג חי, דגים חיים, דג לא מבושל, דגים לא מבושלים, דגים נא, דגה נאה, sushi, raw fish',
    foods:
      '(דג|דגים|סלמון|טונה|דניס|לברק|אינטיאס|פילה \\S+) (נא|נאה|נאים|חי|חיים), סושי, סשימי, ניגירי, מאקי, פוקה, סביצה, קרפציו דג, קרפציו סלמון, קרפציו טונה, טרטר (דג|דגים|סלמון|טונה), טטאקי, גרבלקס, לקס, (סלמון|דג|דגים|טונה|פורל|מקרל|בקלה)( \\S+)? (מעושן|מעושנת|מעושנים|כבוש|כבושים|מלוח|מלוחים|מיובש), הרינג, מטיאס, איקרה, קוויאר, ממרח סלמון',
    others: 'סושי (אבוקדו|ירקות|צמחוני|טבעוני|טופו|בטטה|מלפפון)',
    free: VEGAN,
  },
  soy: {
    said: 'סויה, פולי סויה, soy, soya',
    foods:
      'סויה, טופו, טמפה, אדממה, מיסו, נאטו, טריאקי, טריאקי, המבורגר צמחי, בורגר צמחי, שניצל צמחי, טחון צמחי, נקניקיות צמחיות, קציצות צמחיות, נקניקיות טבעוניות, המבורגר טבעוני, בורגר טבעוני, שניצל טבעוני, ביונד*, אימפוסיבל, tofu',
    unsure:
      'סושי, מוקפץ*, נודלס, סייטן, פאד תאי, תחליף בשר, תחליפי בשר, (יוגורט|מעדן|גבינה|משקה|חלבון|אבקת חלבון) (טבעוני|טבעונית|צמחי|צמחית), חטיף חלבון, חטיפי חלבון, רוטב אסייתי, שוקולד, מרגרינה, פוקה, שניצל תירס',
  },
  gluten: {
    said: 'גלוטן, חיטה, קמח, קמח חיטה, צליאק, gluten, wheat',
    all: ['bread'],
    foods:
      'ויטביקס, שיבולת, פתיבר, פתית, באן, גריסי פנינה, גלוטן, חיטה, שעורה, שיפון, כוסמין, בורגול, קוסקוס, סולת, פתיתים, פתיתי אפייה, פריקה, פריקי, גריסים, סובין, סייטן, קמח, פסטה, פסטת, ספגטי, פנה, פוזילי, לינגוויני, פטוצ׳יני, מקרוני, לזניה, ניוקי, רביולי, טורטליני, אטריות, נודלס, ראמן, אודון, קורנפלקס, ברנפלקס, גרנולה, מוזלי, שיבולת שועל, קוואקר, דייסת שיבולת, קרקר, קרקרים, מצה, מצות, קמח מצה, גריסיני, בייגלה, קרוטונים, פירורי לחם, שקדי מרק, פתי בר, ביסקוויט*, פיצה, קלצונה, טבולה, קובה, קוסקוס, אגרול, סמבוסק, בלינצס, קרפ, קרפים, מלאווח, ג׳חנון, לחוח, קובנה, בצק, פילו, בירה, מאלט, לתת, רוטב סויה, טריאקי, שניצל, נאגטס, פריכיות (חיטה|כוסמין|שיפון), כריות נוגט, עוגה, עוגת, עוגות, עוגי*, מאפה, מאפי*, מאפין, מאפינס, בראוני*, פנקייק*, ופל, ופלים, ופלי, קרואסון*, בורקס*, סופגני*, רוגלך, חמין',
    others:
      'קמח (אורז|תירס|חומוס|שקדים|טפיוקה|כוסמת|קוקוס|קינואה|תפוחי אדמה|חרובים|טף|עדשים|סויה), (פתיתי|פסטת|אטריות|קרקר|קרקרים|פצפוצי|פתיתים|טורטיה|טורטייה|לחם) (מ?אורז|מ?תירס|קונג.?ק|עדשים|חומוס|כוסמת|שקדים|קוקוס|טף), פסטה (מ?עדשים|מ?חומוס|מ?אורז|מ?תירס|מאורז|מתירס), אטריות שעועית, פתיתי (פירה|סויה|קוקוס|שקדים|צילי|אורז), גריסי (תירס|כוסמת), פרמזן בפתיתים, טורטיה תירס, נודלס אורז, טאקו תירס, אורז תפוח, סובין אורז, לפסטה, לקוסקוס, לטוסט',
    free: 'gluten free, gluten-free, ללא גלוטן, לפסח',
    unsure:
      'קציצה, קציצות, קציצת, קבב, המבורגר, נקניק, נקניקיה, נקניקיות, פלאפל, שווארמה, סושי, מוקפץ*, חטיף, חטיפי, חטיפים, רוטב, רטבים, מרק, פשטידה, פשטידת, קיש, לביבות, לביבה, שוקולד, גלידה, גלידת, מגדרה, ממולא*, דגני בוקר, דגנים, כדורי שוקולד, טבעות, פצפוצי*, מעורב, סוכריות, טורטיה, טורטייה, טאקו',
  },
  bread: {
    said: 'לחם, לחמים, bread',
    foods:
      'לחם, לחמי, לחמים, לחמניה, לחמניית, לחמנית, לחמניות, פיתה, פיתות, לאפה, חלה, חלות, בגט, באגט, גבטה, ציאבטה, פוקאצה, טוסט, טוסטים, בייגל, כריך, כריכים, סנדוויץ, סנדוויץ׳, קרוסטיני, ברוסקטה',
    others: 'פירורי לחם, לטוסט, עוגיות סנדוויץ',
  },
  meat: {
    said: 'בשר, בשרי, בשרים, meat',
    all: ['beef', 'chicken'],
    foods:
      'בשר, בשרי, בשרית, הודו, ברווז, אווז, נקניק*, סלמי, פסטרמה, קבנוס, קורקבן, קורקבנים, קורקבני, כבד, לבבות, לשון, שניצל*, שווארמה, מעורב ירושלמי, בולונז, גולש, צלי, חמין, בייקון, חזיר, פרושוטו, ארנבת, צבי, קבב, המבורגר, בורגר, קציצה, קציצות, קציצת, סטייק, נאגטס, מרגז, חמוסטה, שיפוד, שיפודי, שיפודים',
    others:
      'לבבות דקל, מסטיק, לחמניי?ה להמבורגר, (סטייק|קציצה|קציצות|קציצת|שניצל|נאגטס|המבורגר|בורגר|קבב|שיפודי|שיפוד|נקניקיות) (מ?)(דג|דגים|סלמון|טונה|תירס|עדשים|ירק|ירקות|פטריות|טופו|כרובית|חציל|סויה|קינואה|חומוס|שעועית|כרישה|תרד|דלעת|גבינה|אנשובי|נסיכה|בטטה|סייטן), חלב כבשים, (גבינת|יוגורט|חלב) (כבשים|עיזים), אגוז הודו, גוזלמה, קציצות תפוחי אדמה',
    free: VEGAN,
    unsure:
      'מרק, קובה, ממולא*, לזניה, מוסקה, פשטידה, פיצה, ג׳לטין, גלטין, גלי, סוכריות גומי, מרשמלו, מגדרה, סמבוסק, מקלובה',
  },
  beef: {
    said: 'בשר אדום, בקר, בשר בקר, beef',
    foods:
      'בקר, עגל, כבש, טלה, אנטריקוט, סינטה, שייטל, אסאדו, פילה בקר, רוסטביף, אווזית, גולש, בולונז, צלעות, סטייק, המבורגר, קבב, מרגז, בשר טחון, פיקניה, אסאדו, אונטריב',
    others:
      '(סטייק|המבורגר|קבב|גולש|בולונז|שווארמה|צלעות) (מ?)(עוף|הודו|פרגית|פרגיות|דג|דגים|סלמון|טונה|טופו|תירס|עדשים|ירק|ירקות|פטריות|כרובית|חציל|סויה|סייטן), חלב כבשים, (גבינת|יוגורט|חלב) כבשים',
    free: VEGAN,
    unsure:
      'קציצה, קציצות, קציצת, קובה, ממולא*, לזניה, מוסקה, חמין, נקניק*, שווארמה, שיפוד, שיפודי, שיפודים, בורגר',
  },
  chicken: {
    said: 'עוף, עופות, chicken',
    foods: 'עוף, פרגית, פרגיות, כנפיים, כרעיים, כרעי, שוקיים, פולקע',
    free: VEGAN,
    unsure: 'שניצל, שניצלים, נאגטס, שווארמה, מעורב ירושלמי, נקניקיות, קציצות, שיפודים, מרק צח',
  },
  honey: { said: 'דבש, honey', foods: 'דבש, דבשה', free: 'טבעוני*', others: 'מלון דבש' },
  vegetarian: {
    said: 'בשר ודגים, צמחוני, צמחונית, צמחוניים, צמחונות, תזונה צמחונית, vegetarian',
    all: ['meat', 'fish'],
  },
  vegan: {
    said: 'מוצרים מן החי, טבעוני, טבעונית, טבעוניים, טבעונות, תזונה טבעונית, מוצרים מהחי, מן החי, vegan',
    foods: 'קולגן, גלטין',
    all: ['meat', 'fish', 'milk', 'eggs', 'honey'],
  },
  legumes: {
    said: 'קטניות, קטנית, legumes',
    foods:
      'קטניות, עדשים, חומוס, שעועית, אפונה, פול, פולי, סויה, טופו, טמפה, אדממה, לוביה, תורמוס, פלאפל, מגדרה, מסבחה, בוטנים, חמין',
    others: 'שעועית ירוקה, אפונת שלג, חלבון אפונה, רוטב סויה',
  },
  fava: { said: 'פול, g6pd, פאביזם', foods: 'פול, פולים', others: 'פול ירוק סויה', unsure: 'פלאפל' },
  fruit: { said: 'פירות, פרי, fruit', is: isFruit },
  vegetables: { said: 'ירקות, ירק, vegetables', is: isVegetable },
}

/** Whether a dish holds something: certainly, or often. Null: not that one could tell by its name. */
export type Held = 'surely' | 'maybe' | null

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
        `(?<![\\p{L}\\d])${PREFIX}(?:${plain(list)
          .split(/, (?![^(]*\))/)
          .map((entry) => entry.replace(/ן\*/g, '[ןנ]*').replace(/(?<=[א-תa-z\]])\*/g, '\\p{L}*'))
          .join('|')})(?!\\p{L})`,
        'gu',
      )
    : null

/** "without", "free of", and what the dish doesn't have: "ללא גלוטן", "בלי תוספת סוכר", "ללא חלב וביצים". */
const WITHOUT = /(?<!\p{L})(?:בלי|ללא|נטול\p{L}*|לא מכיל\p{L}*) (?:תוספת )?([^\s,()]+(?: ו[^\s,()]+)*)/gu

const isIn = (words: RegExp | null, text: string): boolean => !!words && text.search(words) >= 0

function testOf(key: string): Test {
  const { said, foods, others, unsure, free, all = [], is } = GROUPS[key]!
  const [names, sure, notThese, dishes, promised] = [said, foods, others, unsure, free].map(anyOf) as [
    RegExp,
    ...(RegExp | null)[],
  ]
  const parts = all.map(testOf)
  return (name) => {
    const promises = [...name.matchAll(WITHOUT)].map(([, what]) => what!).join(' ')
    if (isIn(promised!, name) || isIn(names, promises)) return null
    const left = name.replace(WITHOUT, ' ').replace(notThese ?? /$^/, ' ')
    if (isIn(sure!, left) || is?.(left)) return 'surely'
    const held = parts.map((part) => part(left))
    if (held.includes('surely')) return 'surely'
    return held.includes('maybe') || isIn(dishes!, left) ? 'maybe' : null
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

/** What people write before and after the food itself. */
const AROUND =
  /^(?:(?:(?:אלרגי\p{L}*|רגיש\p{L}*|אי סבילות)(?: \S+){0,2}?(?= ל)|אלרגי\p{L}*|רגיש\p{L}*|בלי|ללא|נטול\p{L}*|לא אוכל\p{L}*|לא|כל סוגי|כל|סוגי|תזונה|תפריט|דיאטה) )+ל?|(?<=\p{L}) (?:למיניהם|מכל סוג|וכדומה|ונגזרותיו|ומוצריו|בכלל)$/gu

/** "fish except tuna" */
const EXCEPT = / ?(?:\(|,|-)? ?(?:חוץ מ|מלבד |למעט |פרט ל)-?/

const groups = onFirstUse(() =>
  Object.entries(GROUPS).map(([key, { said }]) => ({ key, said: plain(said).split(', ') })),
)

/** Finds the group that a word names. */
function groupOf(word: string): string | undefined {
  const text = plain(word.split(EXCEPT)[0]!).toLowerCase().replace(AROUND, '')
  return groups().find(({ said }) => said.includes(text))?.key
}

const tests = new Map<string, Test>()

function testFor(word: string): Test {
  const known = tests.get(word)
  if (known) return known
  const [avoided = '', ...but] = word.split(EXCEPT)
  const key = groupOf(avoided)
  const test = key ? testOf(key) : testOfFood(plain(avoided).replace(AROUND, ''))
  const excepted = but.flatMap(usualWords).map(testFor)
  const results = new Map<string, Held>()
  const remembered: Test = (written) => {
    const before = results.get(written)
    if (before !== undefined) return before
    const held = excepted.some((other) => other(written)) ? null : test(plain(written).toLowerCase())
    results.set(written, held)
    return held
  }
  tests.set(word, remembered)
  return remembered
}

/** Tells whether a food or dish holds any of the avoided foods. */
export function heldIn(name: string, avoided: readonly string[]): Held {
  const held = avoided.map((word) => testFor(word)(name))
  return held.find((how) => how === 'surely') ?? held.find((how) => how) ?? null
}

/** Nutrients, parts of the body, and words that only describe a food. */
const NO_FOOD =
  /^(?:חלבון|חלבונים|שומן|שומנים|פחמימ\p{L}*|סיב\p{L}*|קלורי\p{L}*|קל|קלה|קשה|קשים|רך|רכה|רזה|חזק|מלא|מלאה|לבן|לבנה|טרי|טרייה|ביתי\p{L}*|בית|מים|אבקה|אבקת|עם|קר|קרה|יבש|יבשה|כתף|חזה|שוק|ירך|רגל|יד|גב|לב|צלעות|כנף|עין|עור)$/u

const rootsIn = onFirstUseFor((foods: Foods) => foods.map(({ name }) => rootsOf(plain(name))))

/** Tells whether a word is the name of a group of foods. */
export const namesGroup = (word: string): boolean => !!groupOf(word)

/**
 * Returns the usual words for what somebody has written: "אלרגיה לבוטן" is "בוטנים", "טבעונית" is "מוצרים מן החי", and
 * "חלב, ביצים ואגוזים" are three.
 */
export function usualWords(written: string): string[] {
  const text = written.trim()
  if (EXCEPT.test(text)) return [text]
  const key = groupOf(text) ?? groupOf(text.replace(/(?<!\S)ה(?=\S+$)/, ''))
  if (key) return [plainName(key)]
  const parts = text.split(AND).filter(Boolean)
  return parts.length > 1 ? parts.flatMap(usualWords) : [text.replace(AROUND, '') || text]
}

/** Some words begin with the letter that means "and": vanilla, whey, wafers and others. */
const AND =
  /(?:\s*[,/;+()]\s*|\s+או\s+|\s+(?=ו(?!ניל|יי|ופל|פל|יניגרט|ודקה|יסקי)))(?:ו-?(?!ניל|יי|ופל|פל|יניגרט|ודקה|יסקי)(?=\p{L}{3}))?/u

const plainName = (key: string): string => GROUPS[key]!.said.split(', ')[0]!

/** Tells whether a word names any food in the list. */
export function namesFood(word: string, foods: Foods): boolean {
  const text = plain(word)
  if (text.length < 3 || NO_FOOD.test(text)) return false
  const roots = rootsOf(text)
  return roots.length > 0 && rootsIn(foods).some((all) => roots.every((root) => all.includes(root)))
}

const ALLERGENS = new Set([
  'nuts',
  'peanuts',
  'sesame',
  'milk',
  'lactose',
  'eggs',
  'fish',
  'seafood',
  'soy',
  'gluten',
])
const DIETS = new Set(['vegan', 'vegetarian'])

export const isAllergen = (word: string): boolean => ALLERGENS.has(groupOf(word) ?? '')
export const isDiet = (word: string): boolean => DIETS.has(groupOf(word) ?? '')

const withParts = (key: string): string[] => [key, ...(GROUPS[key]!.all ?? []).flatMap(withParts)]

/** Tells whether whoever avoids the one also avoids the other: "אגוזים" covers "בוטנים" and "שקדים". */
export function covers(avoided: string, other: string): boolean {
  const [key, part] = [groupOf(avoided), groupOf(other)]
  if (key && part) return withParts(key).includes(part)
  return !part && heldIn(other, [avoided]) === 'surely'
}

/** Tells whether a text speaks of an avoided food by its own name, and not only of a food behind it. */
export function speaksOf(text: string, avoided: string): boolean {
  const key = groupOf(avoided)
  return key ? isIn(anyOf(GROUPS[key]!.said), plain(text).toLowerCase()) : heldIn(text, [avoided]) !== null
}
