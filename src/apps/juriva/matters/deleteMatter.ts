/*
 * Removes a matter once the user has confirmed it, and tells the caller how that went.
 */
import { confirm } from '#core/ui/confirm.tsx'
import { type Matter, matters } from '../records/matters.ts'

/** Asks first. Gives whether it is gone. */
export async function deleteMatter({ id, title }: Matter): Promise<boolean> {
  const agreed = await confirm({
    title: `Delete “${title}”?`,
    description:
      'Its papers, dates, notes and messages go with it. Conflicts and their waivers stay, and so do hours and invoices.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  // Awaited, so true is given only after the removal, and a rejected removal rejects this call
  // too.
  if (agreed) await matters.remove(id)
  return agreed
}
