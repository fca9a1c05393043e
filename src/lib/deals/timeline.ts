import type { Activity, Deal, Stage } from './deal.ts'

export interface TimelineEntry {
  id: string
  type: 'creation' | 'stage_change' | 'activity' | 'comment' | 'attachment' | 'outcome' | 'handover'
  date: string
  title: string
  subtitle?: string
  detail?: string
  meta?: string
  stageColor?: string
  activityType?: Activity['type']
}

interface Told {
  comments: readonly { id: string; createdAt: string; authorName: string; content: string }[]
  attachments: readonly { id: string; createdAt: string; fileName: string; fileSize: number }[]
  /** Whose the deal became, and who gave it to them. */
  handovers?: readonly { id: string; createdAt: string; to: string; by: string }[]
  money: (value: number, currency: string) => string
  fileSize: (bytes: number) => string
}

/** The stage that a change led to. Older entries only name it. */
function stageOf({ stageId, title }: Activity, stages: readonly Stage[]): Stage | undefined {
  const known = stages.find(({ id }) => id === stageId)
  if (known) return known
  const name = (/moved to (.*)$/i.exec(title)?.[1] ?? title).toLowerCase()
  return stages.find((stage) => stage.name.toLowerCase() === name)
}

/** A deal's story from its first day on. The activities are the deal's own. */
export function buildDealTimeline(
  deal: Deal,
  stages: readonly Stage[],
  activities: readonly Activity[],
  { comments, attachments, handovers = [], money, fileSize }: Told,
): TimelineEntry[] {
  const value = money(deal.value, deal.currency)
  const who = [deal.contactName, deal.companyName].filter(Boolean).join(' at ')
  const entries: TimelineEntry[] = [
    {
      id: 'creation',
      type: 'creation',
      date: deal.createdAt,
      title: 'Deal created',
      subtitle: `${deal.title} · ${value}`,
      detail: who,
    },
    ...activities.map((activity): TimelineEntry => {
      const { id, type, title, description, completedAt, scheduledAt: date } = activity
      return type === 'stage_change'
        ? { id, type, date, title, stageColor: stageOf(activity, stages)?.color }
        : {
            id,
            type: 'activity',
            activityType: type,
            date,
            title,
            detail: description || undefined,
            meta: completedAt ? 'Completed' : undefined,
          }
    }),
    ...comments.map(
      ({ id, createdAt, authorName, content }): TimelineEntry => ({
        id,
        type: 'comment',
        date: createdAt,
        title: `${authorName} commented`,
        detail: content.length > 120 ? `${content.slice(0, 120)}...` : content,
      }),
    ),
    ...attachments.map(
      (file): TimelineEntry => ({
        id: file.id,
        type: 'attachment',
        date: file.createdAt,
        title: 'File attached',
        subtitle: file.fileName,
        meta: fileSize(file.fileSize),
      }),
    ),
    ...handovers.map(
      ({ id, createdAt, to, by }): TimelineEntry => ({
        id,
        type: 'handover',
        date: createdAt,
        title: to === by ? `Taken by ${by}` : `Given to ${to || 'nobody'}`,
        meta: to === by ? undefined : `By ${by}`,
      }),
    ),
  ]
  if (deal.outcome !== 'open' && deal.closedAt) {
    const isWon = deal.outcome === 'won'
    entries.push({
      id: `outcome-${deal.outcome}`,
      type: 'outcome',
      date: deal.closedAt,
      title: isWon ? 'Deal Won' : 'Deal Lost',
      subtitle: deal.outcomeReason,
      detail: isWon ? value : undefined,
    })
  }

  const time = new Map(entries.map((entry) => [entry, Date.parse(entry.date)]))
  entries.sort((a, b) => time.get(a)! - time.get(b)!)
  const steps = entries.filter(({ type }) => ['creation', 'stage_change', 'outcome'].includes(type))
  for (const [i, step] of steps.entries()) {
    const next = steps[i + 1]
    if (!next || step.type === 'outcome') continue
    const days = Math.floor((time.get(next)! - time.get(step)!) / 86_400_000)
    if (days > 0) step.meta = `${days}d in stage`
  }
  return entries
}
