/** An IBAN as banks send it, or nothing when it has a typing mistake: its digits check themselves. */
export function readIban(text: string | null | undefined): string | undefined {
  const iban = (text ?? '').replace(/\s/g, '').toUpperCase()
  if (!/^[A-Z]{2}\d{2}[A-Z0-9]{11,30}$/.test(iban)) return undefined
  let rest = 0
  for (const sign of iban.slice(4) + iban.slice(0, 4)) {
    const value = Number.parseInt(sign, 36)
    rest = (rest * (value > 9 ? 100 : 10) + value) % 97
  }
  return rest === 1 ? iban : undefined
}

/** The nine digits of an American routing number, or nothing when they don't check. */
export function readRoutingNumber(text: string | null | undefined): string | undefined {
  const digits = (text ?? '').replace(/\D/g, '')
  if (digits.length !== 9) return undefined
  const weighted = [...digits].map((digit, i) => Number(digit) * [3, 7, 1][i % 3]!)
  return weighted.reduce((a, b) => a + b, 0) % 10 === 0 ? digits : undefined
}

/** What a bank's own code looks like in each clearing system. */
const bankCodes: Record<string, (code: string) => boolean> = {
  USABA: (code) => readRoutingNumber(code) !== undefined,
  INFSC: (code) => /^[A-Z]{4}0[A-Z0-9]{6}$/.test(code),
  GBDSC: (code) => /^\d{6}$/.test(code),
}

/** The code that stands beside an account without an IBAN, or nothing when no bank can have it. */
export function readBankCode(
  clearingCode: string | undefined,
  text: string | null | undefined,
): string | undefined {
  const code = (text ?? '').replace(/[\s-]/g, '').toUpperCase()
  return clearingCode && bankCodes[clearingCode]?.(code) ? code : undefined
}
