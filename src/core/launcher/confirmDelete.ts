import { confirm } from '#core/ui/confirm.tsx'

export const confirmDelete = (kind: 'folder' | 'collection', name: string): Promise<boolean> =>
  confirm({
    title: `Delete “${name}”?`,
    description: 'Its apps stay in the launcher.',
    confirmLabel: `Delete ${kind}`,
    destructive: true,
  })
