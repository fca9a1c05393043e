import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { readObject } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { financeActions, financeAreas } from '../access/capabilities.ts'
import {
  type FinanceOwnRole,
  newPermissions,
  type Permissions,
  roles,
  withAction,
} from './members.ts'

interface RoleDialogProps {
  companyId: string
  role?: FinanceOwnRole
  onClose: () => void
}

/** A role by area of the books: what may be seen, changed, approved and posted there. */
export function RoleDialog({ companyId, role, onClose }: RoleDialogProps) {
  const [name, setName] = useState(role?.name ?? '')
  const [permissions, setPermissions] = useState<Permissions>(() =>
    role ? (readObject(role.permissions) as Permissions) : newPermissions(),
  )
  const save = () => roles.save(role, { company_id: companyId, name: name.trim(), permissions })

  return (
    <FormDialog
      title={role ? `Edit ${role.name}` : 'Add role'}
      submitLabel={role ? 'Save' : 'Add role'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input required value={name} onValueChange={setName} />
      </Field>
      <table className="col-span-2 w-full">
        <thead>
          <tr className="text-muted-foreground text-xs">
            <th className="h-8 text-left font-normal">Area</th>
            {financeActions.map((action) => (
              <th key={action} className="w-20 text-center font-normal">
                {capitalize(action)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="divide-y border-t">
          {financeAreas.map((area) => (
            <tr key={area}>
              <th className="h-9 text-left font-medium">{capitalize(area)}</th>
              {financeActions.map((action) => (
                <td key={action}>
                  <span className="flex justify-center">
                    <Checkbox
                      aria-label={`${capitalize(area)}: ${action}`}
                      checked={permissions[area]?.includes(action) ?? false}
                      onCheckedChange={(on) =>
                        setPermissions((before) => ({
                          ...before,
                          [area]: withAction(before[area] ?? [], action, on),
                        }))
                      }
                    />
                  </span>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </FormDialog>
  )
}
