import { confirm } from '#core/ui/confirm.tsx'

/** Asked before something goes for good, with what is lost along with it. */
export const confirmDelete = (name: string, loss?: string): Promise<boolean> =>
  confirm({
    title: `Delete “${name}”?`,
    description: loss,
    confirmLabel: 'Delete',
    destructive: true,
  })
