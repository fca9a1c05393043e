/*
 * Keeps the links under which visitors read an offer: creating, ending and addressing them,
 * telling whether one still works, and fetching how much each was read.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'

export type SharedLink = Row<'offerly_shared_links'>

const listed = {
  table: 'offerly_shared_links',
  key: 'offerly-shared-links',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
} satisfies Parameters<typeof defineRecords<'offerly_shared_links'>>[0]

export const links = defineRecords({
  ...listed,
  messages: { added: 'Share link created', updated: 'Link saved' },
})

/**
 * A second definition over the same table, since the message belongs to the definition: ending a
 * link is an update too, but shouldn't say "Link saved".
 */
const ended = defineRecords({ ...listed, messages: { updated: 'Link deactivated' } })

export const deactivateLink = (id: string) => ended.update({ id, is_active: false })

export const linkAddress = ({ slug }: Pick<SharedLink, 'slug'>): string =>
  publicLink(`/offer/${slug}`)

/**
 * A link without an expiry stays open as long as it is active. The end itself is already closed:
 * with `expires_at` at 12:00:00, the link is open at 11:59:59 and shut at 12:00:00.
 */
export const isOpen = ({ is_active, expires_at }: SharedLink): boolean =>
  is_active && !(expires_at && Date.parse(expires_at) <= Date.now())

/** How often and for how long each link was read. */
export const linkFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['offerly-link-figures', workspaceId ?? null],
    tables: ['offerly_shared_links'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const figures = await callDatabase('offerly_link_figures', {
        p_workspace_id: workspaceId ?? '',
      })
      return new Map(figures.map((figure) => [figure.link_id, figure]))
    },
  })
