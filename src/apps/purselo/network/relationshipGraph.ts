/*
 * Turns the fund's records into a drawable network in three steps. networkAround first picks a
 * limited set of records, buildRelationshipGraph makes nodes and edges of them on rough rings, and
 * layoutRelationshipGraph shifts the nodes until linked ones lie near each other. Each step
 * returns new lists and leaves its input as it was.
 */
import type { FundCompany, FundContact, FundDeal } from '../records/records.ts'

export interface GraphNode {
  id: string
  label: string
  type: 'company' | 'person' | 'deal'
  x: number
  y: number
  vx: number
  vy: number
  radius: number
  color: string
  /** A second line of text. */
  meta?: string
}

export interface GraphEdge {
  /**
   * The person or deal; the target is the company. A record has one company at most, so the source
   * occurs once among the edges.
   */
  source: string
  target: string
  type: 'works_at' | 'deal_company'
}

export const graphColors = { company: '#8b5cf6', deal: '#22c55e' }
const warmthColors: Record<string, string> = { hot: '#ef4444', warm: '#f59e0b' }
/**
 * boxOf in the view repeats these two numbers, so they have to change together.
 */
const centre = { x: 400, y: 300 }

/** Companies, people and open deals on three rings, and who belongs to which company. */
export function buildRelationshipGraph(
  companies: readonly FundCompany[],
  people: readonly FundContact[],
  deals: readonly FundDeal[],
  random: () => number = Math.random,
): { nodes: GraphNode[]; edges: GraphEdge[] } {
  const known = new Set(companies.map(({ id }) => id))
  // Spreads a group evenly over its ring, then shifts each node by up to `stray` either way. The
  // second of four companies has an angle of π/2 and lands near (400, 480), give or take 20. The
  // scatter also parts nodes that would share a spot, which the layout can't push apart.
  const placed = (i: number, count: number, ring: number, turn: number, stray: number) => {
    const angle = (2 * Math.PI * i) / count + turn
    const off = () => (random() * 2 - 1) * stray
    return {
      x: centre.x + ring * Math.cos(angle) + off(),
      y: centre.y + ring * Math.sin(angle) + off(),
      vx: 0,
      vy: 0,
    }
  }
  const open = deals.filter(({ outcome }) => outcome === 'active')
  // A person's radius grows with the score: 0 gives 8, 50 gives 14 and 100 gives 20, as large as a
  // company.
  const nodes: GraphNode[] = [
    ...companies.map(({ id, name, sector }, i) => ({
      id,
      label: name,
      type: 'company' as const,
      ...placed(i, companies.length, 180, 0, 20),
      radius: 20,
      color: graphColors.company,
      meta: sector,
    })),
    ...people.map(({ id, name, title, roleType, warmth, relationshipScore }, i) => ({
      id,
      label: name,
      type: 'person' as const,
      ...placed(i, people.length, 120, 0.5, 30),
      radius: 8 + (relationshipScore / 100) * 12,
      color: warmthColors[warmth] ?? '#38bdf8',
      meta: title || roleType,
    })),
    ...open.map(({ id, title, roundType }, i) => ({
      id,
      label: title,
      type: 'deal' as const,
      ...placed(i, open.length, 250, 1, 25),
      radius: 10,
      color: graphColors.deal,
      meta: roundType,
    })),
  ]
  // A record without a company, or whose company isn't drawn, keeps its node but gets no edge.
  const toCompany = (
    records: readonly { id: string; companyId?: string }[],
    type: GraphEdge['type'],
  ): GraphEdge[] =>
    records.flatMap(({ id, companyId }) =>
      companyId && known.has(companyId) ? [{ source: id, target: companyId, type }] : [],
    )
  return { nodes, edges: [...toCompany(people, 'works_at'), ...toCompany(open, 'deal_company')] }
}

/** Pulls together what belongs together. Nodes push each other away, and all are drawn to the middle. */
export function layoutRelationshipGraph(
  nodes: readonly GraphNode[],
  edges: readonly GraphEdge[],
  iterations = 80,
): GraphNode[] {
  // The springs below hold these same copies, so moving an end of a spring moves the node that is
  // returned.
  const moved = nodes.map((node) => ({ ...node }))
  const byId = new Map(moved.map((node) => [node.id, node]))
  const springs = edges.flatMap(({ source, target }) => {
    const [a, b] = [byId.get(source), byId.get(target)]
    return a && b ? [[a, b] as const] : []
  })
  for (let i = 0; i < iterations; i += 1) {
    // Steps shrink so that the drawing settles: 0.3 in the first round, 0.15 halfway through
    // eighty.
    const heat = 0.3 * (1 - i / iterations)
    for (const [place, a] of moved.entries()) {
      for (let other = place + 1; other < moved.length; other += 1) {
        const b = moved[other]!
        const [dx, dy] = [b.x - a.x, b.y - a.y]
        // Two nodes on one spot would divide by zero; with 1 they just stay where they are.
        const distance = Math.sqrt(dx * dx + dy * dy) || 1
        // Falls with the square of the distance: in the first round, nodes 20 apart are each
        // pushed by 0.6.
        const force = (800 / (distance * distance)) * heat
        a.x -= (dx / distance) * force
        a.y -= (dy / distance) * force
        b.x += (dx / distance) * force
        b.y += (dy / distance) * force
      }
    }
    for (const [a, b] of springs) {
      const [dx, dy] = [b.x - a.x, b.y - a.y]
      const distance = Math.sqrt(dx * dx + dy * dy) || 1
      // A spring rests at 100. At 200 each end moves 0.3 closer in the first round; below 100 the
      // pull is negative and parts them.
      const pull = (distance - 100) * 0.01 * heat
      a.x += (dx / distance) * pull
      a.y += (dy / distance) * pull
      b.x -= (dx / distance) * pull
      b.y -= (dy / distance) * pull
    }
    for (const node of moved) {
      node.x += (centre.x - node.x) * 0.01 * heat
      node.y += (centre.y - node.y) * 0.01 * heat
    }
  }
  return moved
}

/** The layout compares all pairs eighty times: with 300 records that takes a tenth of a second. */
const most = 300

interface Network {
  companies: readonly FundCompany[]
  people: readonly FundContact[]
  deals: readonly FundDeal[]
}

/**
 * The records around one of them: its company with everybody there and its open deals, and further companies with theirs
 * while there is room. Without one, the companies of the newest deals come first.
 */
export function networkAround(chosen: string | undefined, { companies, people, deals }: Network) {
  const open = deals.filter(({ outcome }) => outcome === 'active')
  const peopleAt = Map.groupBy(people, ({ companyId }) => companyId)
  const dealsOf = Map.groupBy(open, ({ companyId }) => companyId)
  const byId = new Map(companies.map((company) => [company.id, company]))
  const person = people.find(({ id }) => id === chosen)
  // The chosen id may be a person, an open deal or a company. A person without a company leads to
  // none here, but is still drawn.
  const place = person?.companyId ?? open.find(({ id }) => id === chosen)?.companyId ?? chosen
  const own = place && byId.has(place) ? place : undefined
  // A set keeps the first place of each id, so the chosen company leads and none comes twice.
  const order = new Set([
    ...(own ? [own] : []),
    ...open.map(({ companyId }) => companyId),
    ...companies.map(({ id }) => id),
  ])
  const around = {
    companies: [] as FundCompany[],
    people: [] as FundContact[],
    deals: [] as FundDeal[],
  }
  // However many work there.
  if (person) around.people.push(person)
  let room = most - around.people.length
  for (const id of order) {
    const company = byId.get(id)
    if (!company) continue
    if (room < 1) break
    around.companies.push(company)
    const there = (peopleAt.get(id) ?? []).filter((one) => one !== person)
    const theirs = dealsOf.get(id) ?? []
    // One place is the company's own, then deals go before people. With room for 10, 4 deals and
    // 20 people, it takes all 4 deals and 5 people. The floor of 0 matters, as a negative end
    // would make slice count from the back.
    around.deals.push(...theirs.slice(0, room - 1))
    around.people.push(...there.slice(0, Math.max(0, room - 1 - theirs.length)))
    room = most - around.companies.length - around.people.length - around.deals.length
  }
  return around
}
