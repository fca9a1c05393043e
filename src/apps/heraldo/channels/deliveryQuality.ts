/** How good a delivery rate in per cent is. */
export function deliveryQuality(rate: number) {
  if (rate >= 95) return { label: 'Excellent', text: 'text-success', bar: 'var(--success)' }
  if (rate >= 85) return { label: 'Good', text: 'text-foreground', bar: 'var(--chart-1)' }
  if (rate >= 70) return { label: 'Fair', text: 'text-warning', bar: 'var(--warning)' }
  return { label: 'Poor', text: 'text-destructive', bar: 'var(--destructive)' }
}

/** What one SMS holds. */
export const segmentLength = 160

/** How many SMS a message takes. */
export const smsSegments = (message: string | null | undefined): number =>
  Math.max(1, Math.ceil((message?.length ?? 0) / segmentLength))
