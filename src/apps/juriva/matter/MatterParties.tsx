/*
 * Lists the parties of a matter and lets editors add, change and remove them. Adding and editing
 * go through one RegisterDialog, whose register wraps the parties records so that a check of the
 * workspace follows each write. Removing goes straight to the records after a confirmation,
 * without that check. The list query also supplies the count from which a new party gets its
 * position.
 */
import { Pencil, Trash2, UserPlus, UsersRound } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { partyRoles } from '#lib/legal/practice.ts'
import { optionsOf, PartyRoleBadge } from '../parts/looks.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { checkParties, type Matter, type Party, parties } from '../records/matters.ts'
import { isSample } from '../records/sampled.ts'

/** A party of one matter. Whoever gets another name is looked for among all parties at once. */
const registerOf = ({ workspace_id }: Matter, count: number) => {
  // For a sample workspace this gives undefined, and awaiting that simply goes on; the write
  // before it still happens.
  const check = () => (isSample(workspace_id) ? undefined : checkParties(workspace_id))
  // Takes over the operations of parties and replaces add and update, so the spread has to stay in
  // front of them.
  return defineRegister<Party>({
    id: 'party',
    noun: 'party',
    plural: 'parties',
    icon: UsersRound,
    hint: '',
    records: {
      ...parties,
      // The check waits for the write, since it must find the new name among the stored parties.
      // If the write fails, the check is not reached.
      add: async (row: Party) => {
        // Places the new party behind those listed: with three in the list it gets position 4. The
        // workspace comes from the matter, as the form has no field for it.
        await parties.add({ ...row, workspace_id, position: count + 1 })
        await check()
      },
      // Runs the check after every update, even when just the email or the role has changed.
      update: async (row: Party) => {
        await parties.update(row)
        await check()
      },
    },
    fields: [
      { key: 'name', label: 'Name', required: true },
      {
        key: 'role',
        label: 'Part',
        kind: 'choice',
        required: true,
        initial: 'opposing',
        choices: optionsOf(partyRoles),
      },
      { key: 'company', label: 'Company' },
      { key: 'email', label: 'Email', kind: 'email' },
    ],
  })
}

export function MatterParties({ matter }: { matter: Matter }) {
  const { canEdit } = useJuriva()
  const { query } = parties.useList(matter.id)
  // Holds three cases in one value: undefined keeps the dialog closed, 'new' opens it empty, and a
  // party opens it with that entry.
  const [edited, setEdited] = useState<Party | 'new'>()
  const count = query.data?.length ?? 0
  // Both the matter and the count are enclosed in the register, so it is rebuilt when either
  // changes; with an old count the next party would get a position already given. Opening the
  // dialog leaves it as it is.
  const register = useMemo(() => registerOf(matter, count), [matter, count])
  // The extra sentence appears for a client with an email. A client without one, or an opposing
  // party with one, gets the plain question.
  const remove = async ({ id, name, role, email }: Party) => {
    const isSure = await confirm({
      title: `Remove ${name}?`,
      description:
        role === 'client' && email
          ? 'Their page of this matter closes, if they had one.'
          : undefined,
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (isSure) await parties.remove(id)
  }
  // A company equal to the party's name is left out of the second line, so it is not shown twice.
  // The filter then drops whatever is empty, and no stray dot remains.
  return (
    <Section
      title="Parties"
      actions={
        canEdit && (
          <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
            <UserPlus aria-hidden /> Add party
          </Button>
        )
      }
    >
      <QueryView
        query={query}
        failure="The parties could not be loaded."
        empty={
          <EmptyHint
            icon={UsersRound}
            title="No parties yet"
            hint="Without them, nobody hears of a conflict."
          />
        }
      >
        {(rows) => (
          <ul className="divide-y rounded-lg border bg-card">
            {rows.map((party) => (
              <li key={party.id} className="flex items-center gap-3 px-4 py-2.5">
                <Avatar name={party.name} />
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{party.name}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    {[party.company !== party.name && party.company, party.email]
                      .filter(Boolean)
                      .join(' · ')}
                  </p>
                </div>
                <PartyRoleBadge role={party.role} />
                {canEdit && (
                  <CommandMenu
                    label={`Actions for ${party.name}`}
                    commands={[
                      {
                        id: `party.edit.${party.id}`,
                        label: 'Edit',
                        icon: Pencil,
                        run: () => setEdited(party),
                      },
                      {
                        id: `party.remove.${party.id}`,
                        label: 'Remove',
                        icon: Trash2,
                        destructive: true,
                        run: () => remove(party),
                      },
                    ]}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <RegisterDialog
          register={register}
          scopeId={matter.id}
          entry={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </Section>
  )
}
