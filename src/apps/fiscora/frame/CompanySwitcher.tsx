import { ChevronsUpDown, Plus } from 'lucide-react'
import { confirmLeave } from '#core/frame/unsavedChanges.ts'
import { DropdownMenu, MenuChoice, MenuItem } from '#core/ui/Menu.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { CompanyAvatar } from './CompanyAvatar.tsx'
import { useCompanyContext } from './FinanceAppState.tsx'
import { useCompanies } from './useCompanies.ts'
import { useWorkspaceForCompanies } from './useWorkspaceForCompanies.ts'

/** Whose books are open, and the way to another company. */
export function CompanySwitcher() {
  const { companies, activeCompany } = useCompanies()
  const { activeSection, setActiveSection, setCompanyId, setShowOnboarding } = useCompanyContext()
  const { workspaces } = useWorkspace()
  const canAdd = useWorkspaceForCompanies() !== undefined
  if (!activeCompany) return null
  const workspace = workspaces.find(({ id }) => id === activeCompany.workspace_id)

  const choose = async (id: string) => {
    if (id === activeCompany.id || !(await confirmLeave())) return
    setCompanyId(id)
    // A record that is open belongs to the company that is left.
    if (activeSection !== 'settings') setActiveSection(activeSection)
  }

  return (
    <DropdownMenu
      className="w-64"
      trigger={
        <button
          type="button"
          className="flex h-11 w-full items-center gap-2.5 rounded-md px-2 text-left transition-colors hover:bg-accent data-popup-open:bg-accent"
        >
          <CompanyAvatar company={activeCompany} />
          <span className="flex min-w-0 flex-1 flex-col">
            <span title={activeCompany.name} className="truncate font-medium leading-4.5">
              {activeCompany.name}
            </span>
            <span className="truncate text-muted-foreground text-xs">
              {workspace && workspace.name !== activeCompany.name
                ? workspace.name
                : activeCompany.base_currency}
            </span>
          </span>
          <ChevronsUpDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        </button>
      }
    >
      <MenuChoice
        label="Companies"
        value={activeCompany.id}
        onValueChange={choose}
        options={companies.map(({ id, name, base_currency }) => ({
          value: id,
          label: (
            <>
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <span className="text-muted-foreground text-xs">{base_currency}</span>
            </>
          ),
        }))}
      />
      {canAdd && (
        <MenuItem
          icon={Plus}
          onClick={async () => {
            if (await confirmLeave()) setShowOnboarding(true)
          }}
        >
          Add company…
        </MenuItem>
      )}
    </DropdownMenu>
  )
}
