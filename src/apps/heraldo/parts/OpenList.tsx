/*
 * Lays out a list of cards with a button for a new item, and leaves the card and the dialog to the
 * caller. The create command opens the dialog, and the close function handed to the dialog shuts
 * it again.
 */
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { useMarketing } from './useMarketing.ts'

/**
 * Texts are built from noun, with an "s" for several: "form" gives "New form" and "No forms yet".
 * A word with another plural would come out wrong.
 */
interface OpenListProps<Item> {
  query: QueryState<readonly Item[]>
  /** "form", for one of them. */
  noun: string
  icon: LucideIcon
  /** What they are good for, while there is none. */
  hint: string
  card: (item: Item) => ReactNode
  /** The form for a new one. */
  dialog: (workspaceId: string, close: () => void) => ReactNode
  /** Below the list. */
  children?: ReactNode
}

/** The forms or pages that visitors see, each with what it brought. */
export function OpenList<Item extends { id: string }>(props: OpenListProps<Item>) {
  const { query, noun, icon, hint, card, dialog, children } = props
  const { workspaceId, canEdit } = useMarketing()
  // The dialog also needs a workspace id, so it stays away until there is one, and the caller's
  // dialog can count on a string.
  const [isNew, setNew] = useState(false)
  // The id carries the noun, as in "form.new", which keeps the commands of different lists apart.
  const create = {
    id: `${noun}.new`,
    label: `New ${noun}`,
    icon,
    available: canEdit,
    run: () => setNew(true),
  }
  useCommands([create])
  return (
    <Page>
      <Toolbar className="justify-end">
        <CommandButton command={create} variant="default" />
      </Toolbar>
      <QueryView
        query={query}
        failure={`The ${noun}s could not be loaded.`}
        empty={
          <EmptyState
            isSecondOffer
            icon={icon}
            title={`No ${noun}s yet`}
            description={hint}
            command={create}
          />
        }
      >
        {(rows) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-4">
            {rows.map((item) => (
              <li key={item.id}>{card(item)}</li>
            ))}
          </ul>
        )}
      </QueryView>
      {children}
      {isNew && workspaceId && dialog(workspaceId, () => setNew(false))}
    </Page>
  )
}
