import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { nameWorkspace } from '../nameWorkspace.tsx'
import { companyNameOf, type Workspace } from '../workspaces.ts'

/** What customers, candidates and invited people read. */
export function WorkspaceName({ workspace }: { workspace: Workspace }) {
  const stored = companyNameOf(workspace)
  const [typed, setTyped] = useState<string>()
  const name = typed ?? stored
  const save = async () => {
    if (!name.trim()) return { name: 'Enter a name.' }
    await nameWorkspace(workspace.id, name)
    setTyped(undefined)
  }
  return (
    <Form aria-label="Name" onSubmit={save} className="shrink-0">
      <div className="flex items-start gap-2">
        <Field
          label="Name of the workspace"
          name="name"
          help="Customers and everyone you invite read it."
          className="min-w-0 flex-1"
        >
          <Input value={name} placeholder="Your company" onValueChange={setTyped} />
        </Field>
        <Button type="submit" variant="outline" disabled={name === stored} className="mt-6.5">
          Save
        </Button>
      </div>
    </Form>
  )
}
