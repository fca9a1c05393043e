/*
 * Edits a playbook, or makes a new one when none is handed in. The stored positions become drafts,
 * in which the list of fallbacks is one text and each position has an id of its own. All fields
 * work on local state, so nothing is stored until the form is submitted. Then save turns the
 * drafts back into positions and hands them over with the playbook it began from.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { clauseTypeLabels, contractTypes } from '#lib/contracts/contracts.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import {
  type NegotiationPlaybook,
  type PlaybookPosition,
  playbooks,
  readPositions,
} from './playbooks.ts'

interface PlaybookDialogProps {
  workspaceId: string
  /**
   * Left out for a new playbook; it decides the title, the button and what save is given.
   */
  playbook?: NegotiationPlaybook
  onClose: () => void
}

/**
 * Kept in the order of the label table, which is also the order in which add looks for a free
 * clause.
 */
const clauseTypes = Object.entries(clauseTypeLabels).map(([value, label]) => ({ value, label }))
const types = optionsOf(contractTypes)

/** Fallbacks stand in one field, with an empty line between them. */
const readParts = (text: string) =>
  text
    .split(/\n\s*\n/)
    .map((part) => part.trim())
    .filter(Boolean)

/**
 * A position as the form holds it. Neither change may reach the database: save drops the id and
 * splits the text again.
 */
interface Draft extends Omit<PlaybookPosition, 'acceptable'> {
  id: string
  acceptable: string
}

/**
 * The empty line is what readParts splits at, so "30 days" and "45 days" come back as two
 * fallbacks. A fallback with an empty line inside it would come back as two as well.
 */
const draftOf = ({ acceptable, ...position }: PlaybookPosition): Draft => ({
  ...position,
  id: crypto.randomUUID(),
  acceptable: acceptable.join('\n\n'),
})

export function PlaybookDialog({ workspaceId, playbook, onClose }: PlaybookDialogProps) {
  const [name, setName] = useState(playbook?.name ?? '')
  const [description, setDescription] = useState(playbook?.description ?? '')
  const [forTypes, setForTypes] = useState<string[]>(playbook?.contract_types ?? [])
  // The function form reads the positions once, at mounting. Without it each render would make new
  // random ids for nothing. A playbook that changes while the dialog is open doesn't reach the
  // fields, as the states above also take their start from the first render.
  const [positions, setPositions] = useState(() => readPositions(playbook?.positions).map(draftOf))
  // Matches by id and not by place, so that a field keeps writing to its own position after
  // another one is removed.
  const change = (id: string, values: Partial<Draft>) =>
    setPositions(positions.map((each) => (each.id === id ? { ...each, ...values } : each)))
  // Offers the first clause that no position covers yet, to save a choice. Once all are covered it
  // falls back to "custom". The select in the form still lets two positions name the same clause.
  const add = () => {
    const clause_type = clauseTypes.find(
      ({ value }) => !positions.some((position) => position.clause_type === value),
    )
    const blank = { preferred: '', acceptable: [], walk_away: '', notes: '' }
    // Goes through draftOf to get an id, and to turn the empty list of fallbacks into an empty
    // text.
    setPositions([...positions, draftOf({ clause_type: clause_type?.value ?? 'custom', ...blank })])
  }
  // An empty description is stored as null and empty fallbacks are dropped, while the other texts
  // of a position go as typed. The positions are written as a whole list in the order shown.
  const save = () =>
    playbooks.save(playbook, {
      workspace_id: workspaceId,
      name: name.trim(),
      description: description.trim() || null,
      contract_types: forTypes,
      positions: positions.map(({ id: _, acceptable, ...position }) => ({
        ...position,
        acceptable: readParts(acceptable),
      })),
    })

  return (
    <FormDialog
      title={playbook ? 'Edit playbook' : 'New playbook'}
      submitLabel={playbook ? 'Save' : 'Create'}
      size="lg"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input value={name} maxLength={300} onValueChange={setName} />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Textarea
          rows={2}
          maxLength={5000}
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
      <FieldGroup label="For these contracts" optional>
        <div className="grid grid-cols-3 gap-2 max-sm:grid-cols-2">
          <CheckboxList options={types} value={forTypes} onValueChange={setForTypes} />
        </div>
      </FieldGroup>
      <FieldGroup label="Positions">
        <ul className="flex flex-col gap-3">
          {positions.map(({ id, clause_type, preferred, acceptable, walk_away, notes }) => (
            <li key={id} className="flex flex-col gap-3 rounded-lg border p-3">
              <div className="flex items-center gap-2">
                <Select
                  aria-label="Clause"
                  className="flex-1"
                  value={clause_type}
                  onValueChange={(next) => change(id, { clause_type: next })}
                  options={clauseTypes}
                />
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label="Remove position"
                  onClick={() => setPositions(positions.filter((each) => each.id !== id))}
                />
              </div>
              <Field label="Preferred">
                <Textarea
                  value={preferred}
                  onChange={({ target }) => change(id, { preferred: target.value })}
                />
              </Field>
              <Field label="Acceptable" help="Several with an empty line between them." optional>
                <Textarea
                  value={acceptable}
                  onChange={({ target }) => change(id, { acceptable: target.value })}
                />
              </Field>
              <Field label="Walk-away">
                <Textarea
                  value={walk_away}
                  onChange={({ target }) => change(id, { walk_away: target.value })}
                />
              </Field>
              <Field label="Notes" optional>
                <Input value={notes} onValueChange={(next) => change(id, { notes: next })} />
              </Field>
            </li>
          ))}
        </ul>
        <Button variant="ghost" size="sm" className="self-start" onClick={add}>
          <Plus aria-hidden /> Add a position
        </Button>
      </FieldGroup>
    </FormDialog>
  )
}
