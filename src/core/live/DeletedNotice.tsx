import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'

interface DeletedNoticeProps {
  /** What was deleted: "task". */
  noun: string
  /** How long it can come back: "a day". */
  keptFor: string
  /** Missing for whoever may not. */
  onPutBack?: () => void
}

/** On a record that somebody deleted while it lay open: what is being written in it stays, and comes back with it. */
export function DeletedNotice({ noun, keptFor, onPutBack }: DeletedNoticeProps) {
  return (
    <Notice
      tone="warning"
      className="sticky top-0 z-10 shrink-0"
      title={`This ${noun} was deleted`}
      actions={
        onPutBack && (
          <Button size="sm" variant="outline" onClick={onPutBack}>
            Put it back
          </Button>
        )
      }
    >
      It is kept for {keptFor}, with what you write here.
    </Notice>
  )
}
