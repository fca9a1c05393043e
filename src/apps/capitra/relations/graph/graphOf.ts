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
const mostInvestors = 24

const onRing = (angle: number, part: number) => ({
  x: Math.round(graphWidth / 2 + Math.cos(angle) * graphWidth * 0.45 * part),
  y: Math.round(graphHeight / 2 + Math.sin(angle) * graphHeight * 0.46 * part),
})

const steps = 720
/** How far along the ring each of its angles is, from its top: equal angles would crowd the names at its sides. */
const wayTo = [0]
for (let i = 1; i <= steps; i += 1) {
  const [a, b] = [i - 1, i].map((step) => onRing((step / steps) * 2 * Math.PI - Math.PI / 2, 1))
  wayTo.push(wayTo[i - 1]! + Math.hypot(b!.x - a!.x, b!.y - a!.y))
}

/** At equal distances around the middle. */
function placeOn(position: number, count: number, part: number) {
  const way = (position / count) * wayTo[steps]!
  const step = wayTo.findIndex((length) => length >= way)
  return onRing((step / steps) * 2 * Math.PI - Math.PI / 2, part)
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
      ...placeOn(position, connectors.size, 0.42),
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
      // Every other one stands further in, where the names would touch.
      ...placeOn(position, shown.length, shown.length > 12 && position % 2 ? 0.74 : 1),
      label: investor.firm ?? investor.name,
      warmth: investor.warmth,
    })
    links.push({ from: source ? `connector ${nameKey(source)}` : 'company', to: investor.id })
  }
  return { nodes, links, isWhole: investors.length <= mostInvestors }
}
