import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { nameKey } from '#lib/text.ts'
import { computeRelationshipHealth } from '../health/computeRelationshipHealth.ts'

export interface RelationshipNode {
  id: string
  type: 'investor' | 'firm' | 'connector' | 'company'
  tier: 'tier1' | 'tier2' | 'tier3'
  /** The middle of the node. */
  x: number
  y: number
  label: string
  warmth: string
}

export interface RelationshipLink {
  from: string
  to: string
}

export const graphWidth = 1000
export const graphHeight = 640
/** More can't be told apart. */
const mostInvestors = 36

const onRing = (position: number, count: number, part: number) => {
  const angle = (position / count) * 2 * Math.PI - Math.PI / 2
  return {
    x: Math.round(graphWidth / 2 + Math.cos(angle) * graphWidth * 0.45 * part),
    y: Math.round(graphHeight / 2 + Math.sin(angle) * graphHeight * 0.43 * part),
  }
}

const warmest = (warmths: readonly string[]) =>
  ['hot', 'warm'].find((warmth) => warmths.includes(warmth)) ?? 'cold'

/**
 * The round's network around its company: whoever makes introductions stands inside, the investors outside, each beside the
 * others of the same introduction. Of many investors the closest ones.
 */
export function graphOf(company: string, investors: readonly FundraiseInvestor[], now: Date) {
  const closest = investors
    .map((investor) => ({
      investor,
      score: computeRelationshipHealth(investor, now).overallScore,
    }))
    .sort((a, b) => b.score - a.score)
    .slice(0, mostInvestors)
  const sourceOf = ({ introSource }: FundraiseInvestor) => introSource?.trim() ?? ''
  const shown = closest.sort((a, b) => sourceOf(a.investor).localeCompare(sourceOf(b.investor)))
  const nodes: RelationshipNode[] = [
    {
      id: 'company',
      type: 'company',
      tier: 'tier1',
      x: graphWidth / 2,
      y: graphHeight / 2,
      label: company,
      warmth: 'hot',
    },
  ]
  const links: RelationshipLink[] = []
  const connectors = Map.groupBy(
    shown.filter(({ investor }) => sourceOf(investor)),
    ({ investor }) => nameKey(sourceOf(investor)),
  )
  for (const [position, [key, own]] of [...connectors].entries()) {
    const id = `connector ${key}`
    nodes.push({
      id,
      type: 'connector',
      tier: own.length > 1 ? 'tier1' : 'tier2',
      ...onRing(position, connectors.size, 0.48),
      label: sourceOf(own[0]!.investor),
      warmth: warmest(own.map(({ investor }) => investor.warmth)),
    })
    links.push({ from: 'company', to: id })
  }
  for (const [position, { investor, score }] of shown.entries()) {
    const source = sourceOf(investor)
    nodes.push({
      id: investor.id,
      type: 'investor',
      tier: score >= 70 ? 'tier1' : score >= 45 ? 'tier2' : 'tier3',
      ...onRing(position, shown.length, 1),
      label: investor.firm ?? investor.name,
      warmth: investor.warmth,
    })
    links.push({ from: source ? `connector ${nameKey(source)}` : 'company', to: investor.id })
  }
  return { nodes, links, isWhole: investors.length <= mostInvestors }
}
