/** All trainees' packages and debts, for the list, the lobby and the health score. */
import { sb } from '../backend.ts'
import { mapAnswer, reading, together } from '../rows/reading.ts'
import { ownTrainees, type Package, panel } from './state.ts'

interface Accounts {
  /** By email: each trainee's newest package, the balance of their approved debts, and the sum of their open months. */
  clientPackageMap: ReadonlyMap<string, Package>
  clientDebtMap: ReadonlyMap<string, number>
  openMonthsMap: ReadonlyMap<string, number>
}

export const accounts = reading(async (_: typeof panel) => {
  const list = await ownTrainees.answer(panel)
  return list.error ? list : accountsOf(list.data.map(({ email }) => email))
})

export type Sum<Owner> = readonly [Owner, amount: number]

/** Leaves out what is paid, and credits. */
export const largestFirst = <Owner>(sums: Iterable<Sum<Owner>> = []): Sum<Owner>[] =>
  [...sums].filter(([, amount]) => amount > 0).sort(([, one], [, other]) => other - one)

export const totalOf = (sums: readonly Sum<unknown>[]): number =>
  sums.reduce((total, [, amount]) => total + amount, 0)

export const loadClientDecorations = (): Promise<unknown> => accounts.load(panel)

const accountsOf = async (emails: string[]) =>
  mapAnswer(
    await together({
      packages: sb
        .from('client_packages')
        .select()
        .eq('coach_email', panel.coachEmail)
        .in('client_email', emails)
        .order('created_at'), // the newest package of each trainee wins
      debts: sb.rpc('client_debts', { p_clients: emails }),
    }),
    ({ packages, debts }): Accounts => ({
      clientPackageMap: new Map(packages.map((bought) => [bought.client_email, bought])),
      clientDebtMap: new Map(debts.map(({ client_email, balance }) => [client_email!, balance!])),
      openMonthsMap: new Map(debts.map(({ client_email, open_months }) => [client_email!, open_months!])),
    }),
  )

/** Updates one trainee's account without loading the others again. */
export const changeAccount = (
  email: string,
  bought: Package | null | undefined,
  debt: number,
  openMonths: number,
): void =>
  accounts.change(panel, (known) => {
    const clientPackageMap = new Map(known.clientPackageMap)
    if (bought) clientPackageMap.set(email, bought)
    else clientPackageMap.delete(email)
    return {
      clientPackageMap,
      clientDebtMap: new Map(known.clientDebtMap).set(email, debt),
      openMonthsMap: new Map(known.openMonthsMap).set(email, openMonths),
    }
  })

/** Reloads one trainee's account. After a failure, loads all: the screen then says if they are old. */
export async function loadAccount(email: string): Promise<void> {
  const { data } = await accountsOf([email])
  if (data)
    changeAccount(
      email,
      data.clientPackageMap.get(email),
      data.clientDebtMap.get(email) ?? 0,
      data.openMonthsMap.get(email) ?? 0,
    )
  else await loadClientDecorations()
}
