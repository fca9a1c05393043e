/*
 * Shows the playbooks of the current workspace with their figures, and lets those who may do so
 * add, edit, switch, approve and delete them. The rows come from the shared query, and stats and
 * cards are both derived from them at render. Adding and editing run through one piece of state,
 * which opens the dialog and is cleared when it closes. The other actions call the functions in
 * playbooks.ts directly. What the reader may do comes from usePactora and decides which controls
 * appear.
 */
import { BookOpenCheck, CircleCheck, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { typeLabel } from '../parts/looks.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { PlaybookDialog } from './PlaybookDialog.tsx'
import { PlaybookPositionCard } from './PlaybookPositionCard.tsx'
import {
  approvePlaybook,
  type NegotiationPlaybook,
  playbookStats,
  playbooks,
  readPositions,
  toggleActive,
} from './playbooks.ts'

/** How the company negotiates: what it wants, takes, and walks away from. */
export default function PlaybookList() {
  // canEdit governs adding, the switch and the menu of a card, and isAdmin governs approval. These
  // hide or disable controls; they don't guard the data itself.
  const { workspaceId, canEdit, isAdmin } = usePactora()
  // workspaceId is undefined as long as there is no current workspace, which is also why the
  // dialog below waits for it.
  const { query } = playbooks.useList(workspaceId)
  const { figure } = useNotation()
  // Undefined means that no dialog is open, "new" opens an empty one, and a row opens that
  // playbook. The dialog is unmounted in between, so it starts with fresh fields each time. That
  // matters because it reads its playbook at mounting.
  const [edited, setEdited] = useState<'new' | NegotiationPlaybook>()
  // One command serves the empty state, the toolbar button and useCommands, so that label, icon
  // and permission stay the same in all three places.
  const add: Command = {
    id: 'playbook.add',
    label: 'New playbook',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])
  // The ids carry the id of the playbook, so that the same action on two cards stays distinct. The
  // menu is drawn for editors, hence no check for editing in here.
  const commandsOf = (playbook: NegotiationPlaybook): Command[] => [
    {
      id: `playbook.edit.${playbook.id}`,
      label: 'Edit',
      icon: Pencil,
      // Hands over the row as it was listed when the menu was drawn.
      run: () => setEdited(playbook),
    },
    ...(isAdmin && !playbook.approved_at
      ? [
          {
            id: `playbook.approve.${playbook.id}`,
            label: 'Approve',
            icon: CircleCheck,
            // Offered to admins while approved_at is empty, so an approved playbook shows its
            // badge in place of this command. The whole row is passed because approval needs its
            // updated_at as well as its id.
            run: () => approvePlaybook(playbook),
          },
        ]
      : []),
    {
      id: `playbook.remove.${playbook.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      // Waits for the answer before anything is removed; a refusal leaves the playbook as it is.
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${playbook.name}”?`,
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await playbooks.remove(playbook.id)
      },
    },
  ]
  return (
    <>
      <QueryView
        query={query}
        failure="The playbooks could not be loaded."
        empty={
          <EmptyState
            icon={BookOpenCheck}
            title="No playbooks yet"
            description="Write down once what the company wants in each clause, and how far it gives way."
            command={add}
          />
        }
      >
        {(rows) => {
          // Counted from the very rows listed below, so figures and cards can't disagree. With
          // three playbooks of which two are switched on, the figures read 3 and 2.
          const stats = playbookStats(rows)
          return (
            <>
              <FigureRow>
                <Figure label="Playbooks" value={figure(stats.total)} />
                <Figure label="In use" value={figure(stats.active)} />
                <Figure label="Approved" value={figure(stats.approved)} />
                <Figure label="Positions" value={figure(stats.totalPositions)} />
              </FigureRow>
              {canEdit && (
                <Toolbar>
                  <CommandButton command={add} variant="default" className="ml-auto" />
                </Toolbar>
              )}
              <ul className="grid items-start gap-3 @4xl/view:grid-cols-2">
                {rows.map((playbook) => (
                  <li key={playbook.id}>
                    <Card className="flex flex-col gap-3">
                      <header className="flex items-start gap-3">
                        <div className="min-w-0 flex-1">
                          <h2 className="wrap-anywhere font-medium">{playbook.name}</h2>
                          {playbook.description && (
                            <p className="wrap-anywhere text-muted-foreground">
                              {playbook.description}
                            </p>
                          )}
                        </div>
                        <Switch
                          aria-label={`${playbook.name} is in use`}
                          className="mt-1"
                          disabled={!canEdit}
                          checked={playbook.is_active}
                          onCheckedChange={(next) => void toggleActive(playbook.id, next)}
                        />
                        {canEdit && (
                          <CommandMenu
                            commands={commandsOf(playbook)}
                            label={`More for ${playbook.name}`}
                          />
                        )}
                      </header>
                      <div className="flex flex-wrap gap-1.5">
                        {playbook.approved_at && <Badge tone="success">Approved</Badge>}
                        {playbook.contract_types.map((type) => (
                          <Badge key={type} tone="outline">
                            {typeLabel(type)}
                          </Badge>
                        ))}
                      </div>
                      {readPositions(playbook.positions).map((position, i) => (
                        <PlaybookPositionCard
                          // biome-ignore lint/suspicious/noArrayIndexKey: positions are told apart by their place.
                          key={i}
                          position={position}
                          index={i}
                        />
                      ))}
                    </Card>
                  </li>
                ))}
              </ul>
            </>
          )
        }}
      </QueryView>
      {edited && workspaceId && (
        <PlaybookDialog
          workspaceId={workspaceId}
          playbook={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
