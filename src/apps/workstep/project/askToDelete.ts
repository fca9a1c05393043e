/*
 * Settles whether a task is deleted; the deleting itself is the caller's.
 */
import { confirm } from '#core/ui/confirm.tsx'

export const askToDelete = ({ title }: { title: string }): Promise<boolean> =>
  confirm({ title: `Delete task "${title}"?`, confirmLabel: 'Delete', destructive: true })
