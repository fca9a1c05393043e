const separators = new Map<string, string>()

/** The sign before the decimals in a language. */
function decimalSign(language: string): string {
  const known = separators.get(language)
  if (known) return known
  let sign = '.'
  try {
    const parts = new Intl.NumberFormat(language).formatToParts(1.5)
    sign = parts.find(({ type }) => type === 'decimal')?.value ?? '.'
  } catch {
    // No language that anybody knows.
  }
  separators.set(language, sign)
  return sign
}

const zeros = [0x30, 0x660, 0x6f0, 0x966, 0x9e6, 0xbe6, 0xe50]

/** Each number of a text as it is written, with its value: "1.234,5" is 1234.5 in German. */
export function numbersIn(text: string, language: string): { text: string; value: string }[] {
  const plain = text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!
    const zero = zeros.find((start) => code >= start && code < start + 10)
    return zero === undefined ? digit : String(code - zero)
  })
  const decimal = decimalSign(language)
  return (plain.match(/\d+(?:[.,'’\u00a0\u202f\u066b\u066c]\d+)*/g) ?? []).map((number) => {
    const [whole = '', rest, ...more] = number.split(decimal)
    // With several of them it is a version or a date, and each part counts as it stands.
    const value = more.length
      ? number
      : whole.replace(/\D/g, '') + (rest === undefined ? '' : `.${rest.replace(/\D/g, '')}`)
    return { text: number, value: value.replace(/^0+(?=\d)/, '') }
  })
}

/** The numbers of one text that the other lacks, whichever way each language writes them. */
export function lackingNumbers(
  text: string,
  language: string,
  other: string,
  otherLanguage: string,
): string[] {
  const there = numbersIn(other, otherLanguage)
  const known = new Set(there.flatMap((number) => [number.text, number.value]))
  return numbersIn(text, language)
    .filter((number) => !known.has(number.text) && !known.has(number.value))
    .map((number) => number.text)
}
