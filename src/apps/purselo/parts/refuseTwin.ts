import { confirm } from '#core/ui/confirm.tsx'

/** Two partners note the same company after one call: what is here already is added again only by whoever means another one. */
export async function refuseTwin(known: string | undefined, show: () => void): Promise<void> {
  if (!known) return
  const isAnother = await confirm({
    title: `${known} is here already`,
    description: 'Add it only if you mean another one.',
    confirmLabel: 'Add another',
    instead: { label: 'Open it', run: show },
  })
  if (!isAnother) throw new Error(`${known} is here already.`)
}
