import { bookedDigits } from '../currency.ts'
import { roundTo } from '../number.ts'

const small =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const tens = '  twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const scales = ['', ' thousand', ' million', ' billion', ' trillion']

function belowThousand(number: number): string {
  if (number < 20) return small[number]!
  if (number < 100) {
    const rest = number % 10
    return tens[Math.floor(number / 10)]! + (rest ? `-${small[rest]}` : '')
  }
  const rest = number % 100
  return `${small[Math.floor(number / 100)]} hundred${rest ? ` ${belowThousand(rest)}` : ''}`
}

/** An amount as a cheque spells it: "One thousand two hundred thirty-four and 50/100". */
export function amountInWords(amount: number, currency: string): string {
  const digits = bookedDigits(currency)
  const [whole = '0', cents] = roundTo(amount, digits).toFixed(digits).split('.')
  const groups: string[] = []
  for (let rest = Number(whole), i = 0; rest > 0; rest = Math.floor(rest / 1000), i += 1) {
    if (rest % 1000) groups.unshift(belowThousand(rest % 1000) + (scales[i] ?? ''))
  }
  const words = groups.join(' ') || 'zero'
  const part = cents ? ` and ${cents}/${10 ** digits}` : ''
  return words.charAt(0).toUpperCase() + words.slice(1) + part
}
