/** What the list shows of a trainee's money: his newest package, and what he owes. */
import type { Package } from '../state.ts'

export function newestPackages(packages: readonly Package[]): Map<string, Package> {
  const newest = new Map<string, Package>()
  for (const next of packages) {
    const known = newest.get(next.client_email)
    if (!known || Date.parse(next.created_at) > Date.parse(known.created_at))
      newest.set(next.client_email, next)
  }
  return newest
}

interface Transaction {
  client_email: string
  type: string
  amount: number | null
}

/** Charges add, everything else takes off. Rounded once, at the end, so that no cent is lost on the way. */
export function debtBalances(transactions: readonly Transaction[]): Map<string, number> {
  const balances = new Map<string, number>()
  for (const { client_email, type, amount } of transactions) {
    const change = (amount ?? 0) * (type === 'charge' ? 1 : -1)
    balances.set(client_email, (balances.get(client_email) ?? 0) + change)
  }
  for (const [email, balance] of balances) balances.set(email, Math.round(balance * 100) / 100)
  return balances
}
