/**
 * What a trainee owes, by a ledger that knows nothing of the database's procedures: it adds up what was agreed and subtracts
 * what was paid. What a coach takes back is as if it had never been.
 */

/** A month of coaching. */
export interface Month {
  begins: string
  /** By the trainee's plan. */
  list: number
  /** 0 if nobody asks for it. */
  price: number
  /** The day from which it is owed: its first, unless it was charged or paid before. */
  due: string
  charge?: Charge | undefined
  /** The coach has let it go. Counts while it is neither charged nor paid. */
  isDropped?: boolean
  /** It was paid when its charge was taken back. Without the money, nobody asks for it before it begins. */
  isLoose?: boolean
  /** The coach has taken its mark back. Only new money pays it, not what is left over. */
  isUnmarked?: boolean
}

export interface Charge {
  day: string
  /** What it asks for besides months. */
  amount: number
  /** It is for the next period. */
  waits?: boolean
  isRenewal?: boolean
}

export interface Payment {
  amount: number
  /** What was sold with it. Without the payment, nobody owes that. */
  sold?: Charge | undefined
  /** It has paid a month that nobody asked for. */
  afterAll?: Month
  /** It isn't for months. */
  isForOther?: boolean
  /** There is a valid receipt for it. Without the payment, its months stay paid, and the trainee owes their price. */
  isProven?: boolean
  /** The months that the coach let go for what it had paid of them. */
  dropped: Month[]
}

/** Money that the coach doesn't ask for any more. */
interface WriteOff extends Payment {
  /** Nobody asks for these months, unless they are charged again. */
  months: { month: Month; charge: Charge; price: number; paid: number }[]
  charges: Charge[]
  /** Charges for the next period, which will be charged anew. */
  waited: Charge[]
}

const round = (sum: number) => Math.round(sum * 100) / 100

export class Ledger {
  months: Month[] = []
  charges: Charge[] = []
  payments: Payment[] = []

  /** What is to be paid on this day. Below 0, the trainee has paid ahead. */
  owes(day: string): number {
    const months = this.months.filter(({ due }) => due <= day).reduce((sum, { price }) => sum + price, 0)
    const sum = (rows: { amount: number }[]) => rows.reduce((sum, { amount }) => sum + amount, 0)
    return round(months + sum(this.charges) - sum(this.payments))
  }

  waiting = (): Charge[] => this.charges.filter(({ waits }) => waits)

  /** Begins a period. A renewal, which this returns, charges all of its months that aren't charged yet. */
  begin(day: string, starts: string[], price: number, isRenewal: boolean): Charge | undefined {
    const months = starts.map((begins): Month => ({ begins, list: price, price, due: begins }))
    this.months.push(...months)
    const left = this.endWait(months)
    const renewal = isRenewal && left.length ? { day, amount: 0, isRenewal } : undefined
    if (renewal) {
      this.charges.push(renewal)
      for (const month of left) Object.assign(month, { charge: renewal, due: day })
    }
    this.settle(day, months)
    return renewal
  }

  /**
   * Gives months to the charges that wait for the next period: as many as a charge comes to, and all of them if it comes to more
   * than three quarters. What is beyond the price of all months waits on. Returns the months that are left.
   */
  endWait(months: Month[]): Month[] {
    const left = [...months]
    for (const charge of this.waiting()) {
      if (!left.length) break
      const { list } = left[0]!
      const rest = round(charge.amount - list * left.length)
      if (rest > list - 1) {
        this.charges.push({ ...charge, amount: rest })
        charge.amount = round(charge.amount - rest)
      }
      const places = Math.max(Math.round(charge.amount / list), 1)
      this.charge(charge, left.splice(0, places > 0.75 * left.length ? left.length : places))
    }
    return left
  }

  /** Lets a charge ask for months instead of earlier charges. They share its sum. */
  charge(charge: Charge, months: Month[]): void {
    if (!this.charges.includes(charge)) this.charges.push(charge)
    for (const month of months) {
      if (charge.day < month.due) month.due = charge.day
      Object.assign(month, { charge, price: charge.amount / months.length })
    }
    Object.assign(charge, { amount: 0, waits: false })
  }

  /**
   * Takes a charge back. Nobody asks for months that a renewal has charged, and for others by the plan. If it was written off, no
   * credit is left of it.
   */
  uncharge(charge: Charge, isPaid: (month: Month) => boolean): void {
    const months = this.months.filter((month) => month.charge === charge)
    const left = this.endWait(months)
    this.charges = this.charges.filter((other) => other !== charge)
    const writeOff = this.payments.find((payment) => (payment as WriteOff).charges?.includes(charge))
    if (writeOff) writeOff.amount = Math.max(0, writeOff.amount - charge.amount)
    for (const month of left) {
      month.charge = undefined
      month.isLoose = isPaid(month)
      if (month.isLoose) continue
      month.isDropped ||= !!charge.isRenewal
      Object.assign(month, { price: month.isDropped ? 0 : month.list, due: month.begins })
    }
  }

  pay(amount: number, day: string, sold?: Charge, isForOther = !!sold): Payment {
    const payment: Payment = { amount, sold, isForOther, dropped: [] }
    if (sold) this.charges.push(sold)
    this.payments.push(payment)
    this.settle(day, this.months, !isForOther)
    return payment
  }

  /** Takes a payment back. What it had paid is open again, and other money that is left over pays it. */
  unpay(payment: Payment, day: string, isPaid: (month: Month) => boolean): void {
    this.payments = this.payments.filter((other) => other !== payment)
    this.charges = this.charges.filter((charge) => charge !== payment.sold)
    if (payment.isProven) return
    // Some of it may have paid for months to come. These open from the last one on, as the coach sees.
    for (const month of this.months)
      if (month.begins > day && !month.charge && !isPaid(month)) month.due = month.begins
    for (const month of this.months.filter((month) => month.isLoose && !month.charge && !isPaid(month)))
      Object.assign(month, { isLoose: false, price: month.isDropped ? 0 : month.list, due: month.begins })
    for (const month of payment.dropped) if (!month.charge) month.price = 0
    this.settle(day, this.months)
  }

  /** The coach lets a month go. It is paid for what was paid of it. */
  drop(month: Month, paid: number): void {
    Object.assign(month, { price: paid, isDropped: true })
    if (paid) this.payments.findLast(({ isForOther }) => !isForOther)?.dropped.push(month)
  }

  /** Who has paid for all that is left of the period has paid for these months, and has no credit for other things. */
  settle(day: string, months: Month[], isNewMoney = false): void {
    const ahead = this.months.filter(({ due, price }) => due > day && price > 0)
    if (this.owes(day) + ahead.reduce((sum, { price }) => sum + price, 0) > 1) return
    for (const month of ahead.filter((one) => months.includes(one) && (isNewMoney || !one.isUnmarked)))
      Object.assign(month, { due: day, isUnmarked: false })
  }

  /**
   * Writes off what is charged. Months that nobody has charged stay open. `paidOf` returns what was paid of a month: the last shekels
   * are let go, and the month is paid.
   */
  writeOff(amount: number, unpaid: Month[], paidOf: (month: Month) => number): WriteOff {
    const months = unpaid.flatMap((month) => {
      const { charge, price } = month
      return charge ? [{ month, charge, price, paid: paidOf(month) }] : []
    })
    for (const { month, charge, price, paid } of months) {
      charge.amount += price - paid
      Object.assign(month, { charge: paid ? charge : undefined, price: paid, isDropped: !paid })
    }
    const writeOff = {
      amount,
      dropped: [],
      months,
      charges: [...this.charges],
      waited: this.waiting(),
    }
    for (const charge of writeOff.waited) charge.waits = false
    this.payments.push(writeOff)
    return writeOff
  }

  /** Takes a write-off back: the charges ask for everything again. */
  restore(writeOff: WriteOff): void {
    this.payments = this.payments.filter((other) => other !== writeOff)
    for (const charge of writeOff.waited) charge.waits = this.charges.includes(charge)
    for (const { month, charge, price, paid } of writeOff.months) {
      const isChanged = month.price !== paid || (month.charge ?? charge) !== charge
      if (isChanged || !this.charges.includes(charge)) continue
      charge.amount -= price - paid
      Object.assign(month, { charge, price, isDropped: false })
      if (charge.day < month.due) month.due = charge.day
      const payment = this.payments.find(({ afterAll }) => afterAll === month)
      if (!payment) continue
      this.charges = this.charges.filter((other) => other !== payment.sold) // the month is asked for once
      payment.sold = undefined
    }
  }
}
