/** "+1,000", "−1,000", "0": a change, with the minus sign of typography. */
export function signed(shares: number, write: (count: number) => string): string {
  if (shares === 0) return '0'
  return `${shares > 0 ? '+' : '−'}${write(Math.abs(shares))}`
}

export const signColor = (shares: number): string =>
  shares > 0 ? 'text-success' : shares < 0 ? 'text-destructive' : 'text-muted-foreground'
