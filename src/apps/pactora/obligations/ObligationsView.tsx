/*
 * Shows a workspace's obligations one status at a time, with a count beside each status and more
 * rows on demand. The status in force is the user's choice or, before there is one, a starting
 * status that depends on the counts. That status drives the query, and the rows go to the grid
 * without a general right to change, so each is judged by its contract.
 */
import { ListTodo } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { ObligationGrid } from './ObligationGrid.tsx'
import { type ObligationStatus, obligationStatuses } from './obligationStates.ts'
import { useContractObligations } from './obligations.ts'

/** What all contracts oblige people to, by how it stands. */
export default function ObligationsView() {
  // Stays undefined until the user picks a status; from then on the starting status no longer
  // matters.
  const [chosen, setChosen] = useState<ObligationStatus>()
  const { open } = useFrame()
  const { figure } = useNotation()
  // Begins as upcoming because the counts aren't there yet on the first render. Once they show
  // something overdue, it is set during rendering, and React renders again at once. The check for
  // upcoming is what ends this: on the next pass the value is overdue and nothing more is set.
  const [first, setFirst] = useState<ObligationStatus>('upcoming')
  const status = chosen ?? first
  // Both count and readOn can be undefined: count until the figures are loaded, readOn when no
  // further page is known.
  const { query, readOn, count } = useContractObligations(status)
  // Whoever has something overdue sees that first.
  if (!chosen && first === 'upcoming' && count && count('overdue') > 0) setFirst('overdue')
  return (
    <>
      <SegmentedControl
        label="Status"
        value={status}
        onValueChange={setChosen}
        options={(Object.keys(obligationStatuses) as ObligationStatus[]).map((value) => ({
          value,
          label: (
            <>
              {obligationStatuses[value].label}
              {count && (
                <span className="text-muted-foreground tabular-nums">{figure(count(value))}</span>
              )}
            </>
          ),
        }))}
      />
      <QueryView
        query={query}
        failure="The obligations could not be loaded."
        empty={
          <EmptyState
            icon={ListTodo}
            title={
              count?.('total')
                ? `Nothing is ${obligationStatuses[status].label.toLowerCase()}`
                : 'No obligations yet'
            }
            description="Reports, payments and notices that a contract asks for are entered on its own page."
            {...(!count?.('total') && {
              actionLabel: 'Go to Contracts',
              // Offered while the total is zero or not yet known, since obligations are entered on
              // a contract's own page.
              onAction: () => open('contracts'),
            })}
          />
        }
      >
        {(rows) => (
          <ObligationGrid
            obligations={rows}
            onOpen={({ contract_id }) => open(`contracts/${contract_id}/obligations`)}
          />
        )}
      </QueryView>
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
    </>
  )
}
