import { readLabelledLines } from '#lib/extraction/labelledLines.ts'
import { coerceExtractedValue } from '#lib/extraction/unifiedExtractionSchema.ts'
import { roundTo } from '#lib/number.ts'
import { type InstrumentValueMatcher, normaliseSafeInstrument } from './normaliseSafe.ts'
import { type SafeFields, safeFieldSpecs } from './safeDraft.ts'

/** What people call the terms besides the names that forms use. */
const otherNames: Record<string, string[]> = {
  instrument_type: ['Type'],
  investor_name: ['Name', 'Holder'],
  investor_email: ['E-mail', 'Mail'],
  investment_amount: ['Amount', 'Purchase amount', 'Principal', 'Principal amount', 'Invested'],
  valuation_cap: ['Cap'],
  discount_percent: ['Discount rate'],
  interest_rate: ['Interest'],
  issue_date: ['Date', 'Issued', 'Effective date'],
  maturity_date: ['Maturity', 'Matures'],
  pre_money_valuation: ['Pre-money'],
  post_money_valuation: ['Post-money'],
  is_mfn: ['MFN'],
}
const names = Object.fromEntries(
  safeFieldSpecs.map(({ field, label }) => [field, [label, ...(otherNames[field] ?? [])]]),
)

const sizes: [RegExp, number][] = [
  [/^(k|thousand)$/i, 1e3],
  [/^(m|mn|mio|million)$/i, 1e6],
  [/^(b|bn|billion)$/i, 1e9],
]

/** "$8M post-money" is 8,000,000; what is a plain number stays as it is typed. */
function writtenNumber(text: string): string {
  const [, digits, size = ''] = /(\d[\d.,'’\s]*?)\s*([a-z]+)?(?=[^\d.,'’a-z]|$)/i.exec(text) ?? []
  if (!digits) return text
  const times = sizes.find(([name]) => name.test(size))?.[1]
  const number = coerceExtractedValue('number', digits.trim())
  return times && typeof number === 'number' ? String(roundTo(number * times, 2)) : digits.trim()
}

interface PastedTerms {
  terms: Partial<SafeFields>
  /** The lines that say something else, or in words that aren't understood. */
  unread: string[]
}

/** The terms in a text that names them line by line, or nothing when it names none. */
export function readPastedTerms(
  text: string,
  matcher: InstrumentValueMatcher,
): PastedTerms | undefined {
  const found: Record<string, unknown> = readLabelledLines(text, names)
  if (Object.keys(found).length === 0) return undefined
  for (const { field, type } of safeFieldSpecs) {
    const value = String(found[field] ?? '')
    if (!value) continue
    if (type === 'boolean') found[field] = /^(y|true|1)/i.test(value)
    if (type === 'number') found[field] = writtenNumber(value)
    const [side] = /\b(pre|post)[- ]?money\b/i.exec(value) ?? []
    if (field === 'valuation_cap' && side) {
      found.cap_type ??= /^pre/i.test(side) ? 'pre_money' : 'post_money'
    }
  }
  const read = normaliseSafeInstrument(found, matcher)
  const terms = Object.fromEntries(
    safeFieldSpecs.map(({ field }) => [field, read[field as keyof SafeFields]]),
  )
  const isRead = (line: string) =>
    Object.keys(readLabelledLines(line, names)).some((field) => terms[field] !== '')
  const lines = text.split('\n').map((line) => line.trim())
  return { terms, unread: lines.filter((line) => line && !isRead(line)) }
}
