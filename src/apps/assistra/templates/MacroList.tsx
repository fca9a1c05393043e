/*
 * Lists the workspace's macros and offers a form to add or change one. The register describes the
 * columns, and the page supplies its own dialog, because a macro's steps need an editor of their
 * own. Stored actions are JSON: readActions turns them into typed steps for both the list and the
 * form, and saving casts them back. The form keeps its entries in local state until they pass the
 * checks.
 */
import { Zap } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { readActions } from '#lib/support/actions.ts'
import { templateHelp } from '#lib/support/fillTemplate.ts'
import { ActionList, mistakeIn } from '../parts/ActionList.tsx'
import { ColorChoice } from '../parts/ColorChoice.tsx'
import { useHelpdesk } from '../records/desk.ts'
import { type Macro, macroRecords } from '../records/replyTools.ts'
import { MacroActionLabel } from '../tickets/MacroActionLabel.tsx'

const register = defineRegister<Macro>({
  id: 'macro',
  noun: 'macro',
  icon: Zap,
  hint: 'Several steps at one press: answer, change the status, add a tag.',
  records: macroRecords,
  fields: [
    { key: 'name', label: 'Name', width: 220 },
    {
      key: 'actions',
      label: 'Does',
      // Shows the steps in the order in which they are stored, on one line; what doesn't fit is
      // cut off.
      cell: ({ actions }) => (
        <span className="flex gap-3 overflow-hidden">
          {readActions(actions).map((action, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the actions keep their order.
            <MacroActionLabel key={i} action={action} />
          ))}
        </span>
      ),
    },
    {
      key: 'is_shared',
      label: 'For',
      width: 110,
      cell: ({ is_shared }) => (is_shared ? 'Everybody' : 'You alone'),
    },
    { key: 'use_count', label: 'Used', kind: 'number', width: 80 },
  ],
})

/**
 * The dialog gets the macro to edit, or undefined for a new one. It isn't drawn without a
 * workspace id, since each saved row must carry one.
 */
export default function MacroList() {
  const { workspaceId, canEdit } = useHelpdesk()
  return (
    <RegisterView
      register={register}
      scopeId={workspaceId}
      canEdit={canEdit}
      dialog={(macro, close) =>
        workspaceId && <MacroDialog workspaceId={workspaceId} macro={macro} onClose={close} />
      }
    />
  )
}

interface MacroDialogProps {
  workspaceId: string
  macro: Macro | undefined
  onClose: () => void
}

function MacroDialog({ workspaceId, macro, onClose }: MacroDialogProps) {
  const { userId } = useHelpdesk()
  const [name, setName] = useState(macro?.name ?? '')
  const [description, setDescription] = useState(macro?.description ?? '')
  const [color, setColor] = useState(macro?.color ?? 'violet')
  // A new macro is shared unless somebody switches that off. When the switch is hidden, because
  // the macro is somebody else's, this still holds the stored value, and saving writes it back
  // unchanged.
  const [isShared, setShared] = useState(macro?.is_shared ?? true)
  // Parsed once, at mount. A new macro has no actions to read, so readActions gets undefined.
  const [actions, setActions] = useState(() => readActions(macro?.actions))
  // Nobody else could take it back.
  const isOwn = !macro || macro.created_by === userId
  return (
    <FormDialog
      title={macro ? 'Edit macro' : 'Add macro'}
      submitLabel="Save"
      size="lg"
      onClose={onClose}
      onSubmit={async () => {
        // The keys match the field names below. The steps are checked by the module that also
        // draws their editor.
        const mistakes = {
          name: name.trim() ? undefined : 'Enter a name.',
          actions: mistakeIn(actions),
        }
        // Either mistake stops the save, and the entries stay in the form.
        if (mistakes.name || mistakes.actions) return mistakes
        // A blank description is stored as null and not as empty text. The cast through unknown is
        // for the compiler alone, which doesn't accept the action type as Json; it changes nothing
        // at run time.
        const row = {
          name: name.trim(),
          description: description.trim() || null,
          color,
          is_shared: isShared,
          actions: actions as unknown as Json,
        }
        // The macro as it was goes along with the new values, and is undefined when one is added.
        // The row leaves out created_by, so an edit by a colleague sends no new owner.
        await macroRecords.save(macro, { workspace_id: workspaceId, ...row })
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="Color">
        <ColorChoice value={color} onChange={setColor} />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Input value={description} onValueChange={setDescription} />
      </Field>
      <FieldGroup label="What it does" name="actions" help={templateHelp}>
        <ActionList actions={actions} onChange={setActions} />
      </FieldGroup>
      {isOwn && (
        <Switch
          label="Share with team"
          description="Others in your workspace can run it"
          checked={isShared}
          onCheckedChange={setShared}
          className="col-span-2"
        />
      )}
    </FormDialog>
  )
}
