/*
 * Lays out one setting as a row, label and optional description on the left and the control beside
 * them, which wraps below where the width is short.
 */
import type { ReactNode } from 'react'

interface HelpdeskSettingRowProps {
  label: string
  description?: ReactNode
  /** The control. */
  children: ReactNode
}

export const HelpdeskSettingRow = ({ label, description, children }: HelpdeskSettingRowProps) => (
  <div className="flex flex-wrap items-center gap-x-6 gap-y-2 border-b py-3 last:border-b-0">
    <div className="min-w-0 flex-1 basis-60">
      <p className="font-medium">{label}</p>
      {description && <p className="text-muted-foreground">{description}</p>}
    </div>
    {children}
  </div>
)
