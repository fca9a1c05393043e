import { Plus, Users } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { ConfirmDeleteDialog, type DeleteRequest } from '#core/ui/ConfirmDeleteDialog.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useBoardSeats } from '../records/boardSeats.ts'
import { DirectorCard } from './DirectorCard.tsx'
import { DirectorDialog } from './DirectorDialog.tsx'

export default function BoardRegister() {
  const { companyId, canEdit } = useEquity()
  const { query, deleteSeat } = useBoardSeats(companyId)
  const [isAdding, setAdding] = useState(false)
  const [removal, setRemoval] = useState<DeleteRequest>()

  const add: Command = {
    id: 'director.add',
    label: 'Add director',
    icon: Plus,
    available: canEdit,
    run: () => setAdding(true),
  }
  useCommands([add])

  return (
    <>
      {canEdit && (
        <Toolbar className="justify-end">
          <CommandButton command={add} size="sm" variant="default" />
        </Toolbar>
      )}
      <QueryView
        query={query}
        failure="The board could not be loaded."
        empty={
          <EmptyState
            icon={Users}
            title="No directors yet"
            description="Who sits on the board, for whom, and until when."
            {...(canEdit && { actionLabel: 'Add director', onAction: () => setAdding(true) })}
          />
        }
      >
        {(seats) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(19rem,1fr))] gap-3">
            {seats.map((seat) => (
              <li key={seat.id}>
                <DirectorCard
                  seat={seat}
                  onRemove={
                    canEdit
                      ? () =>
                          setRemoval({
                            title: `Remove ${seat.director_name} from the board?`,
                            description:
                              'The seat and its committee assignments are removed from the board register. This cannot be undone.',
                            confirmLabel: 'Remove director',
                            onConfirm: () => deleteSeat(seat.id),
                          })
                      : undefined
                  }
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {isAdding && <DirectorDialog onClose={() => setAdding(false)} />}
      <ConfirmDeleteDialog pending={removal} onDismiss={() => setRemoval(undefined)} />
    </>
  )
}
