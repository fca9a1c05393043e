import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf, toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches, type WorkspaceRole } from '#core/workspaces/workspaces.ts'
import { readOneOf } from '#lib/read.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { type Capability, type FinanceArea, fullCapability } from './capabilities.ts'

const roles = ['ledgra_admin', 'ledgra_bookkeeper', 'ledgra_viewer'] as const
export type FinanceRoleName = (typeof roles)[number]

export interface FinanceRole {
  role: FinanceRoleName
  isAdmin: boolean
  isBookkeeper: boolean
  isViewer: boolean
  canWriteAccounts: boolean
  canManageStructure: boolean
  isLoading: boolean
  /** Set when the role could not be read; until then nothing is known of it. */
  error: Error | null
  refetch: () => unknown
  /** What the role allows, by full name such as "sales.edit"; undefined until it is known. */
  capabilities: ReadonlySet<string> | undefined
  workspaceRole: WorkspaceRole
  canEdit: boolean
  canManage: boolean
  canAdmin: boolean
  isOwner: boolean
  workspaceId: string | null
}

/** The role that a place in the workspace gives, for a backend that has no finance roles of its own. */
export async function financeRoleFromWorkspace(companyId: string): Promise<FinanceRoleName> {
  const { data: session } = await supabase.auth.getSession()
  const userId = session.session?.user.id
  if (!userId) return 'ledgra_viewer'
  const company = dataOf(
    await supabase
      .from('ledgra_companies')
      .select('workspace_id')
      .eq('id', companyId)
      .maybeSingle(),
  )
  if (!company) return 'ledgra_viewer'
  const member = dataOf(
    await supabase
      .from('workspace_members')
      .select('role')
      .eq('workspace_id', company.workspace_id)
      .eq('user_id', userId)
      .maybeSingle(),
  )
  if (member?.role === 'owner' || member?.role === 'admin') return 'ledgra_admin'
  return member?.role === 'editor' ? 'ledgra_bookkeeper' : 'ledgra_viewer'
}

async function readRole(companyId: string): Promise<FinanceRoleName> {
  try {
    const role = await callDatabase('ledgra_user_role', { p_company_id: companyId })
    return readOneOf(role, roles, 'ledgra_viewer')
  } catch (cause) {
    const { kind, message } = toBackendError(cause)
    if (kind !== 'missing_function' && !/schema cache/i.test(message)) throw cause
    return financeRoleFromWorkspace(companyId)
  }
}

/** The user's role in a company, with all that it allows. */
export const roleIn = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-role', companyId],
    tables: ['ledgra_members', 'ledgra_roles', 'workspace_members'],
    enabled: companyId !== null,
    staleTime: 300_000,
    read: async () => {
      const id = companyId ?? ''
      const [role, capabilities] = await Promise.all([
        readRole(id),
        callDatabase('ledgra_my_capabilities', { p_company_id: id }),
      ])
      return { role, capabilities: new Set<string>(capabilities) }
    },
  })

/** What the user is in the active company. The database decides again; this spares people a refusal. */
export function useFinanceRole(): FinanceRole {
  const { user } = useAuth()
  const company = useActiveCompany()
  const { workspaces } = useWorkspace()
  const { data, isLoading, error, refetch } = useQuery(roleIn(company?.id ?? null))
  const workspaceId = company?.workspace_id ?? null
  const workspace = workspaces.find(({ id }) => id === workspaceId)
  const workspaceRole =
    workspace && workspace.created_by === user?.id ? 'owner' : (workspace?.role ?? 'viewer')

  return useMemo(() => {
    const role = data?.role ?? 'ledgra_viewer'
    const isAdmin = role === 'ledgra_admin'
    const isBookkeeper = isAdmin || role === 'ledgra_bookkeeper'
    const isWorkspaceAdmin = reaches(workspaceRole, 'admin')
    return {
      role,
      isAdmin,
      isBookkeeper,
      isViewer: role === 'ledgra_viewer',
      canWriteAccounts: isBookkeeper,
      canManageStructure: isAdmin,
      isLoading,
      error,
      refetch,
      capabilities: data?.capabilities,
      workspaceRole,
      canEdit: reaches(workspaceRole, 'editor'),
      canManage: isWorkspaceAdmin,
      canAdmin: isWorkspaceAdmin,
      isOwner: workspaceRole === 'owner',
      workspaceId,
    }
  }, [data, isLoading, error, refetch, workspaceRole, workspaceId])
}

/** Whether a role grants a capability; an action alone is looked up in the area given. */
export const hasCapability = (
  { capabilities }: Pick<FinanceRole, 'capabilities'>,
  capability: Capability,
  area: FinanceArea = 'accounting',
): boolean => capabilities?.has(fullCapability(capability, area)) ?? false
