import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'

/** Settings that belong together, one below the other. */
export function SettingList({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className={title && 'not-first:mt-6'}>
      {title && <h3 className="mb-2 font-medium">{title}</h3>}
      <Card className="divide-y p-0 *:px-4 *:py-3 [&>label]:w-full">{children}</Card>
    </section>
  )
}
