import { type SendCounts, sendRates } from '#lib/marketing/rates.ts'

interface Sent {
  id: string
  name: string
  status: string
  sent_at: string | null
}

/** The campaigns that went out last, by how many opened them; of equal ones the newer first. */
export function leaderboard(
  campaigns: readonly Sent[],
  figures: readonly (SendCounts & { campaign_id: string })[],
  limit = 5,
) {
  const countsOf = new Map(figures.map((counts) => [counts.campaign_id, counts]))
  return campaigns
    .filter(({ status }) => status === 'sent' || status === 'sending')
    .sort((a, b) => (b.sent_at ?? '').localeCompare(a.sent_at ?? ''))
    .slice(0, 50)
    .flatMap(({ id, name }) => {
      const counts = countsOf.get(id)
      return counts?.delivered ? [{ id, name, ...sendRates(counts) }] : []
    })
    .sort((a, b) => b.openRate - a.openRate)
    .slice(0, limit)
}
