import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

/** How many were sent, opened and clicked on each of the last days. */
export const activityMix = (workspaceId: string | undefined, days = 7) =>
  tableQuery({
    key: ['heraldo-activity-mix', workspaceId ?? null, days],
    tables: ['heraldo_counts'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_activity_mix', { p_workspace_id: workspaceId ?? '', p_days: days }),
  })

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

/** Opens by weekday and hour, or null while there are too few. */
export const engagementMatrix = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-engagement-matrix', workspaceId ?? null],
    tables: ['heraldo_open_events'],
    enabled: Boolean(workspaceId),
    staleTime: 300_000,
    read: async () =>
      (await callDatabase('heraldo_engagement_matrix', {
        p_workspace_id: workspaceId ?? '',
      })) as number[][] | null,
  })
