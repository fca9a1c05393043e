import { confirm } from '#core/ui/confirm.tsx'

/** Two partners note the same company after one call. True where there is no such record, or another one is meant. */
export const addsAnother = async (known: string | undefined, show: () => void): Promise<boolean> =>
  !known ||
  confirm({
    title: `${known} is here already`,
    description: 'Add it only if you mean another one.',
    confirmLabel: 'Add another',
    instead: { label: 'Open it', run: show },
  })
