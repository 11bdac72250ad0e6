/** Generates TypeScript types for the database's tables and procedures, so that a renamed column breaks the build. */
import type { Names, Procedure, Table } from './catalogue.ts'

const HEAD =
  '/** Written by `npm run types` from the migrated database. Change the migrations, not this file. */'

export const amountsOf = (amounts: object): string =>
  `${HEAD}\nexport const amounts = ${JSON.stringify(amounts)} as const\n`

export function typesOf({ tables, procedures }: Names): string {
  return `${HEAD}

/** \`needed\` are the columns that a new row can't do without. */
export interface Tables {
${[...tables.values()].map(tableType).join('\n')}
}

export interface Procedures {
${callable(procedures)
  .map((procedure) => procedureType(procedure, tables))
  .join('\n')}
}
`
}

function tableType({ name, columns }: Table): string {
  const all = [...columns.values()]
  const needed = all.filter(({ notNull, hasDefault }) => notNull && !hasDefault)
  const row = all.map(
    ({ name, type, notNull }) =>
      `      ${key(name)}: ${notNull ? typeScriptType(type) : orNull(typeScriptType(type))}`,
  )
  return `  ${key(name)}: {
    row: {
${row.join('\n')}
    }
    needed: ${needed.map(({ name }) => `'${name}'`).join(' | ') || 'never'}
  }`
}

/** Omits procedures with unnamed arguments. Of several with the same name, only the first gets a type. */
const callable = (procedures: Procedure[]) =>
  procedures.filter(
    ({ name, arguments: taken }, index) =>
      taken.every((argument) => argument.name) &&
      procedures.findIndex((other) => other.name === name) === index,
  )

function procedureType({ name, arguments: taken, ...result }: Procedure, tables: Names['tables']): string {
  const args = taken.map(
    ({ name, type, isOptional }) => `${key(name)}${isOptional ? '?' : ''}: ${orNull(typeScriptType(type))}`,
  )
  return `  ${key(name)}: {
    args: ${args.length ? `{ ${args.join('; ')} }` : 'object'}
    result: ${resultType(result, tables)}
  }`
}

function resultType(
  { result, columns, isList }: Omit<Procedure, 'name' | 'arguments'>,
  tables: Names['tables'],
) {
  if (result === 'void') return 'null'
  const one = columns.length
    ? `{ ${columns.map(({ name, type }) => `${key(name)}: ${orNull(rowOrPlain(type, tables))}`).join('; ')} }`
    : rowOrPlain(result, tables)
  return isList ? `(${one})[]` : orNull(one)
}

/** Returns the row type if the type is a table's name, else the plain type. */
function rowOrPlain(type: string, tables: Names['tables']): string {
  const one = type.replace(/\[\]$/, '')
  return tables.has(one) ? `Tables['${one}']['row']${type.slice(one.length)}` : typeScriptType(type)
}

const numbers = /^(smallint|integer|bigint|numeric|real|double precision)$/

function typeScriptType(type: string): string {
  if (type.endsWith('[]')) return `${typeScriptType(type.slice(0, -2))}[]`
  if (numbers.test(type)) return 'number'
  if (type === 'boolean') return 'boolean'
  return /^(jsonb?|record)$/.test(type) ? 'unknown' : 'string'
}

const orNull = (type: string) => (type === 'unknown' ? type : `${type} | null`)
const key = (name: string) => (/^[\w$]+$/.test(name) ? name : `'${name}'`)
