import type { ReactNode } from 'react'

/** Above a group of rows, with what it comes to at the right. */
export const GroupHeading = ({ children, aside }: { children: ReactNode; aside?: ReactNode }) => (
  <div className="flex items-center justify-between gap-4">
    <h2 className="font-medium">{children}</h2>
    {aside && <div className="text-muted-foreground text-xs tabular-nums">{aside}</div>}
  </div>
)
