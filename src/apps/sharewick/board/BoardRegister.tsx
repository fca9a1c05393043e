import { Plus, Users } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { ConfirmDeleteDialog, type DeleteRequest } from '#core/ui/ConfirmDeleteDialog.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useBoardSeats } from '../records/boardSeats.ts'
import { votes } from './boardRoles.ts'
import { DirectorCard } from './DirectorCard.tsx'
import { DirectorDialog } from './DirectorDialog.tsx'

export default function BoardRegister() {
  const { companyId, canEdit, settings } = useEquity()
  const { query, deleteSeat } = useBoardSeats(companyId)
  const { minIndependentDirectors } = settings.board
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
        {(seats) => {
          const independent = seats.filter((seat) => seat.is_independent && votes(seat)).length
          return (
            <>
              {independent < minIndependentDirectors && (
                <Notice tone="warning">
                  {plural(minIndependentDirectors, 'independent director')} should sit on this
                  board. It has {independent}.
                </Notice>
              )}
              <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,19rem),1fr))] gap-3">
                {seats.map((seat, position) => (
                  <li
                    key={seat.id}
                    className="animate-rise"
                    style={{ animationDelay: `${position * 50}ms` }}
                  >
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
            </>
          )
        }}
      </QueryView>
      {isAdding && <DirectorDialog onClose={() => setAdding(false)} />}
      <ConfirmDeleteDialog pending={removal} onDismiss={() => setRemoval(undefined)} />
    </>
  )
}
