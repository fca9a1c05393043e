/*
 * Lists the fields that belong to the whole workspace and opens the field dialog to add or change
 * one. A single state says whether that dialog is shut, empty or filled with a row. Deletion from
 * a row goes through the function that the dialog's own button uses, so the same question is asked
 * in both places. Those who can't edit get the table alone, without commands or rows that open.
 */
import { Braces, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { readObject } from '#lib/read.ts'
import type { VariableKind } from '#lib/templates/variable.ts'
import { kindNames } from '../parts/kindNames.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { type StoredVariable, variables } from '../records/variables.ts'
import { removeField, VariableDialog } from './VariableDialog.tsx'

/**
 * Kept outside the component because no cell depends on its state, so the array is the same one at
 * each render.
 */
const columns: Column<StoredVariable>[] = [
  { id: 'label', header: 'Field', cell: ({ label }) => label, sort: ({ label }) => label },
  { id: 'key', header: 'In the text', cell: ({ key }) => <code>{`{{${key}}}`}</code> },
  {
    id: 'kind',
    header: 'Kind',
    width: 150,
    // The cast checks nothing at run time; the label appears only if the stored kind has an entry
    // in kindNames.
    cell: ({ variable_type }) => kindNames[variable_type as VariableKind],
  },
  {
    id: 'required',
    header: 'Required',
    width: 90,
    // Only a stored true counts, as in the dialog's form. Anything else gives false, and the cell
    // stays blank.
    cell: ({ validation }) => readObject(validation).required === true && 'Yes',
  },
]

/** Fields that every template of the workspace may use, beside those that the product knows. */
export function VariableList() {
  const { workspaceId, canEdit } = usePatternly()
  // The records also include fields that belong to a single template. The table's filter keeps
  // those whose template_id is null, so a field made for one template doesn't turn up here.
  const { query } = variables.useList(workspaceId)
  // A row opens the dialog with that field, 'new' opens it empty, and undefined shuts it.
  const [edited, setEdited] = useState<StoredVariable | 'new'>()
  const add: Command = {
    id: 'template.field.add',
    label: 'New field',
    icon: Plus,
    available: canEdit,
    // The dialog gets no templateId from here, so what is made this way belongs to the workspace
    // and passes the filter of the table.
    run: () => setEdited('new'),
  }
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Every template of the workspace can use these. What the product knows by itself, such as a
          company’s name, isn’t listed.
        </p>
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Fields"
        columns={columns}
        rows={query.data?.filter(({ template_id }) => template_id === null)}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={canEdit ? setEdited : undefined}
        rowCommands={
          canEdit
            ? (row) => [
                {
                  id: `template.field.edit.${row.id}`,
                  label: 'Edit',
                  icon: Pencil,
                  // Does the same as opening the row, which is also possible only for those who
                  // can edit.
                  run: () => setEdited(row),
                },
                {
                  id: `template.field.delete.${row.id}`,
                  label: 'Delete',
                  icon: Trash2,
                  destructive: true,
                  // removeField asks for confirmation itself. Its answer is dropped, since no
                  // dialog has to be closed afterwards.
                  run: async () => void (await removeField(row)),
                },
              ]
            : undefined
        }
        empty={
          <EmptyState
            icon={Braces}
            title="No fields of your own yet"
            description="Add what your documents need again and again, with its rules and usual value."
            command={add}
          />
        }
      />
      {edited && workspaceId && (
        <VariableDialog
          workspaceId={workspaceId}
          variable={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
