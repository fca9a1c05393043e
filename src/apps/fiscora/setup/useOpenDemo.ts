import { useState } from 'react'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useWorkspaceForCompanies } from '../frame/useWorkspaceForCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { useDemoCompanySeeder } from './useDemoCompanySeeder.ts'

/** Makes a demo company and opens it. */
export function useOpenDemo() {
  const workspace = useWorkspaceForCompanies()
  const { setCompanyId, setShowOnboarding } = useCompanyContext()
  const { seedDemoCompany } = useDemoCompanySeeder()
  const [busyDemo, setBusyDemo] = useState<string>()

  const openDemo = async (demoKey: string) => {
    if (!workspace) return financeToast.error('No workspace found')
    setBusyDemo(demoKey)
    try {
      const { companyId, name } = await seedDemoCompany.mutateAsync({
        demoKey,
        workspaceId: workspace.id,
      })
      setCompanyId(companyId)
      setShowOnboarding(false)
      financeToast.success(`${name} is ready to explore`)
    } catch (cause) {
      financeToast.error(cause instanceof Error ? cause.message : 'Demo setup failed')
    } finally {
      setBusyDemo(undefined)
    }
  }
  return { openDemo, busyDemo }
}
