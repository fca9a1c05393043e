import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useMissingVariables } from './useMissingVariables.ts'

/** Before a document leaves the house: what is still to be filled in. */
export function MissingVariables({ onLeave }: { onLeave: () => void }) {
  const { names, openVariables } = useMissingVariables(onLeave)
  if (!names) return null
  return (
    <Notice
      tone="warning"
      title="Not filled in yet"
      actions={
        <Button size="sm" variant="outline" onClick={openVariables}>
          Fill in
        </Button>
      }
    >
      {names}
    </Notice>
  )
}
