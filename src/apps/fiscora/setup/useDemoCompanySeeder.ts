import { useMutation } from '@tanstack/react-query'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { localToday } from '#lib/day.ts'
import { demoCompanies } from './demoCompanies.ts'
import { planCompany } from './planCompany.ts'
import { setUpCompany } from './setUpCompany.ts'

interface Seed {
  demoKey: string
  workspaceId: string
}

/** Sets up a company to look around in, with a year of books. */
export function useDemoCompanySeeder() {
  const { user } = useAuth()
  const seedDemoCompany = useMutation({
    mutationFn: async ({ demoKey, workspaceId }: Seed) => {
      if (!user) throw new Error('Not authenticated')
      const demo = demoCompanies.find(({ key }) => key === demoKey)
      if (!demo) throw new Error(`Unknown demo company "${demoKey}"`)
      const plan = planCompany(demo.entries)
      const settings = { ...plan.company.settings, demo: { key: demoKey } }
      const { id, name } = await setUpCompany({
        id: crypto.randomUUID(),
        workspaceId,
        userId: user.id,
        plan: { ...plan, company: { ...plan.company, settings } },
        entries: demo.books(localToday()),
      })
      return { companyId: id, name }
    },
  })
  return { seedDemoCompany }
}
