/** Turns the call of a procedure into a statement: arguments by name, defaults for those left out. */
import { type Names, type Procedure, quoted } from './catalogue.ts'
import type { Statement } from './statement.ts'

/** The one that takes these arguments and needs no other. */
export function procedureFor(names: Names, name: string, sent: string[]): Procedure | undefined {
  return names.procedures.find(
    (procedure) =>
      procedure.name === name &&
      sent.every((one) => procedure.arguments.some((argument) => argument.name === one)) &&
      procedure.arguments.every((argument) => argument.isOptional || sent.includes(argument.name)),
  )
}

export function call(procedure: Procedure, given: object): Statement {
  const taken = procedure.arguments.filter(({ name }) => name && Object.hasOwn(given, name))
  const passed = taken.map(({ name }) => `${quoted(name)} => given.${quoted(name)}`)
  const from = `public.${quoted(procedure.name)}(${passed.join()}) r`
  const shape = taken.map(({ name, type }) => `${quoted(name)} ${type}`)
  return {
    text: `select ${answer(procedure)} from ${
      taken.length ? `json_to_record($1::text::json) given (${shape.join()}), ${from}` : from
    }`,
    values: taken.length ? [JSON.stringify(given)] : [],
  }
}

/** Lists as lists, a scalar bare, a record as a record; a record without any value is none. */
function answer({ result, isList }: Procedure): string {
  if (result === 'void') return `'null'::json`
  return isList ? `coalesce(json_agg(r), '[]')` : `case when r is null then 'null' else to_json(r) end`
}
