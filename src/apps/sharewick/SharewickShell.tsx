import { LoadFailure } from '#core/ui/QueryView.tsx'
import { EquityProvider, useChosenCompany } from './frame/EquityProvider.tsx'
import { useOpenPlace } from './frame/navigation/useViewAddress.ts'
import { CompanyShell } from './frame/shell/CompanyShell.tsx'
import { ShellFrame } from './frame/shell/ShellFrame.tsx'
import { useEquityCompanies } from './records/companies.ts'

/** The equity product: its frame around one company, or the way to a first one. */
export default function SharewickShell() {
  const { companies, query } = useEquityCompanies()
  const { company, selectCompany } = useChosenCompany(companies)
  const open = useOpenPlace()

  if (company) {
    return (
      <EquityProvider
        key={company.id}
        company={company}
        companies={companies}
        selectCompany={selectCompany}
        navigate={open}
      >
        <CompanyShell />
      </EquityProvider>
    )
  }
  return (
    <ShellFrame>
      {query.error && (
        <LoadFailure
          title="Your companies could not be loaded."
          error={query.error}
          onRetry={query.refetch}
          className="m-auto"
        />
      )}
    </ShellFrame>
  )
}
