/*
 * Lists the obligations of one contract, grouped by how they stand today, and lets those with the
 * right add more. One command serves the toolbar button, the empty state and the registered
 * commands, and all it does is open the dialog. The dialog's values are then completed with the
 * contract's and the workspace's id and added to the records.
 */
import { ListTodo, Plus } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { localToday } from '#lib/day.ts'
import type { ContractTabProps } from '../contract/contractTabs.ts'
import { usePactora } from '../parts/usePactora.ts'
import { CreateObligationDialog } from './CreateObligationDialog.tsx'
import { ObligationGrid } from './ObligationGrid.tsx'
import { groupObligations, type ObligationStatus, obligationStatuses } from './obligationStates.ts'
import { obligations } from './obligations.ts'

/** What one contract obliges people to. */
export default function ObligationsTab({ contract }: ContractTabProps) {
  const { mayChange } = usePactora()
  // Limited to this contract, as contract_id is the scope of these records.
  const { query } = obligations.useList(contract.id)
  const [isAdding, setAdding] = useState(false)
  // Asked once for the contract and handed to each group's grid, so the rows needn't bring a
  // contract to be judged by.
  const canEdit = mayChange(contract)
  // The toolbar shows its button only once there are rows; before that the empty state offers the
  // same command, so the two don't appear together.
  const add: Command = {
    id: 'obligation.add',
    label: 'New obligation',
    icon: Plus,
    available: canEdit,
    run: () => setAdding(true),
  }
  useCommands([add])
  return (
    <div className="flex flex-col gap-6">
      {canEdit && Boolean(query.data?.length) && (
        <Toolbar>
          <CommandButton command={add} size="sm" className="ml-auto" />
        </Toolbar>
      )}
      <QueryView
        query={query}
        failure="The obligations could not be loaded."
        empty={
          <EmptyState
            icon={ListTodo}
            title="No obligations yet"
            description="Enter what the contract asks for, and by when: people are reminded in time."
            command={add}
          />
        }
      >
        {(rows) =>
          Object.entries(groupObligations(rows, localToday()))
            .filter(([, group]) => group.length > 0)
            .map(([status, group]) => (
              <Section key={status} title={obligationStatuses[status as ObligationStatus].label}>
                <ObligationGrid obligations={group} mayChange={canEdit} />
              </Section>
            ))
        }
      </QueryView>
      {isAdding && (
        <CreateObligationDialog
          onSubmit={async ({ title, description, ...values }) => {
            // The rest of the values are type, priority, due date and owner: the dialog started
            // from its blank form here, so no other columns can come along. No status is sent.
            await obligations.add({
              ...values,
              title,
              description: description.trim() || null,
              contract_id: contract.id,
              workspace_id: contract.workspace_id,
            })
          }}
          onClose={() => setAdding(false)}
        />
      )}
    </div>
  )
}
