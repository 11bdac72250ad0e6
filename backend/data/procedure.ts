/** Turns a procedure call into a SQL statement. Arguments go by name, and omitted ones get their defaults. */
import { noSuchProcedure } from '../refusal.ts'
import { type Names, type Procedure, quoted } from './catalogue.ts'
import { asJsonText, type Statement } from './statement.ts'

/** Time limits of procedures that may take longer than others. An address can have years of rows to move. */
const TIME_LIMITS: Record<string, string> = { rename_client_email: '20s' }

export function call({ procedures }: Names, name: string, given: object): Statement {
  const sent = Object.keys(given)
  const procedure = procedures.find((one) => one.name === name && takes(one, sent))
  if (!procedure) throw noSuchProcedure(name)
  const taken = procedure.arguments.filter(({ name }) => name && Object.hasOwn(given, name))
  const passed = taken.map(({ name }) => `${quoted(name)} => given.${quoted(name)}`)
  const from = `public.${quoted(procedure.name)}(${passed.join()}) r`
  const shape = taken.map(({ name, type }) => `${quoted(name)} ${type}`)
  return {
    text: `select ${answer(procedure)} from ${
      taken.length ? `json_to_record($1::text::json) given (${shape.join()}), ${from}` : from
    }`,
    values: taken.length ? [asJsonText(given)] : [],
    timeLimit: TIME_LIMITS[procedure.name],
  }
}

/** Whether the procedure has all of the sent arguments, and a default for every other one. */
const takes = ({ arguments: known }: Procedure, sent: string[]) =>
  sent.every((name) => known.some((argument) => argument.name === name)) &&
  known.every(({ name, isOptional }) => isOptional || sent.includes(name))

/** Returns the SQL for the result as JSON. A record whose values are all null becomes `null`. */
function answer({ result, isList }: Procedure): string {
  if (result === 'void') return `'null'::json`
  return isList ? `coalesce(json_agg(r), '[]')` : `case when r is null then 'null' else to_json(r) end`
}
