import { type ActionItem, addItems, type TargetProject } from '#apps/workstep/public.ts'
import { supabase } from '#core/data/client.ts'
import { messageOf } from '#core/data/errors.ts'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'

/**
 * Turns what the assistant found to do into tasks of the project that its reader was shown. True when they are
 * there; a toast says what became of them.
 */
export async function addAiTasksToWorkstep(
  workspaceId: string | undefined,
  project: TargetProject | null,
  items: readonly ActionItem[],
): Promise<boolean> {
  const refuse = (reason: string) => {
    toast.error(reason)
    return false
  }
  if (!workspaceId) return refuse('No workspace selected')
  const { data } = await supabase.auth.getUser()
  if (!data.user) return refuse('Not signed in')
  if (!project) return refuse('Create a Workstep project first to add tasks')
  try {
    const count = await addItems(project.id, items)
    toast.success(`Added ${plural(count, 'task')} to Workstep`)
    return true
  } catch (error) {
    return refuse(`Couldn't add tasks: ${messageOf(error)}`)
  }
}
