import { Copy, Link2, Pause, Play, Settings2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { deleteCommand } from '../../parts/recordCommands.ts'
import { linkColumns } from '../../portals/linkColumns.tsx'
import { PortalLinkDialog, type PortalPerson } from '../../portals/PortalLinkDialog.tsx'
import { type PortalShareLink, useInvestorPortalSettings } from '../../records/investorPortal.ts'
import { PortalLook } from './PortalLook.tsx'

/** The links under which people see their own equity, and how the portal looks. */
export default function InvestorPortal() {
  const { companyId, format } = useEquity()
  const { currentWorkspace } = useWorkspace()
  const { linkQuery, toggleToken, deleteToken } = useInvestorPortalSettings(companyId)
  const [opened, setOpened] = useState<PortalPerson | 'new'>()

  if (!reaches(currentWorkspace?.role, 'admin')) {
    return <Notice>Workspace admins decide who gets a link to their equity.</Notice>
  }

  const open = ({ label, email, shareholder_id }: PortalShareLink) =>
    setOpened({ name: label ?? email ?? 'Holder', email, shareholderId: shareholder_id })
  const columns: Column<PortalShareLink>[] = [
    {
      id: 'person',
      header: 'Person',
      sort: (link) => link.label ?? link.email,
      cell: (link) => <span className="font-medium">{link.label ?? link.email ?? '—'}</span>,
    },
    ...linkColumns<PortalShareLink>(format, 'Paused'),
    { id: 'email', header: 'E-mail', sort: (link) => link.email, cell: (link) => link.email },
  ]
  const commandsOf = (link: PortalShareLink): Command[] => [
    {
      id: `portal.copy.${link.id}`,
      label: 'Copy link',
      icon: Copy,
      run: () => copyLink(publicLink(`/equity/${link.token}`)),
    },
    {
      id: `portal.open.${link.id}`,
      label: 'Date or send',
      icon: Settings2,
      run: () => open(link),
    },
    {
      id: `portal.toggle.${link.id}`,
      label: link.is_active ? 'Pause' : 'Resume',
      icon: link.is_active ? Pause : Play,
      run: () => toggleToken({ id: link.id, is_active: !link.is_active }),
    },
    {
      ...deleteCommand({
        id: `portal.revoke.${link.id}`,
        available: true,
        label: 'Revoke',
        title: `Revoke the link of ${link.label ?? link.email}?`,
        description: 'It stops working at once, also for whoever has the page open.',
        remove: () => deleteToken(link.id),
      }),
      icon: Trash2,
    },
  ]

  return (
    <div className="@container max-w-6xl">
      <div className="grid grid-cols-1 items-start gap-6 @3xl:grid-cols-[minmax(0,1fr)_17rem]">
        <Section
          title="Personal links"
          description="Each shows one person their own shares, options and papers, never the cap table."
          actions={
            <Button size="sm" onClick={() => setOpened('new')}>
              <Link2 aria-hidden /> New link
            </Button>
          }
        >
          <DataTable
            label="Portal links"
            columns={columns}
            rows={linkQuery.data}
            query={linkQuery}
            rowId={(link) => link.id}
            onOpen={open}
            rowCommands={commandsOf}
            empty={
              <EmptyState
                icon={Link2}
                title="No links yet"
                description="Employees and investors see what they hold and what vests next, without an account."
                actionLabel="New link"
                onAction={() => setOpened('new')}
              />
            }
          />
        </Section>
        <PortalLook companyId={companyId} />
        {opened && (
          <PortalLinkDialog
            person={opened === 'new' ? undefined : opened}
            onClose={() => setOpened(undefined)}
          />
        )}
      </div>
    </div>
  )
}
