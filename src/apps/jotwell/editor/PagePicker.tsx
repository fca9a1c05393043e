import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { ownLine } from '#core/richText/ownLine.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { PageIcon } from '../pages/PageIcon.tsx'
import type { Page } from '../pages/pageTree.ts'

interface PagePickerProps {
  editor: Editor
  /** Those that can be chosen. */
  pages: readonly Page[]
}

const most = 50

/** Asks which page a text should lead to, when the slash menu wants to know. */
export function PagePicker({ editor, pages }: PagePickerProps) {
  const [asked, setAsked] = useState<'pageLink' | 'pageMention'>()
  const [search, setSearch] = useState('')
  useEffect(() => {
    const ask = (type: 'pageLink' | 'pageMention') => {
      setSearch('')
      setAsked(type)
    }
    editor.on('choosePage', ask)
    return () => {
      editor.off('choosePage', ask)
    }
  }, [editor])

  const found = pages
    .filter(({ title }) => title.toLowerCase().includes(search.trim().toLowerCase()))
    .slice(0, most)
  const choose = (page: Page | undefined) => {
    if (!page || !asked) return
    setAsked(undefined)
    const node = { type: asked, attrs: { pageId: page.id } }
    // After the dialog has given the focus back.
    setTimeout(() => {
      const writing = editor.chain().focus()
      if (asked === 'pageMention') writing.insertContent([node, { type: 'text', text: ' ' }])
      else writing.command(ownLine).insertContent(node)
      writing.run()
    })
  }
  return (
    <Dialog
      open={asked !== undefined}
      onOpenChange={() => setAsked(undefined)}
      title={asked === 'pageLink' ? 'Link to a page' : 'Mention a page'}
      size="sm"
    >
      <DialogBody className="pb-4">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: follows Enter in the field. */}
        <div
          onKeyDown={(event) => {
            if (event.key === 'Enter' && event.target instanceof HTMLInputElement) choose(found[0])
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
                onClick={() => choose(page)}
                className="flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent"
              >
                <PageIcon icon={page.icon} />
                <span className="truncate">{page.title}</span>
              </button>
            </li>
          ))}
        </ul>
        {found.length === 0 && <p className="text-muted-foreground">No page has this name.</p>}
      </DialogBody>
    </Dialog>
  )
}
