/*
 * Asks before deleting an obligation and removes it only on a yes; otherwise nothing is changed.
 */
import { confirm } from '#core/ui/confirm.tsx'
import { obligations } from './obligations.ts'

export async function deleteObligation({ id, title }: { id: string; title: string }) {
  const agreed = await confirm({
    title: `Delete “${title}”?`,
    description: 'The contract’s log keeps that it was there.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  if (agreed) await obligations.remove(id)
}
