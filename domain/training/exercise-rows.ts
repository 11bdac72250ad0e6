/** Converts records of the exercise file to rows of the platform's exercise table, in the terms of the owner's console. */
import { TRAINEE_EXERCISES } from './exercise-identity.ts'
import type { ExerciseFileRecord } from './exercise-library.ts'

/**
 * Builds one row by looking the record up twice: by exact name in `recordExercises`, which decides
 * the main group and `compound`, and by id in `equipmentAndLevel`. Those maps and `MUSCLES` are
 * constants initialised further down, so a call is possible only once this module has finished
 * loading.
 */
export function exerciseRow(record: ExerciseFileRecord) {
  // Keeps the order of `muscle_details`, which matters below: the first entry can decide the main
  // group, and the first one within that group gives the part.
  const muscles = record.muscle_details.map(({ name }) => MUSCLES[name] ?? [name])
  const recordGroup = recordExercises.get(record.name)
  // The group from the records board wins over the record's own first muscle. Without a board
  // group, `muscle_details` must have at least one entry, or this line throws.
  const muscle_group = recordGroup ?? muscles[0]![0]
  // With "חזה עליון" and "כתף קדמית" and no board group, the main group is "חזה", its part "חזה
  // עליון", and "כתפיים" is left as secondary.
  const others = muscles.map(([group]) => group).filter((group) => group !== muscle_group)
  // `sub_muscle_group` is null when no muscle belongs to the main group, as can happen with a
  // board group, or when the first that does has no part, such as "ארבע ראשי". An id missing from
  // `equipmentAndLevel` spreads undefined, so the row then lacks the `equipment` and `difficulty`
  // keys altogether instead of holding nulls.
  return {
    name: record.name,
    muscle_group,
    sub_muscle_group: muscles.find(([group]) => group === muscle_group)?.[1] ?? null,
    secondary_muscles: others.length ? others : null,
    ...equipmentAndLevel.get(record.id),
    video_url: record.video || null,
    description: record.cues,
    compound: !!recordGroup,
  }
}

/** Maps the file's muscles to the console's main group and part. Muscles missing here keep their name as the group. */
const MUSCLES: Readonly<Record<string, [group: string, part?: string]>> = {
  'ארבע ראשי': ['4 ראשי'],
  תאומים: ['עגל', 'תאומים'],
  מרחיקים: ['ישבן', 'גלוטס מדיוס'],
  'חזה עליון': ['חזה', 'חזה עליון'],
  'חזה מרכזי': ['חזה', 'חזה אמצעי'],
  'חזה תחתון': ['חזה', 'חזה תחתון'],
  'רחב גבי': ['גב', 'רוחב גב'],
  טרפזים: ['גב', 'טרפזים'],
  'גב תחתון': ['גב', 'גב תחתון'],
  'כתף קדמית': ['כתפיים', 'כתף קדמית'],
  'כתף צידית': ['כתפיים', 'כתף צידית'],
  'כתף אחורית': ['כתפיים', 'כתף אחורית'],
  'שרירי הבטן': ['ליבה'],
}

/** The exercises on the trainees' records board, with their group there. */
const recordExercises = new Map(
  Object.entries(TRAINEE_EXERCISES).flatMap(([group, names]) =>
    Object.keys(names).map((name) => [name, MUSCLES[group]?.[0] ?? group]),
  ),
)

/** Ids of the file's exercises, by equipment and difficulty. */
// biome-ignore format: lists of numbers
const KINDS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  'משקל גוף': {
    מתחיל: `30 41 57 65 66 67 70 78 81 82 87 89 91 94 95 108 118 137 138 139 158 1178 1187 1188 1216 1217
      1273 1314 1315 1318 1319 1320 1321 1325 1327 1329 1331 1332 1334 1335 1337 1338 1340 1342 1346
      1347 1350 3046 3048 4529`,
    ביניים: `53 55 62 71 88 99 107 140 141 154 163 1183 1186 1189 1214 1249 1265 1300 1323 1328 1330 1339
      1341 1351 1353`,
    מתקדם: '54 56 72 142 148 1185 1250 1298 1316 1345 1348 1349 1352',
  },
  'בר / מוט': {
    מתחיל: '97 103 149 167 1209 1210 1256 1264 1268 1277 1281 1309 1310',
    ביניים: `13 15 16 21 31 49 52 63 68 69 77 96 100 113 125 126 127 155 160 1192 1193 1199 1200 1206 1212
      1218 1225 1232 1234 1248 1259 1267 1282 1284 1294 1301 1306 1357`,
    מתקדם: '51 1247 3052 3053',
  },
  משקולות: {
    מתחיל: `25 28 34 40 58 61 93 101 102 109 114 119 122 123 129 132 136 156 159 166 1191 1211 1221 1227
      1235 1237 1238 1245 1246 1258 1260 1261 1266 1270 1271 1272 1275 1276 1287 1296 1303 1308 1336
      3054 4528 4530`,
    ביניים: `19 20 33 37 38 90 124 128 151 1220 1228 1229 1236 1252 1254 1283 1293 1302 1312 1322 1354 1355
      3051`,
    מתקדם: '1202',
  },
  כבל: {
    מתחיל: `35 42 43 44 74 106 111 117 130 131 133 134 150 152 153 157 161 165 1179 1180 1181 1195 1196 1205
      1208 1226 1233 1243 1244 1253 1257 1262 1263 1269 1274 1279 1280 1290 1291 1292 1299 1317 1326
      1333`,
    ביניים: '1224 1242 1288 1289 1295',
  },
  מכונה: {
    מתחיל: `14 17 18 22 23 24 26 27 29 39 45 46 47 48 86 104 105 116 120 135 162 164 1182 1197 1204 1213
      1222 1223 1231 1278 1297 1324 3047`,
    ביניים: '36 50 73 1215',
  },
  סמיט: {
    מתחיל: '32 92 110 115 121 1194 1207 1230',
    ביניים: '59 60',
  },
  'TRX / רצועות': {
    מתחיל: '79 83 84 85 144 145 146 1184 1198 1203 1219 1239 1241 1255 1285 1286 1305',
    ביניים: '75 143 147 1190 1304 1343 1344',
  },
  קטלבל: {
    ביניים: '76 80 1201 1251 1356',
    מתקדם: '1358 1359',
  },
  אחר: {
    מתחיל: '98 1311 1313 1360 1361 3049',
    ביניים: '1362',
  },
}

/**
 * Turns `KINDS` inside out, from lists of ids to one entry per id: 1202 gives "משקולות" with
 * "מתקדם", and 1362, listed under "אחר", gives null with "ביניים". Splitting at any white space
 * lets a list wrap over lines. Ids become numbers because a Map doesn't match "1202" with 1202. If
 * an id were listed twice, the later entry would win.
 */
const equipmentAndLevel = new Map(
  Object.entries(KINDS).flatMap(([equipment, levels]) =>
    Object.entries(levels).flatMap(([difficulty, ids]) =>
      ids
        .split(/\s+/)
        .map((id) => [Number(id), { equipment: equipment === 'אחר' ? null : equipment, difficulty }]),
    ),
  ),
)
