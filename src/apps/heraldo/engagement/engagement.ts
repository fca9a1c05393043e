import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { sum } from '#lib/number.ts'

/** The links that were pressed most, each with its share of the first one's clicks. */
export const topLinks = (workspaceId: string | undefined, limit = 8) =>
  tableQuery({
    key: ['heraldo-top-links-global', workspaceId ?? null, limit],
    tables: ['heraldo_link_clicks'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const call = { p_workspace_id: workspaceId ?? '', p_most: limit }
      const links = await callDatabase('heraldo_top_links', call)
      const most = links[0]?.clicks ?? 1
      return links.map((link) => ({ ...link, pct: Math.round((link.clicks / most) * 100) }))
    },
  })

/** Opens by weekday, from Monday on, and hour; null while there are too few to say anything. */
export function openMatrix(hours: readonly { weekday: number; hour: number; opens: number }[]) {
  if (sum(hours.map(({ opens }) => opens)) < 10) return null
  const matrix = Array.from({ length: 7 }, () => Array.from({ length: 24 }, () => 0))
  for (const { weekday, hour, opens } of hours) matrix[(weekday + 6) % 7]![hour] = opens
  return matrix
}
