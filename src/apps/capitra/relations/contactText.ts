import type { FundraiseInvestor } from '#lib/fundraising/records.ts'

/** How long ago somebody was in touch: "Today", "5d ago", "Never contacted". */
export const contactText = (
  { lastContactDate }: Pick<FundraiseInvestor, 'lastContactDate'>,
  days: number,
): string => (!lastContactDate ? 'Never contacted' : days <= 0 ? 'Today' : `${days}d ago`)
