import { Plus, Stamp } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { BoardConsentCard } from './BoardConsentCard.tsx'
import { type BoardConsent, useBoardConsents } from './boardConsents.ts'
import { ConsentDialog } from './ConsentDialog.tsx'

/** What the board decided in writing, and what still waits for its signatures. */
export default function BoardConsentsView() {
  const { companyId, canEdit } = useEquity()
  const { query } = useBoardConsents(companyId)
  const [edited, setEdited] = useState<BoardConsent | 'new'>()

  const add: Command = {
    id: 'consent.add',
    label: 'Add consent',
    icon: Plus,
    group: 'Board',
    available: canEdit,
    run: () => setEdited('new'),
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
        failure="The consents could not be loaded."
        empty={
          <EmptyState
            icon={Stamp}
            title="No consents yet"
            description="Resolutions that the board passes in writing, with their signatures."
            {...(canEdit && { actionLabel: 'Add consent', onAction: () => setEdited('new') })}
          />
        }
      >
        {(consents) => (
          <ul className="flex max-w-4xl flex-col gap-3">
            {consents.map((consent) => (
              <li key={consent.id}>
                <BoardConsentCard consent={consent} onEdit={() => setEdited(consent)} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <ConsentDialog
          consent={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
