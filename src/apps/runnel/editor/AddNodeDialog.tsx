/*
 * Lets the user pick a kind of node from the catalogue, which is filtered by a search and laid out
 * under its categories. A click passes the kind's key to the caller, which creates the node. The
 * search text is the only state; what is found and how it is grouped are derived from it on each
 * render.
 */
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { nodeCatalogue, nodeCategories } from '../model/nodeCatalogue.ts'

interface AddNodeDialogProps {
  /**
   * Gets the type key from the catalogue, not the id of a node. The dialog doesn't close itself
   * after a pick, so whoever handles this decides whether it stays open.
   */
  onAddNode: (type: string) => void
  onClose: () => void
}

export function AddNodeDialog({ onAddNode, onClose }: AddNodeDialogProps) {
  const [search, setSearch] = useState('')
  const word = search.toLowerCase()
  // The line break between label and description keeps a match from running from the end of one
  // into the start of the other. An empty search matches everything, so the dialog opens with the
  // full catalogue.
  const found = nodeCatalogue.filter(({ label, description }) =>
    `${label}\n${description}`.toLowerCase().includes(word),
  )
  return (
    <Dialog open onOpenChange={onClose} title="🧩 Add Node">
      <DialogBody className="gap-3 pb-5">
        <SearchField
          autoFocus
          className="w-full"
          label="Search nodes..."
          value={search}
          onValueChange={setSearch}
        />
        {found.length === 0 && (
          <p className="py-4 text-center text-muted-foreground">No nodes match your search</p>
        )}
        {nodeCategories.map(({ key, label }) => {
          // Sections follow the order of nodeCategories. A node type whose category isn't listed
          // there would match the search and still not be drawn.
          const own = found.filter(({ category }) => category === key)
          // Drops the heading along with its empty list, so a narrow search leaves only the
          // categories that have hits.
          if (own.length === 0) return null
          return (
            <section key={key}>
              <h3 className="mb-1.5 text-muted-foreground text-xs">{label}</h3>
              <div className="grid grid-cols-2 gap-2">
                {own.map((type) => (
                  <button
                    key={type.type}
                    type="button"
                    onClick={() => onAddNode(type.type)}
                    className="flex items-center gap-2.5 rounded-md border p-2 text-left hover:bg-accent"
                  >
                    <span
                      aria-hidden
                      className={cn(
                        'flex size-8 shrink-0 items-center justify-center rounded-md',
                        type.bgColor,
                      )}
                    >
                      {type.icon}
                    </span>
                    <span className="min-w-0">
                      <span className="block truncate font-medium">{type.label}</span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {type.description}
                      </span>
                    </span>
                  </button>
                ))}
              </div>
            </section>
          )
        })}
      </DialogBody>
    </Dialog>
  )
}
