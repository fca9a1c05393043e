import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { monthNames } from '#lib/day.ts'
import { CapabilityGate } from '../access/CapabilityGate.tsx'
import { CompanyAvatar } from '../frame/CompanyAvatar.tsx'
import type { FinanceCompany } from '../frame/companies.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useCompanies } from '../frame/useCompanies.ts'
import { useWorkspaceForCompanies } from '../frame/useWorkspaceForCompanies.ts'
import { demoCompanies } from '../setup/demoCompanies.ts'
import { useOpenDemo } from '../setup/useOpenDemo.ts'
import { DeleteCompanyDialog } from './DeleteCompanyDialog.tsx'

/** The user's companies: open another one, add one, end the one that is open. */
export default function CompaniesPanel() {
  const { companies, activeCompany } = useCompanies()
  const { setCompanyId, setShowOnboarding } = useCompanyContext()
  const canAdd = useWorkspaceForCompanies() !== undefined
  const [deleting, setDeleting] = useState<FinanceCompany>()

  return (
    <>
      <SettingList>
        {companies.map((company) => (
          <div key={company.id} className="flex items-center gap-3">
            <CompanyAvatar company={company} className="size-8" />
            <div className="min-w-0 flex-1">
              <p className="truncate font-medium">{company.name}</p>
              <p className="truncate text-muted-foreground text-xs">
                {company.base_currency} · Fiscal year from{' '}
                {monthNames[company.fiscal_year_start - 1]}
              </p>
            </div>
            {company.id === activeCompany?.id ? (
              <>
                <Badge tone="primary">Open</Badge>
                <CapabilityGate capability="admin">
                  <IconButton
                    icon={Trash2}
                    label={`Delete ${company.name}`}
                    onClick={() => setDeleting(company)}
                  />
                </CapabilityGate>
              </>
            ) : (
              <Button variant="outline" size="sm" onClick={() => setCompanyId(company.id)}>
                Open
              </Button>
            )}
          </div>
        ))}
      </SettingList>
      {canAdd && (
        <Button variant="outline" className="mt-4" onClick={() => setShowOnboarding(true)}>
          <Plus aria-hidden /> Add company
        </Button>
      )}
      {canAdd && <DemoCompanies />}
      {deleting && (
        <DeleteCompanyDialog company={deleting} onClose={() => setDeleting(undefined)} />
      )}
    </>
  )
}

/** Books to look around in: each is a company of its own, which can be deleted like any other. */
function DemoCompanies() {
  const { openDemo, busyDemo } = useOpenDemo()
  return (
    <SettingList title="Demo companies">
      {demoCompanies.map(({ key, entries, description }) => (
        <div key={key} className="flex items-center gap-3">
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium">{entries.name}</p>
            <p className="text-muted-foreground text-xs">{description}</p>
          </div>
          <Button
            variant="outline"
            size="sm"
            busy={busyDemo === key}
            disabled={busyDemo !== undefined}
            onClick={() => openDemo(key)}
          >
            Set up
          </Button>
        </div>
      ))}
    </SettingList>
  )
}
