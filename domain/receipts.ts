/** Payment methods and VAT of a receipt. */

export const RECEIPT_METHODS = ['ביט', 'מזומן', 'העברה בנקאית', 'אשראי', 'פייבוקס', 'צ׳ק'] as const

interface Taxed {
  amount: number
  biz_type: string | null
  vat_rate: number | null
}

/** Splits the paid amount, which includes VAT, into two sums in agorot. Null when the business charges no VAT. */
export function vatOf({ amount, biz_type, vat_rate }: Taxed): { before: number; vat: number } | null {
  if (biz_type !== 'licensed' || !vat_rate || vat_rate <= 0) return null
  const before = Math.round((amount * 100) / (1 + vat_rate / 100)) / 100
  return { before, vat: Math.round((amount - before) * 100) / 100 }
}
