import { BookOpenCheck } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { PageHeader, Section } from '#core/ui/Page.tsx'
import { monthNames } from '#lib/day.ts'
import { hasCapability, useFinanceRole } from '../access/financeRole.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { sections } from '../frame/sections.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { FinanceEmptyState } from '../kit/states.tsx'
import { useModulePrefs } from '../modules/modulePrefs.ts'

/** The company that is open, and the ways into its books. */
export default function CompanyOverview() {
  const company = useActiveCompany()
  const role = useFinanceRole()
  const { isVisible } = useModulePrefs()
  const { setActiveSection } = useCompanyContext()
  if (!company) return null
  const offered = sections.filter(
    ({ key, area, view }) =>
      key !== 'dashboard' &&
      !view.isUnlisted &&
      isVisible(key) &&
      hasCapability(role, 'view', area),
  )
  const groups = [...new Set(offered.map(({ group }) => group))]

  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-6">
      <PageHeader
        title={company.name}
        description={`Books in ${company.base_currency}, fiscal year from ${monthNames[company.fiscal_year_start - 1]}`}
      />
      {groups.map((group) => (
        <Section key={group} title={group}>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-2">
            {offered
              .filter((section) => section.group === group)
              .map(({ key, label, icon: Icon }) => (
                <li key={key}>
                  <Link
                    to={`/fiscora/${key}`}
                    className="flex h-11 items-center gap-3 rounded-lg border bg-card px-3 transition-colors hover:border-input/60 hover:bg-muted"
                  >
                    <Icon aria-hidden className="size-4 shrink-0 text-primary" />
                    <span className="truncate font-medium">{label}</span>
                  </Link>
                </li>
              ))}
          </ul>
        </Section>
      ))}
      {groups.length === 0 && (
        <FinanceEmptyState
          icon={BookOpenCheck}
          title="Nothing of these books is switched on for you"
          description="The settings say which modules you see."
          action={
            <Button size="sm" onClick={() => setActiveSection('settings')}>
              Open settings
            </Button>
          }
        />
      )}
    </div>
  )
}
