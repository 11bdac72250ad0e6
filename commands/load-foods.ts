/**
 * `SB_SECRET=… npm run load-foods`: loads the national food table from the government's open data. The secret is the
 * running server's `ADMIN_DB_KEY`. The new foods go into a separate table until all have arrived, so searches find the
 * old ones during the load and after a failed one.
 */
import { randomUUID } from 'node:crypto'
import { connect } from '../backend/client/client.ts'
import { outsideOf } from '../backend/outside/outside.ts'
import { readSettings } from '../backend/settings.ts'
import { FIELDS, type NationalRecord, nationalFood } from '../domain/nutrition/national-foods.ts'

/** The table's id on the portal. */
const TABLE = 'c3cb0630-0650-46c1-a068-82d575c094b2'
/** The number of records per download request, and of rows per insert. */
const MANY = 1000

const key = process.env.SB_SECRET
if (!key) end('set SB_SECRET')
// Sets all secrets, so that `readSettings` neither reads nor creates any.
const settings = readSettings({ ...process.env, ADMIN_DB_KEY: key, PUBLISHABLE_KEY: '-', TOKEN_SECRET: '-' })

const foods = (await download()).flatMap((record) => nationalFood(record) ?? [])
if (!foods.length) end('no usable food came: the old ones stay')
console.log(`loaded ${await replace()} foods into food_reference`)

async function download(): Promise<NationalRecord[]> {
  const portal = outsideOf(settings)
  const records: NationalRecord[] = []
  for (let offset = 0; ; offset += MANY) {
    const page = await portal
      .openData({ resource_id: TABLE, limit: `${MANY}`, offset: `${offset}`, fields: FIELDS.join() })
      .then((answer) => (answer.ok ? answer.json() : null))
      .catch(() => null)
    const found: unknown = page?.success === true && page.result?.records
    if (!Array.isArray(found) || !Number.isInteger(page.result.total)) end(`CKAN fail at ${offset}`)
    records.push(...found)
    if (records.length >= page.result.total) return records
    if (!found.length) end(`CKAN fail at ${offset}`)
  }
}

async function replace(): Promise<number> {
  const sb = connect({ url: settings.siteUrl, key: key! })
  const load = randomUUID()
  const fail = async (text: string) => {
    await sb.from('food_reference_next').delete().eq('load', load)
    return end(text)
  }
  for (let first = 0; first < foods.length; first += MANY) {
    const rows = foods.slice(first, first + MANY).map((food) => ({ load, ...food }))
    const { error } = await sb.from('food_reference_next').insert(rows)
    if (error) await fail(`batch ${first} fail ${error.status}`)
  }
  const { data, error } = await sb.rpc('swap_food_reference', { p_load: load })
  return error ? fail(`swap fail ${error.status}`) : data!
}

function end(text: string): never {
  console.error(text)
  process.exit(1)
}
