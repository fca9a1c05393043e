import { Button } from '#core/ui/Button.tsx'

interface PanelFooterProps {
  isDirty: boolean
  onDiscard: () => void
  onSave: () => unknown
}

/** Saves or drops what was edited in a panel. */
export function PanelFooter({ isDirty, onDiscard, onSave }: PanelFooterProps) {
  return (
    <div className="mt-3 flex justify-end gap-2">
      {isDirty && (
        <Button variant="ghost" size="sm" onClick={onDiscard}>
          Discard
        </Button>
      )}
      <Button size="sm" disabled={!isDirty} onClick={onSave}>
        Save
      </Button>
    </div>
  )
}
