import { TriangleAlert } from 'lucide-react'

/** Stands where a stored file has no address for this reader. */
export const MediaFailure = ({ what }: { what: string }) => (
  <div
    role="alert"
    className="flex items-center gap-2 rounded-lg border p-3 text-muted-foreground text-sm"
  >
    <TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />
    This {what} can’t be loaded right now.
  </div>
)
