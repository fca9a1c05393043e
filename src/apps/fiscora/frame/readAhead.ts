import { queryClient } from '#core/data/queries.ts'
import { roleIn } from '../access/financeRole.ts'
import { modulePrefsOf } from '../modules/modulePrefs.ts'
import { rememberedCompany } from './FinanceAppState.tsx'
import { sections } from './sections.ts'

/** Asks at once for what the first screen will need, and not only when the companies are there. */
export function readAhead(userId: string | undefined, section: string): void {
  sections.find(({ key }) => key === section)?.preload()
  const companyId = rememberedCompany(userId)
  if (!userId || !companyId) return
  void queryClient.prefetchQuery(roleIn(companyId))
  void queryClient.prefetchQuery(modulePrefsOf(userId, companyId))
}
