/** Exports close their groups with a line of their sums. */
export const isTotalRow = (account: string): boolean =>
  /^(grand |sub-?|net )?totals?\b/i.test(account.trim())

/** Takes the code out of "1200 · Accounts Receivable" or "Accounts Receivable (1200)". */
export function splitAccountText(text: string): { code: string | null; name: string } {
  const plain = text.trim().replace(/\s*\(deleted\)$/i, '')
  const [, code, name] = /^(\d[\d.-]{2,14}\d|\d{3,})(?:\s*[·:–—-]\s*|\s+)(\S.*)$/.exec(plain) ?? []
  if (code && name) return { code, name }
  const [, before, after] = /^(\S.*?)\s*\((\d{3,})\)$/.exec(plain) ?? []
  return before && after ? { code: after, name: before } : { code: null, name: plain }
}
