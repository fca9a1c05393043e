import { useMemo } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { type AccessRole, accessKey, normalizeAccessConfig, resolveAccessRole } from './access.ts'
import { useEquitySettings } from './useEquitySettings.ts'

export interface CompanyAccess {
  role?: AccessRole
  source?: 'super-admin' | 'workspace-admin' | 'person' | 'domain' | 'default'
  /** The role to hold people to; without one they see everything. The database does the same. */
  restriction?: Exclude<AccessRole, 'admin' | 'none'>
}

/** What the signed-in user may see of a company. */
export function useCompanyAccess(companyId: string | null | undefined) {
  const { user } = useAuth()
  const { isSuperAdmin, isLoadingSuperAdmin } = useSuperAdmin()
  const { currentWorkspace, loading } = useWorkspace()
  const { meta, isLoading, error } = useEquitySettings(companyId)
  const config = useMemo(() => normalizeAccessConfig(meta[accessKey]), [meta])

  const find = (): CompanyAccess => {
    if (isSuperAdmin) return { role: 'admin', source: 'super-admin' }
    if (reaches(currentWorkspace?.role, 'admin'))
      return { role: 'admin', source: 'workspace-admin' }
    const found = resolveAccessRole(config, user?.email)
    if (!found) return {}
    // Shares of their own stay in sight, also for those who have no other part in the company.
    if (found.role === 'none') return { ...found, restriction: 'employee' }
    return { ...found, restriction: found.role === 'admin' ? undefined : found.role }
  }
  return { ...find(), config, isLoading: isLoadingSuperAdmin || loading || isLoading, error }
}
