import type { ComponentType } from 'react'

/**
 * A page that opens by a link, without an account. Each app lists its own in a file `outside.ts`
 * beside its `app.ts`, or in the folder of a feature. Such a page is its visitor's first one, often on a phone: it uses
 * `core/outside/` and light pieces of the kit, never the backend's client, the query cache or charts.
 * The build reads these lists as text, to name each page's files in the document: `path` comes first.
 */
export interface OutsidePage {
  /** With the link's token: "/equity/:token". */
  path: string
  load: () => Promise<{ default: ComponentType }>
}
