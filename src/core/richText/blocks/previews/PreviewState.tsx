import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '#core/ui/Spinner.tsx'

export const PreviewWaiting = ({ children }: { children: ReactNode }) => (
  <p role="status" className="m-0! flex items-center gap-2 p-4 text-muted-foreground">
    <Spinner /> {children}
  </p>
)

export const PreviewFailure = ({ children }: { children: ReactNode }) => (
  <p role="alert" className="m-0! flex items-center gap-2 p-4 text-muted-foreground">
    <CircleAlert aria-hidden className="size-4 shrink-0 text-destructive" /> {children}
  </p>
)
