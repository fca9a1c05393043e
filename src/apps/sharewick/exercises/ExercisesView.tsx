import { KeyRound, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFields } from '../parts/useFields.ts'
import { useGrants } from '../records/grants.ts'
import { type Decision, DecisionDialog } from './DecisionDialog.tsx'
import { ExerciseDialog } from './ExerciseDialog.tsx'
import { ExerciseRequestRow } from './ExerciseRequestRow.tsx'
import { useExerciseRequests } from './exerciseRequests.ts'
import {
  type ExerciseFilters,
  filterExerciseRequests,
  noFilters,
} from './filterExerciseRequests.ts'
import { LeaverWindows } from './LeaverWindows.tsx'
import { RequestFilters } from './RequestFilters.tsx'
import { useIsMine } from './useIsMine.ts'

const columns = [
  { name: 'Holder' },
  { name: 'Options', className: 'w-19 text-right' },
  { name: 'Cost', className: 'w-36 text-right' },
  { name: 'Requested', className: 'w-26' },
  { name: 'Status', className: 'w-25' },
  { name: 'Decision', className: 'w-47 text-right' },
]

/** Requests to exercise options: the open ones to decide, and all that were ever made. */
export default function ExercisesView() {
  const { companyId, canEdit } = useEquity()
  const { requests, query } = useExerciseRequests(companyId)
  const { grants } = useGrants(companyId)
  const [filters, set] = useFields<ExerciseFilters>({ ...noFilters, tab: 'pending' })
  const [openId, setOpenId] = useState<string>()
  /** The grant that is asked about, where one was chosen. */
  const [asking, setAsking] = useState<{ grantId?: string }>()
  const [decision, setDecision] = useState<Decision>()

  const grantsById = useMemo(() => new Map(grants.map((grant) => [grant.id, grant])), [grants])

  const isMine = useIsMine()
  const canAsk = canEdit || grants.some(isMine)
  const ask: Command = {
    id: 'exercise.request',
    label: 'Request exercise',
    icon: Plus,
    group: 'Grants',
    available: canAsk,
    run: () => setAsking({}),
  }
  useCommands([ask])

  const isPending = filters.tab === 'pending'
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Requests"
          options={[
            { value: 'pending', label: 'Pending' },
            { value: 'all', label: 'All' },
          ]}
          value={filters.tab}
          // The open ones are few, so their list has no filters that could be left on unseen.
          onValueChange={(tab) => set({ ...noFilters, search: filters.search, tab })}
        />
        <SearchField
          label="Search requests"
          value={filters.search}
          onValueChange={(search) => set({ search })}
          className="w-44"
        />
        {!isPending && <RequestFilters filters={filters} onChange={set} />}
        {canAsk && <CommandButton command={ask} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      {isPending && canEdit && (
        <LeaverWindows
          grants={grants}
          requests={requests}
          onAsk={(grantId) => setAsking({ grantId })}
        />
      )}
      <QueryView query={query} failure="The requests could not be loaded.">
        {(all) => {
          const shown = filterExerciseRequests(all, filters, grantsById)
          if (shown.length === 0) {
            return <NoRequests isPending={isPending && !filters.search} none={!all.length} />
          }
          return (
            <div className="flex min-h-40 shrink flex-col">
              <div className="min-h-0 overflow-auto rounded-lg border bg-card">
                <table aria-label="Exercise requests" className="w-full min-w-180 table-fixed">
                  <thead className="sticky top-0 z-1 bg-card text-left text-muted-foreground text-xs">
                    <tr>
                      {columns.map(({ name, className = '' }) => (
                        <th key={name} scope="col" className={`h-9 px-3 font-medium ${className}`}>
                          {name}
                        </th>
                      ))}
                    </tr>
                  </thead>
                  <tbody>
                    {shown.map((request) => (
                      <ExerciseRequestRow
                        key={request.id}
                        request={request}
                        grant={grantsById.get(request.grant_id)}
                        open={openId === request.id}
                        onToggle={() => setOpenId(openId === request.id ? undefined : request.id)}
                        onDecide={(action) => setDecision({ request, action })}
                      />
                    ))}
                  </tbody>
                </table>
              </div>
            </div>
          )
        }}
      </QueryView>
      {asking && <ExerciseDialog {...asking} onClose={() => setAsking(undefined)} />}
      {decision && (
        <DecisionDialog
          {...decision}
          grant={grantsById.get(decision.request.grant_id)}
          onClose={() => setDecision(undefined)}
        />
      )}
    </>
  )
}

function NoRequests({ isPending, none }: { isPending: boolean; none: boolean }) {
  if (none) {
    return (
      <EmptyState
        icon={KeyRound}
        title="No exercise requests yet"
        description="Whoever wants to buy shares with vested options will be listed here, with the decision."
      />
    )
  }
  return isPending ? (
    <EmptyState
      icon={KeyRound}
      title="Nothing to decide"
      description="Every request has been answered."
    />
  ) : (
    <EmptyState
      icon={KeyRound}
      title="No requests found"
      description="Try another name or fewer filters."
    />
  )
}
