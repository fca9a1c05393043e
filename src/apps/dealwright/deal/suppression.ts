import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { isEmail } from '#lib/email.ts'

/** Why an address can't be written to; nothing where it can. */
export const suppressionOf = (workspaceId: string, address: string) =>
  tableQuery({
    key: ['dealwright-email-suppression', workspaceId, address],
    tables: ['heraldo_suppressions'],
    enabled: isEmail(address),
    staleTime: 60_000,
    read: () =>
      callDatabase('dealwright_suppression', { p_workspace_id: workspaceId, p_email: address }),
  })
