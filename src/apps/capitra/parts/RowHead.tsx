import type { ReactNode } from 'react'

interface RowHeadProps {
  /** Before the words, such as an icon or a score. */
  lead?: ReactNode
  title: ReactNode
  detail?: ReactNode
  /** Marks and figures at the end. On a phone they stand below the words. */
  children?: ReactNode
}

/** The line by which a row is known while it is closed. */
export const RowHead = ({ lead, title, detail, children }: RowHeadProps) => (
  <span className="flex items-center gap-3 py-1">
    {lead}
    <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3 gap-y-1">
      <span className="min-w-48 flex-1">
        <span className="block truncate">{title}</span>
        {detail && (
          <span className="block truncate font-normal text-muted-foreground text-xs">{detail}</span>
        )}
      </span>
      {children && (
        <span className="flex min-w-0 flex-wrap items-center gap-x-3 gap-y-1">{children}</span>
      )}
    </span>
  </span>
)
