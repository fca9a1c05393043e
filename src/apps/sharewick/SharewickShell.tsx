import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { EquityProvider, useChosenCompany } from './frame/EquityProvider.tsx'
import { useOpenPlace } from './frame/navigation/useViewAddress.ts'
import { CompanyShell } from './frame/shell/CompanyShell.tsx'
import { ShellFrame } from './frame/shell/ShellFrame.tsx'
import { useEquityCompanies } from './records/companies.ts'

/** The equity product: its frame around one company, or the way to a first one. */
export default function SharewickShell() {
  const { companies, isLoading, error, refetch } = useEquityCompanies()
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
      {error && !isLoading && (
        <Notice
          tone="destructive"
          title="Your companies could not be loaded."
          actions={<Button onClick={() => refetch()}>Try again</Button>}
          className="m-auto"
        >
          {error.message}
        </Notice>
      )}
    </ShellFrame>
  )
}
