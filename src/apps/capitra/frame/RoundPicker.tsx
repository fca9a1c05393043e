/*
 * Draws a menu under the name of the active round, and the sample note below it. The menu needs a
 * workspace; the note is rendered either way and decides for itself whether to show. A round and
 * the samples are chosen through the same setter, by id, while editing is asked of the desk, so a
 * DeskContext provider has to stand above. The command for a new round comes from the caller.
 */
import { ChevronsUpDown, FlaskConical, Pencil } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { sampleRound } from '../records/sampleRound.ts'
import { useDesk } from './desk.ts'
import { SampleNote } from './SampleNote.tsx'

/** The round that all views show. */
export function RoundPicker({ newRound }: { newRound: Command }) {
  // The list of rounds may be empty, but activeRound is read without a check and must always be
  // there. With no rounds, the choice and its separator both drop out and the menu begins with the
  // new round.
  const { rounds, activeRound, setActiveRound, isSample, canEdit, workspaceId } =
    useFundraiseState()
  const { ask } = useDesk()
  return (
    <>
      {workspaceId && (
        <div className="px-2 pb-2">
          <DropdownMenu
            trigger={
              <Button variant="outline" size="sm" className="w-full justify-between">
                <span className="truncate">{activeRound.name}</span>
                <ChevronsUpDown aria-hidden />
              </Button>
            }
          >
            {rounds.length > 0 && (
              <MenuChoice
                label="Round"
                value={activeRound.id}
                onValueChange={setActiveRound}
                options={rounds.map(({ id, name }) => ({ value: id, label: name }))}
              />
            )}
            {rounds.length > 0 && <MenuSeparator />}
            <CommandItem command={newRound} />
            {canEdit && (
              <MenuItem icon={Pencil} onClick={() => ask({ kind: 'round', round: activeRound })}>
                Edit “{activeRound.name}”
              </MenuItem>
            )}
            {!isSample && (
              <MenuItem icon={FlaskConical} onClick={() => setActiveRound(sampleRound.id)}>
                Look at samples
              </MenuItem>
            )}
          </DropdownMenu>
        </div>
      )}
      <SampleNote />
    </>
  )
}
