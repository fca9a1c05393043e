import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { MemberRole } from './memberRoles.ts'

type OpenInvitation = Pick<Row<'workspace_invitations'>, 'id' | 'email' | 'role' | 'expires_at'>

/** Who was invited as a member and has not come yet. Only admins may read it. */
export function useOpenInvitations(workspaceId: string | undefined, isAdmin: boolean) {
  const { data = [] } = useQuery(
    tableQuery<OpenInvitation[]>({
      key: ['workspace-open-invitations', workspaceId ?? null],
      tables: ['workspace_invitations'],
      enabled: isAdmin && Boolean(workspaceId),
      read: async (signal) =>
        dataOf(
          await supabase
            .from('workspace_invitations')
            .select('id, email, role, expires_at')
            .eq('workspace_id', workspaceId ?? '')
            .is('accepted_at', null)
            // Guests of companies stand with them.
            .or('role.neq.guest,employee_id.not.is.null')
            .order('email')
            .abortSignal(signal),
        ) ?? [],
    }),
  )
  return data
}

/** Invites an address into the workspace; whoever accepts lands in the app. */
export const inviteToWorkspace = (
  workspaceId: string,
  email: string,
  role: Exclude<MemberRole, 'guest'>,
  app: string | undefined,
) =>
  write({
    run: () => callFunction('invite-to-workspace', { workspaceId, email, role, app }),
    changes: ['workspace_invitations'],
    failure: false,
  })

export const withdrawInvitation = (id: string) =>
  write<void>({
    run: async () => {
      const gone = dataOf(
        await supabase.from('workspace_invitations').delete().eq('id', id).select('id'),
      )
      if (!gone?.length) throw new BackendError('refused', 'This invitation is no longer open.')
    },
    changes: ['workspace_invitations'],
    success: 'Invitation withdrawn',
  })
