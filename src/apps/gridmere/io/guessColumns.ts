/** What the columns of a file are, told from their headers and values. */

export type GuessedType = 'text' | 'number' | 'checkbox' | 'date' | 'email' | 'url' | 'phone'

const sampleSize = 20

const signs = /[$€£¥,]/g
const leadingNumber = /^\s*[+-]?(?:\d|\.\d)/
const day = /^(?:\d{4}-\d{2}-\d{2}|\d{1,2}\/\d{1,2}\/\d{2,4}|\d{1,2}\.\d{1,2}\.\d{4})/
const yesOrNo = /^(?:true|false|yes|no|1|0)$/i
const email = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const url = /^https?:\/\//i

const headers = {
  phone: /phone|mobile|\btel\b|\bfax\b|\bcell\b/i,
  email: /e-?mail/i,
  number:
    /amount|price|cost|total|revenue|salary|budget|quantity|\bqty\b|balance|value|\bsum\b|fee/i,
  date: /date|\bday\b|\bdue\b|deadline|birthday|created|updated|\bstart|\bend\b/i,
}

/** The type of a column that an import creates. Numbers are told from their beginnings: "12 kg" counts. */
export function inferColumnType(values: readonly string[], header = ''): GuessedType {
  const sample: string[] = []
  for (const value of values) {
    if (value.trim()) sample.push(value)
    if (sample.length === sampleSize) break
  }
  if (sample.length === 0) return 'text'
  const share = (test: (value: string) => boolean) => sample.filter(test).length / sample.length
  const numbers = share((value) => leadingNumber.test(value.replace(signs, '')))
  const days = share((value) => day.test(value))

  if (headers.phone.test(header) && numbers >= 0.5) return 'phone'
  if (headers.email.test(header)) return 'email'
  // Days begin with a number too.
  if (days >= 0.7 || (headers.date.test(header) && days >= 0.5)) return 'date'
  if (numbers >= 0.8) return 'number'
  if (share((value) => yesOrNo.test(value)) >= 0.8) return 'checkbox'
  if (share((value) => email.test(value)) >= 0.7) return 'email'
  return share((value) => url.test(value)) >= 0.7 ? 'url' : 'text'
}

const lettersOf = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, '')

/** How well two names agree, from 0 to 100. */
export function scoreHeaderMatch(first: string, second: string): number {
  const [a, b] = [lettersOf(first), lettersOf(second)]
  if (a === b) return 100
  if (a.includes(b) || b.includes(a)) return 80
  const [probe, reference] = a.length > b.length ? [b, a] : [a, b]
  const found = [...probe].filter((letter) => reference.includes(letter)).length
  return Math.round((found / reference.length) * 60)
}
