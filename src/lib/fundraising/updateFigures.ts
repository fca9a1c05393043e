import { mean, percentOfWhole, sum } from '#lib/number.ts'

interface UpdateCounts {
  recipientCount: number
  openCount: number
  clickCount: number
  replyCount: number
}

/** All updates together. The rate is the mean of theirs, whatever number of people each went to. */
export const updateFigures = (updates: readonly UpdateCounts[]) => ({
  sent: updates.length,
  opens: sum(updates.map(({ openCount }) => openCount)),
  openRate: Math.round(
    mean(updates.map((one) => percentOfWhole(one.openCount, one.recipientCount))),
  ),
  clicks: sum(updates.map(({ clickCount }) => clickCount)),
  replies: sum(updates.map(({ replyCount }) => replyCount)),
})
