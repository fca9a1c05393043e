import type { ReactNode } from 'react'

interface AccountPanelProps {
  title: string
  description: string
  /** Beside the heading. */
  action?: ReactNode
  children: ReactNode
}

/** The heading that all panels of the account share. */
export function AccountPanel({ title, description, action, children }: AccountPanelProps) {
  return (
    <section className="max-w-2xl">
      <div className="mb-5 flex items-start justify-between gap-4">
        <div>
          <h2 className="font-semibold text-lg">{title}</h2>
          <p className="text-muted-foreground">{description}</p>
        </div>
        {action}
      </div>
      {children}
    </section>
  )
}
