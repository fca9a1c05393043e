export const pipelineSteps = ['Draft', 'In review', 'Approved', 'Scheduled', 'Sent'] as const

/** The place of a campaign among these steps, from its own status and its reviews. */
export function pipelineStep(status: string, reviews: readonly { status: string }[]): number {
  if (status === 'sent' || status === 'sending') return 4
  if (status === 'scheduled') return 3
  if (reviews.some((review) => review.status === 'approved')) return 2
  return reviews.some((review) => review.status === 'pending') ? 1 : 0
}
