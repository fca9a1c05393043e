import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { pageSettings, publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  buildPortalAcceptLink,
  defaultPortalSettings,
  normalizePortalSettings,
  type PortalSettings,
  type PortalType,
} from '#lib/ledger/portalAccess.ts'

export const portalSettingsOf = (companyId: string | null) =>
  tableQuery<PortalSettings>({
    key: ['fiscora-portal-settings', companyId],
    tables: ['ledgra_portal_settings'],
    enabled: companyId !== null,
    read: async () => {
      const row = dataOf(
        await supabase
          .from('ledgra_portal_settings')
          .select()
          .eq('company_id', companyId!)
          .maybeSingle(),
      )
      if (!row) return defaultPortalSettings(companyId!)
      const { id, created_by, created_at, updated_at, ...settings } = row
      return {
        ...settings,
        support_email: row.support_email ?? '',
        custom_message: row.custom_message ?? '',
      }
    },
  })

export const savePortalSettings = (settings: PortalSettings) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('ledgra_portal_settings')
          .upsert(normalizePortalSettings(settings), { onConflict: 'company_id' })
          .select('id')
          .single(),
      ),
    changes: ['ledgra_portal_settings'],
    failure: false,
  })

export interface PortalAccess {
  identities: Row<'ledgra_portal_identities'>[]
  invites: Row<'ledgra_portal_invites'>[]
  /** Nobody sees them who may not invite. */
  links: Row<'ledgra_portal_links'>[]
  log: Row<'ledgra_portal_access_log'>[]
}

/** Who may enter, who is invited, and what happened at the door, the newest first. */
export const portalAccessOf = (companyId: string | null) =>
  tableQuery<PortalAccess>({
    key: ['fiscora-portal-access', companyId],
    tables: [
      'ledgra_portal_identities',
      'ledgra_portal_invites',
      'ledgra_portal_links',
      'ledgra_portal_access_log',
    ],
    enabled: companyId !== null,
    read: async () => {
      const newest = async <Table extends TableName>(table: Table, most: number) =>
        (dataOf(
          await supabase
            .from(table as 'ledgra_portal_invites')
            .select()
            .eq('company_id', companyId!)
            .order('created_at', { ascending: false })
            .order('id')
            .limit(most),
        ) ?? []) as unknown as Row<Table>[]
      const [identities, invites, log, links] = await Promise.all([
        newest('ledgra_portal_identities', 200),
        newest('ledgra_portal_invites', 100),
        newest('ledgra_portal_access_log', 100),
        newest('ledgra_portal_links', 500),
      ])
      return { identities, invites, log, links }
    },
  })

const changes = [
  'ledgra_portal_identities',
  'ledgra_portal_invites',
  'ledgra_portal_links',
  'ledgra_portal_access_log',
  'ledgra_portal_settings',
  'ledgra_contacts',
] as const

/** A write that reached no row was refused, and must not look like access taken back. */
function changedOne(rows: readonly unknown[] | null) {
  if (!rows?.length) {
    throw new BackendError('refused', 'Your role in this company doesn’t take access back.')
  }
}

export const revokeInvite = (id: string) =>
  write({
    run: async () =>
      changedOne(
        dataOf(
          await supabase
            .from('ledgra_portal_invites')
            .update({ revoked_at: new Date().toISOString() })
            .eq('id', id)
            .select('id'),
        ),
      ),
    changes,
    success: 'Invite revoked',
    failure: 'Failed to revoke invite',
  })

export const revokeIdentity = (id: string) =>
  write({
    run: async () =>
      changedOne(
        dataOf(
          await supabase
            .from('ledgra_portal_identities')
            .update({ status: 'revoked', revoked_at: new Date().toISOString() })
            .eq('id', id)
            .select('id'),
        ),
      ),
    changes,
    success: 'Access revoked',
    failure: 'Failed to revoke access',
  })

export interface PortalInvitation {
  email: string
  portal_type: PortalType
  contact_id: string | null
  accountant_scope: string
  days: number
}

/** Invites someone and mails them their link; without a mail server the link is there to copy. */
export const inviteToPortal = (companyId: string, { days, ...invite }: PortalInvitation) =>
  write({
    run: async () => {
      const link = (await callDatabase('ledgra_invite_to_portal', {
        p_company_id: companyId,
        p_invite: { ...invite, days },
      })) as { id: string; token: string }
      const { sent } = await mailPortalLink(link.id)
      return { sent, url: portalLink(link.token) }
    },
    changes,
    failure: false,
  })

export const mailPortalLink = (linkId: string) =>
  callFunction('fiscora-portal-invite', { link_id: linkId })

/** On a desktop the page's own address means nothing outside; the configured one does. */
export const portalLink = (token: string) =>
  buildPortalAcceptLink(pageSettings().publicUrl ?? publicLink('/'), token)
