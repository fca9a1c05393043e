import { useState } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { PageIcon } from './PageIcon.tsx'
import type { Page } from './pageTree.ts'

interface ChoosePageDialogProps {
  title: string
  /** Those that can be chosen. */
  pages: readonly Page[]
  onChoose: (page: Page) => void
  onClose: () => void
}

const most = 50

/** Asks for a page by its name; Enter takes the first. It is rendered while it is open. */
export function ChoosePageDialog({ title, pages, onChoose, onClose }: ChoosePageDialogProps) {
  const [search, setSearch] = useState('')
  const found = pages.filter((page) => matchesSearch(search, [page.title])).slice(0, most)
  return (
    <Dialog open onOpenChange={onClose} title={title} size="sm">
      <DialogBody className="pb-4">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: follows Enter in the field. */}
        <div
          onKeyDown={(event) => {
            const isTyping = event.target instanceof HTMLInputElement
            if (event.key === 'Enter' && isTyping && found[0]) onChoose(found[0])
          }}
        >
          <SearchField
            autoFocus
            value={search}
            onValueChange={setSearch}
            label="Search pages"
            className="w-full"
          />
        </div>
        <ul className="-mx-2 flex max-h-72 flex-col overflow-y-auto">
          {found.map((page) => (
            <li key={page.id}>
              <button
                type="button"
                onClick={() => onChoose(page)}
                className="flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent focus-visible:-outline-offset-2"
              >
                <PageIcon icon={page.icon} />
                <span className="truncate">{page.title || 'Untitled'}</span>
              </button>
            </li>
          ))}
        </ul>
        {found.length === 0 && <p className="text-muted-foreground">No page has this name.</p>}
      </DialogBody>
    </Dialog>
  )
}
