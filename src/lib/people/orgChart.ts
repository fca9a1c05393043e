/** What a chart needs to know of somebody. */
interface Member {
  id: string
  manager_id: string | null
}

export interface Placed<Person> {
  person: Person
  x: number
  y: number
  /** How many report to them directly. */
  reports: number
}

/** A horizontal or vertical line between people. */
export interface Line {
  x: number
  y: number
  width: number
  height: number
}

export interface Chart<Person> {
  places: Placed<Person>[]
  lines: Line[]
  width: number
  height: number
}

export const card = { width: 176, height: 104 }
const gap = 32
const drop = 40

/**
 * Places everyone below whom they report to, each group centred below its manager; those without one stand one below
 * the other. Whoever is in a circle of managers, which older records may hold, is placed too: it is cut where it begins.
 */
export function placePeople<Person extends Member>(people: readonly Person[]): Chart<Person> {
  const known = new Map(people.map((person) => [person.id, person]))
  const reports = new Map<string, Person[]>()
  const roots: Person[] = []
  for (const person of people) {
    const manager = person.manager_id
    if (!manager || manager === person.id || !known.has(manager)) roots.push(person)
    else if (reports.has(manager)) reports.get(manager)!.push(person)
    else reports.set(manager, [person])
  }
  const chart: Chart<Person> = { places: [], lines: [], width: 0, height: 0 }
  const seen = new Set<string>()

  /** From the bottom up, since a manager is as wide as all who report to them. */
  const widths = new Map<string, number>()
  const measure = (root: Person) => {
    const order = [root]
    seen.add(root.id)
    for (const person of order) {
      for (const report of reports.get(person.id) ?? []) {
        if (seen.has(report.id)) continue
        seen.add(report.id)
        order.push(report)
      }
    }
    for (const person of order.toReversed()) {
      const below = (reports.get(person.id) ?? []).filter(({ id }) => widths.has(id))
      const room = below.reduce((sum, { id }) => sum + widths.get(id)! + gap, -gap)
      widths.set(person.id, Math.max(card.width, room))
    }
  }

  const place = (root: Person, top: number) => {
    const waiting = [{ person: root, left: 0, y: top }]
    const placed = new Set([root.id])
    for (const { person, left, y } of waiting) {
      const width = widths.get(person.id)!
      const middle = left + width / 2
      const below = (reports.get(person.id) ?? []).filter(({ id }) => !placed.has(id))
      chart.places.push({ person, x: middle - card.width / 2, y, reports: below.length })
      chart.width = Math.max(chart.width, left + width)
      chart.height = Math.max(chart.height, y + card.height)
      if (below.length === 0) continue
      const bar = y + card.height + drop / 2
      const room = below.reduce((sum, { id }) => sum + widths.get(id)! + gap, -gap)
      let next = left + (width - room) / 2
      const middles: number[] = []
      for (const report of below) {
        placed.add(report.id)
        waiting.push({ person: report, left: next, y: y + card.height + drop })
        middles.push(next + widths.get(report.id)! / 2)
        next += widths.get(report.id)! + gap
      }
      chart.lines.push({ x: middle, y: y + card.height, width: 1, height: drop / 2 })
      for (const x of middles) chart.lines.push({ x, y: bar, width: 1, height: drop / 2 })
      if (middles.length > 1)
        chart.lines.push({
          x: middles[0]!,
          y: bar,
          width: middles.at(-1)! - middles[0]!,
          height: 1,
        })
    }
  }

  const begin = (root: Person) => {
    if (seen.has(root.id)) return
    measure(root)
    place(root, chart.height ? chart.height + gap : 0)
  }
  roots.forEach(begin)
  people.forEach(begin)
  return chart
}
