import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Input } from '#core/ui/Input.tsx'
import { companyNameOf, reaches, type Workspace } from './workspaces.ts'

export const nameWorkspace = (id: string, name: string) =>
  write({
    run: async () => {
      const table = supabase.from('workspaces')
      const rows = dataOf(await table.update({ name: name.trim() }).eq('id', id).select('id'))
      if (!rows?.length) throw new BackendError('refused', 'Only an admin can name the workspace.')
    },
    changes: ['workspaces'],
    success: 'Name saved',
  })

/**
 * Before the first invitation or letter leaves: strangers would read the name that an app gave the workspace. False
 * when nobody wants to say one.
 */
export async function askForName(workspace: Workspace | undefined): Promise<boolean> {
  if (!workspace || companyNameOf(workspace) || !reaches(workspace.role, 'admin')) return true
  let name = ''
  const agreed = await confirm({
    title: 'What is your company called?',
    description: (
      <>
        <p className="mb-3">
          Whoever you write to reads this name. It is also the name of your workspace.
        </p>
        <Input
          aria-label="Name of your company"
          autoComplete="organization"
          onValueChange={(typed) => {
            name = typed
          }}
        />
      </>
    ),
    confirmLabel: 'Save and go on',
  })
  if (!agreed || !name.trim()) return false
  await nameWorkspace(workspace.id, name)
  return true
}

/** The same for a form: it stays open, and says why nothing left. */
export async function requireName(workspace: Workspace | undefined): Promise<void> {
  if (!(await askForName(workspace)))
    throw new Error('Say what your company is called first: whoever gets this reads it.')
}
