/** What the list, the lobby and the health score know of everybody's money. */
import { debtBalances } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { made, reading, together } from '../../../session/reading.ts'
import { ownTrainees, type Package, panel } from '../../state.ts'

interface Accounts {
  /** By trainee: his newest package, and the balance of his approved debts. */
  packages: ReadonlyMap<string, Package>
  debts: ReadonlyMap<string, number>
}

export const accounts = reading(async (_: typeof panel) => {
  const list = await ownTrainees.answer(panel)
  return list.error ? list : accountsOf(list.data.map(({ email }) => email))
})

const accountsOf = async (emails: readonly string[]) =>
  made(
    await together({
      packages: sb
        .from('client_packages')
        .select()
        .eq('coach_email', panel.coachEmail)
        .in('client_email', emails)
        .order('created_at'), // of a trainee's packages the last one stays
      debts: sb
        .from('client_debt_transactions')
        .select('client_email,type,amount')
        .eq('coach_email', panel.coachEmail)
        .eq('status', 'approved')
        .in('client_email', emails),
    }),
    ({ packages, debts }): Accounts => ({
      packages: new Map(packages.map((bought) => [bought.client_email, bought])),
      debts: debtBalances(debts),
    }),
  )

/** Of one trainee this is known now. */
export const changeAccount = (email: string, bought: Package | null | undefined, debt: number): void =>
  accounts.change(panel, (known) => {
    const packages = new Map(known.packages)
    if (bought) packages.set(email, bought)
    else packages.delete(email)
    return { packages, debts: new Map(known.debts).set(email, debt) }
  })

export async function loadAccount(email: string): Promise<void> {
  const { data } = await accountsOf([email])
  if (data) changeAccount(email, data.packages.get(email), data.debts.get(email) ?? 0)
}
