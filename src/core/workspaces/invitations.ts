import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readFilled, readObject } from '#lib/read.ts'

const pendingInvitations = (userId: string | undefined) =>
  tableQuery({
    key: ['pending-invitations', userId ?? null],
    tables: ['workspace_invitations'],
    enabled: Boolean(userId),
    read: (): Promise<PendingInvitation[]> => callDatabase('my_workspace_invitations', {}),
  })

/** Who invites by a link, read before anyone has signed in. None for one that is used up. */
export function useInvitationBehind(token: string | null) {
  const { data: invitation, isLoading } = useQuery(
    tableQuery({
      key: ['invitation-behind', token],
      tables: [],
      enabled: Boolean(token),
      read: async () => {
        const [found] = await callDatabase('read_workspace_invitation', { p_token: token ?? '' })
        return found ?? null
      },
    }),
  )
  return { invitation, isLoading }
}

type Row = Awaited<ReturnType<typeof callDatabase<'my_workspace_invitations'>>>[number]

export interface PendingInvitation extends Omit<Row, 'token'> {
  /** Missing until the user has shown that the address is theirs; the link they got still works. */
  token: string | null
}

const none: PendingInvitation[] = []

/** The invitations that wait for the signed-in user's address. */
export function usePendingInvitations() {
  const { user } = useAuth()
  const {
    data: invitations = none,
    isLoading,
    error,
    refetch,
  } = useQuery(pendingInvitations(user?.id))
  return { invitations, isLoading, error, refetch }
}

/** Joins the workspace of an invitation. The caller then refreshes the workspace list. */
const acceptInvitation = (token: string) =>
  write({
    run: async () => {
      const result = readObject(
        await callDatabase('accept_workspace_invitation', { p_token: token }),
      )
      if (result.success !== true)
        throw new Error(readFilled(result.error) ?? 'Failed to accept invitation')
      toast.success(`Joined ${readFilled(result.workspace_name) ?? 'the workspace'}`)
      return {
        workspaceId: readFilled(result.workspace_id),
        app: readFilled(result.app),
        companyId: readFilled(result.company_id),
      }
    },
    changes: ['workspace_invitations'],
  })

export const useAcceptWorkspaceInvitation = () => acceptInvitation
