/*
 * Lays obligations out as cards and carries out what their menus ask for. Moving and deleting go
 * straight to the records, while editing first keeps the row in state, which opens the dialog for
 * it. Both the tab of one contract and the list across contracts use it, and they differ in how
 * the right to change is settled.
 */
import { useState } from 'react'
import { usePactora } from '../parts/usePactora.ts'
import { CreateObligationDialog } from './CreateObligationDialog.tsx'
import { deleteObligation } from './deleteObligation.ts'
import { ObligationCard } from './ObligationCard.tsx'
import {
  type ListedObligation,
  obligations as records,
  updateObligationStatus,
} from './obligations.ts'

interface ObligationGridProps {
  obligations: readonly ListedObligation[]
  /**
   * When given, this settles the right for all cards, false included. When left out, each row is
   * judged by its own contract, and a row without one can't be changed.
   */
  mayChange?: boolean
  onOpen?: (obligation: ListedObligation) => void
}

export function ObligationGrid({ obligations, mayChange, onOpen }: ObligationGridProps) {
  const rights = usePactora()
  // The row is also what the save starts from. A missing description becomes empty text for the
  // form, and blank text is stored as null again.
  const [edited, setEdited] = useState<ListedObligation>()
  return (
    <>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
        {obligations.map((each) => (
          <li key={each.id}>
            <ObligationCard
              obligation={each}
              onOpen={onOpen && (() => onOpen(each))}
              {...((mayChange ?? (each.contract && rights.mayChange(each.contract))) && {
                // The menu doesn't wait for the result, which void makes plain.
                onMoveToStatus: (id, status) => void updateObligationStatus(id, status),
                onDelete: () => void deleteObligation(each),
                onEdit: () => setEdited(each),
              })}
            />
          </li>
        ))}
      </ul>
      {edited && (
        <CreateObligationDialog
          obligation={{ ...edited, description: edited.description ?? '' }}
          onSubmit={({ title, description, obligation_type, priority, due_date, owner_id }) =>
            records.save(edited, {
              contract_id: edited.contract_id,
              workspace_id: edited.workspace_id,
              title,
              description: description.trim() || null,
              obligation_type,
              priority,
              due_date,
              owner_id,
            })
          }
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
