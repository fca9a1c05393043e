import { BadgePlus, Check, DoorOpen, Link2, Pencil, Plus, Send, Users, Wallet } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { Day } from '#lib/day.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { grantsEndingWith, liveGrantsOf, recipientOf } from '#lib/grants/leaving.ts'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { CourseProgressCard } from '../learn/course/CourseProgressCard.tsx'
import { optionsOf } from '../parts/optionsOf.ts'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import { OfferLinkDialog } from '../portals/OfferLinkDialog.tsx'
import { PortalLinkDialog } from '../portals/PortalLinkDialog.tsx'
import { useGrants } from '../records/grants.ts'
import { AcceptDialog } from './AcceptDialog.tsx'
import { BudgetSheet } from './BudgetSheet.tsx'
import { GrantDetailSheet } from './GrantDetailSheet.tsx'
import { GrantEditDialog } from './GrantEditDialog.tsx'
import { GrantFigures } from './GrantFigures.tsx'
import { useGrantColumns } from './grantColumns.tsx'
import { LeaveDialog } from './LeaveDialog.tsx'
import { NewGrantDialog } from './NewGrantDialog.tsx'
import { type TermedGrant, useGrantBook } from './useGrantBook.ts'

const filters = {
  running: { label: 'Outstanding', fits: isOutstanding },
  left: {
    label: 'People who left',
    fits: (grant: TermedGrant) => isOutstanding(grant) && Boolean(grant.termination_date),
  },
  closed: { label: 'Closed', fits: (grant: TermedGrant) => !isOutstanding(grant) },
  all: { label: 'All grants', fits: () => true },
}

type Opened =
  | { as: 'details' | 'edit' | 'offer' | 'portal'; id: string }
  | { as: 'leave'; id: string; lastDay: Day | null; before?: string | null }
  | { as: 'accept'; offers: TermedGrant[] }
  | { as: 'new' | 'budget' }

/** Who holds which grants, how far they have vested, and what is left to grant. */
export function GrantRegister({ onOpenStudio }: { onOpenStudio: () => void }) {
  const { companyId, canEdit, restriction } = useEquity()
  // Someone who sees only their own grants would be told a wrong remainder.
  const isAdmin = reaches(useWorkspace().currentWorkspace?.role, 'admin')
  const seesPool = restriction !== 'employee'
  const { archiveGrant, restoreGrant, deleteGrant } = useGrants(companyId)
  const { grants, today, query } = useGrantBook()
  const columns = useGrantColumns(today)
  const [filter, setFilter] = useState<keyof typeof filters>('running')
  const [search, setSearch] = useState('')
  const [opened, setOpened] = useState<Opened>()
  const close = () => setOpened(undefined)

  const listed = useMemo(
    () =>
      grants.filter(
        (grant) =>
          filters[filter].fits(grant) &&
          matchesSearch(search, [grant.recipient_name, grant.recipient_email]),
      ),
    [grants, filter, search],
  )
  const chosen = opened && 'id' in opened ? grants.find(({ id }) => id === opened.id) : undefined
  const allOf = (grant: TermedGrant) => liveGrantsOf([recipientOf(grant)], grants)
  const endingWith = (grant: TermedGrant, before = grant.termination_date) =>
    grantsEndingWith([grant.termination_date, before], allOf(grant))
  const leave = ({ id, termination_date }: TermedGrant) =>
    setOpened({ as: 'leave', id, lastDay: termination_date ?? today })

  const add: Command = {
    id: 'grant.add',
    label: 'New grant',
    icon: Plus,
    available: canEdit,
    run: () => setOpened({ as: 'new' }),
  }
  const studio: Command = {
    id: 'grant.studio',
    label: 'Granting studio',
    icon: Users,
    available: canEdit,
    run: onOpenStudio,
  }
  const budget: Command = {
    id: 'grant.budget',
    label: 'Budget',
    icon: Wallet,
    available: seesPool,
    run: () => setOpened({ as: 'budget' }),
  }
  useCommands([add, studio, budget])

  const accept = (id: string, rows: TermedGrant[]): Command => {
    const offers = rows.filter((grant) => grant.status === 'offered' && !grant.archived_at)
    return {
      id,
      label: 'Mark as accepted',
      icon: Check,
      available: isAdmin && offers.length > 0,
      run: () => setOpened({ as: 'accept', offers }),
    }
  }
  const commandsOf = (grant: TermedGrant): Command[] => [
    ...(grant.status === 'offered'
      ? [
          {
            id: `grant.offer.${grant.id}`,
            label: 'Offer by link',
            icon: Send,
            available: canEdit && !grant.archived_at,
            run: () => setOpened({ as: 'offer', id: grant.id }),
          },
          accept(`grant.accept.${grant.id}`, [grant]),
        ]
      : []),
    ...(isAdmin
      ? [
          {
            id: `grant.portal.${grant.id}`,
            label: 'Equity portal',
            icon: Link2,
            available: !grant.archived_at,
            run: () => setOpened({ as: 'portal', id: grant.id }),
          },
        ]
      : []),
    {
      id: `grant.edit.${grant.id}`,
      label: 'Edit',
      icon: Pencil,
      available: canEdit && !grant.archived_at,
      run: () => setOpened({ as: 'edit', id: grant.id }),
    },
    {
      id: `grant.leave.${grant.id}`,
      label: grant.termination_date ? 'Change last day' : 'Record leaving',
      icon: DoorOpen,
      available: canEdit && isOutstanding(grant),
      run: () => leave(grant),
    },
    archiveCommand({
      kind: 'grant',
      record: grant,
      available: canEdit,
      archive: archiveGrant,
      restore: restoreGrant,
    }),
    deleteCommand({
      id: `grant.delete.${grant.id}`,
      available: canEdit,
      title: `Delete the grant of ${grant.recipient_name}?`,
      description: 'Nothing of it stays on record. To keep the history, archive it instead.',
      remove: () => deleteGrant(grant.id),
    }),
  ]

  return (
    <>
      <GrantFigures />
      {!seesPool && <CourseProgressCard />}
      <Toolbar>
        <SearchField
          label="Search grants"
          className="w-52"
          value={search}
          onValueChange={setSearch}
        />
        <Select
          aria-label="Show"
          className="w-40"
          options={optionsOf(filters)}
          value={filter}
          onValueChange={setFilter}
        />
        <div className="ml-auto flex flex-wrap gap-2">
          {seesPool && <CommandButton command={budget} variant="ghost" size="sm" />}
          {canEdit && (
            <>
              <CommandButton command={studio} size="sm" />
              <CommandButton command={add} variant="default" size="sm" />
            </>
          )}
        </div>
      </Toolbar>
      <DataTable
        label="Grants"
        fill
        columns={columns}
        rows={query.data && listed}
        query={query}
        rowId={(grant) => grant.id}
        onOpen={(grant) => setOpened({ as: 'details', id: grant.id })}
        rowCommands={canEdit ? commandsOf : undefined}
        selectionCommands={canEdit ? (rows) => [accept('grant.accept', rows)] : undefined}
        empty={
          grants.length > 0 ? (
            <EmptyState
              icon={BadgePlus}
              title="No grants found"
              description="Try another name or show all grants."
            />
          ) : (
            <EmptyState
              icon={BadgePlus}
              title="No grants yet"
              description="Options and stock awards will be listed here, with what has vested of each."
              {...(canEdit && {
                actionLabel: 'New grant',
                onAction: () => setOpened({ as: 'new' }),
                secondaryAction: { label: 'Grant to a group', onClick: onOpenStudio },
              })}
            />
          )
        }
      />
      {opened?.as === 'new' && <NewGrantDialog onClose={close} />}
      {opened?.as === 'accept' && <AcceptDialog offers={opened.offers} onClose={close} />}
      {opened?.as === 'budget' && <BudgetSheet onClose={close} />}
      {chosen && opened?.as === 'offer' && <OfferLinkDialog grant={chosen} onClose={close} />}
      {chosen && opened?.as === 'portal' && (
        <PortalLinkDialog
          person={{
            name: chosen.recipient_name,
            email: chosen.recipient_email,
            shareholderId: chosen.shareholder_id,
          }}
          onClose={close}
        />
      )}
      {chosen && opened?.as === 'edit' && (
        <GrantEditDialog
          grant={chosen}
          others={endingWith(chosen).filter(({ id }) => id !== chosen.id)}
          onLeave={(lastDay, before) => setOpened({ as: 'leave', id: chosen.id, lastDay, before })}
          onClose={close}
        />
      )}
      {chosen && opened?.as === 'leave' && (
        <LeaveDialog
          name={chosen.recipient_name}
          grants={endingWith(chosen, opened.before)}
          lastDay={opened.lastDay}
          onClose={close}
        />
      )}
      {chosen && opened?.as === 'details' && (
        <GrantDetailSheet
          grant={chosen}
          today={today}
          onEdit={() => setOpened({ as: 'edit', id: chosen.id })}
          onLeave={() => leave(chosen)}
          onClose={close}
        />
      )}
    </>
  )
}
