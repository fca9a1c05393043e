import { ChevronsUpDown, MailPlus, Plus } from 'lucide-react'
import { confirmLeave } from '#core/frame/unsavedChanges.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { DropdownMenu, MenuChoice, MenuGroup, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { tellApart } from '#core/workspaces/tellApart.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useInvitations } from '../account/useInvitations.ts'
import { useEquity } from '../EquityProvider.tsx'
import { useDemoCompanyFlags } from '../settings/useDemoCompanyFlags.ts'

const triggerClass =
  'flex items-center rounded-md text-left transition-colors hover:bg-accent data-popup-open:bg-accent'

/** Whose equity is on screen, and the way to another company or workspace. */
export function CompanySwitcher({ isCompact = false }: { isCompact?: boolean }) {
  const { company, companies, selectCompany } = useEquity()
  const { currentWorkspace, workspaces, switchWorkspace } = useWorkspace()
  const { invitations, join } = useInvitations()
  const open = invitations.filter(({ token }) => token)
  const { data: isSample } = useDemoCompanyFlags(companies.map(({ id }) => id))

  return (
    <DropdownMenu
      className="w-64"
      trigger={
        isCompact ? (
          <button
            type="button"
            data-tour="company"
            className={cn(triggerClass, 'h-7 min-w-0 gap-1.5 px-2 text-muted-foreground')}
          >
            <span title={company.name} className="truncate">
              {company.name}
            </span>
            <ChevronsUpDown aria-hidden className="size-3.5 shrink-0" />
          </button>
        ) : (
          <button
            type="button"
            data-tour="company"
            className={cn(triggerClass, 'h-11 w-full gap-2.5 px-2')}
          >
            <Avatar name={company.name} className="rounded-md" />
            <span className="flex min-w-0 flex-1 flex-col">
              <span title={company.name} className="truncate font-medium leading-4.5">
                {company.name}
              </span>
              <span className="truncate text-muted-foreground text-xs">
                {isSample?.get(company.id)
                  ? 'Sample company'
                  : currentWorkspace?.name === company.name
                    ? company.jurisdiction
                    : currentWorkspace?.name}
              </span>
            </span>
            <ChevronsUpDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          </button>
        )
      }
    >
      <MenuChoice
        label="Companies"
        value={company.id}
        onValueChange={selectCompany}
        options={companies.map(({ id, name }) => ({
          value: id,
          label: (
            <>
              <span className="min-w-0 flex-1 truncate">{name}</span>
              {isSample?.get(id) && <Badge tone="outline">Sample</Badge>}
            </>
          ),
        }))}
      />
      <MenuItem icon={Plus} onClick={() => runOffered('company.add')}>
        Add company…
      </MenuItem>
      {workspaces.length > 1 && (
        <>
          <MenuSeparator />
          <MenuChoice
            label="Workspaces"
            value={currentWorkspace?.id ?? ''}
            onValueChange={async (id) => {
              if (await confirmLeave()) switchWorkspace(id)
            }}
            options={[...tellApart(workspaces)].map(([value, label]) => ({ value, label }))}
          />
        </>
      )}
      {open.length > 0 && (
        <>
          <MenuSeparator />
          <MenuGroup label="Invitations">
            {open.map((invitation) => (
              <MenuItem key={invitation.id} icon={MailPlus} onClick={() => join(invitation)}>
                Join {invitation.workspace_name}
              </MenuItem>
            ))}
          </MenuGroup>
        </>
      )}
    </DropdownMenu>
  )
}
