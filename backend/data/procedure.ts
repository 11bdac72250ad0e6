/** Turns the call of a procedure into a statement: arguments by name, defaults for those left out. */
import { type Names, type Procedure, quoted } from './catalogue.ts'
import { noSuchProcedure } from './refusal.ts'
import { asJsonText, type Statement } from './statement.ts'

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
  }
}

/** All of these arguments, and no other that has no default. */
const takes = ({ arguments: known }: Procedure, sent: string[]) =>
  sent.every((name) => known.some((argument) => argument.name === name)) &&
  known.every(({ name, isOptional }) => isOptional || sent.includes(name))

/** Lists as lists, a scalar bare, a record as a record; a record without any value is none. */
function answer({ result, isList }: Procedure): string {
  if (result === 'void') return `'null'::json`
  return isList ? `coalesce(json_agg(r), '[]')` : `case when r is null then 'null' else to_json(r) end`
}
