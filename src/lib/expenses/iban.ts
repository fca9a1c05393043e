/** An IBAN as banks take it: without the blanks that people read it by. */
export const tidyIban = (text: string): string => text.replace(/\s/g, '').toUpperCase()

/** Whether the two check digits of an IBAN fit the rest, so that a slip of the finger is noticed. */
export function isIban(text: string): boolean {
  const iban = tidyIban(text)
  if (!/^[A-Z]{2}\d{2}[A-Z0-9]{8,30}$/.test(iban)) return false
  const digits = (iban.slice(4) + iban.slice(0, 4)).replace(/[A-Z]/g, (letter) =>
    String(letter.charCodeAt(0) - 55),
  )
  return BigInt(digits) % 97n === 1n
}
