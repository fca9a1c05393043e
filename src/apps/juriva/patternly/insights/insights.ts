/*
 * Fetches a workspace's usage figures for a span of days and turns them into CSV text. The query
 * calls one database function and rebuilds its loosely typed answer field by field into Insights,
 * so that screens need no checks of their own. insightsCsv takes that same shape, or any part of
 * it, and fetches nothing.
 */
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { writeCsv } from '#lib/csv.ts'
import type { Day } from '#lib/day.ts'
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'

export interface Insights {
  /**
   * Open-ended: whatever names the database sends are kept, so a reader must allow for a name that
   * isn't there.
   */
  kpis: Record<string, number>
  days: { day: Day; generated: number; delivered: number }[]
  templates: {
    /**
     * Empty when the answer carries no id, so it can't be relied on to tell two rows apart.
     */
    template_id: string
    template_title: string
    uses: number
    delivered: number
    last_used_at: string
  }[]
  targets: { target: string; count: number }[]
}

/**
 * The workspace and both days form the key; leaving one out would let different periods share a
 * cached result. An unknown workspace becomes null in the key and turns the query off.
 */
export const insights = (workspaceId: string | undefined, from: Day, to: Day) =>
  tableQuery<Insights>({
    key: ['patternly-insights', workspaceId ?? null, from, to],
    tables: ['patternly_generated_documents'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const found = readObject(
        await callDatabase('patternly_insights', {
          p_workspace_id: workspaceId ?? '',
          p_from: from,
          p_to: to,
        }),
      )
      // Entries that aren't objects are dropped, so a malformed one costs its own row and not the
      // whole result.
      const rows = (name: string) => readList(found[name]).filter(isObject)
      return {
        kpis: Object.fromEntries(
          Object.entries(readObject(found.kpis)).map(([name, value]) => [
            name,
            readNumber(value, 0),
          ]),
        ),
        days: rows('days').map((row) => ({
          day: readText(row.day, '') as Day,
          generated: readNumber(row.generated, 0),
          delivered: readNumber(row.delivered, 0),
        })),
        templates: rows('templates').map((row) => ({
          template_id: readText(row.template_id, ''),
          template_title: readText(row.template_title, ''),
          uses: readNumber(row.uses, 0),
          delivered: readNumber(row.delivered, 0),
          last_used_at: readText(row.last_used_at, ''),
        })),
        targets: rows('targets').map((row) => ({
          target: readText(row.target, ''),
          count: readNumber(row.count, 0),
        })),
      }
    },
  })

/** All figures as one file, block by block. What is missing or empty is left out with its heading. */
export function insightsCsv(
  found: Partial<Insights>,
  about: { workspace: string; from: string; to: string },
): string {
  // Writes a single line, so that blocks with different numbers of columns can be joined into one
  // text.
  const row = (...cells: (string | number)[]) => writeCsv([cells])
  // The defaults let a caller pass an empty object while figures are still loading.
  const { kpis, days = [], templates = [], targets = [] } = found
  // Each block but the last ends with an empty string, which the join turns into a blank line
  // before the next block.
  return [
    '# Patternly Insights Export',
    `# Workspace: ${about.workspace}`,
    `# Range: ${about.from} → ${about.to}`,
    '',
    ...(kpis
      ? [
          'Section,Metric,Value',
          ...Object.entries(kpis).map(([name, value]) => row('KPIs', name, value)),
          '',
        ]
      : []),
    ...(days.length > 0
      ? [
          'Day,Generated,Delivered',
          ...days.map(({ day, generated, delivered }) => row(day, generated, delivered)),
          '',
        ]
      : []),
    ...(templates.length > 0
      ? [
          'Template ID,Title,Uses,Delivered,Last used',
          ...templates.map((each) =>
            row(
              each.template_id,
              each.template_title,
              each.uses,
              each.delivered,
              each.last_used_at,
            ),
          ),
          '',
        ]
      : []),
    ...(targets.length > 0
      ? ['Delivery target,Count', ...targets.map(({ target, count }) => row(target, count))]
      : []),
  ].join('\n')
}
