import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { type RecordTable, suiteApps } from './suiteApps.ts'

export interface RecordLinkProps {
  id: string
  /** The company whose record it is, where the app keeps several apart. */
  companyId?: string
  children: ReactNode
}

const links = new Map<RecordTable, ComponentType<RecordLinkProps>>()

/** A link to a record of another app, which `links` in its `app.ts` offers; the words alone where it isn't there. */
export function RecordLink({ table, ...link }: RecordLinkProps & { table: RecordTable }) {
  const load = suiteApps().find((app) => app.links?.[table])?.links?.[table]
  if (!load) return link.children
  const Link = links.get(table) ?? lazy(load)
  links.set(table, Link)
  return (
    <Suspense fallback={link.children}>
      <Link {...link} />
    </Suspense>
  )
}
