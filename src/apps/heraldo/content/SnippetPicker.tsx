/*
 * Shows the saved snippets in a side sheet, with a search and a short first view, and hands the
 * pressed one to the caller as a block. The caller gets the type and content but no link to the
 * snippet, so what it does with the block is its own affair. After that the use is counted in the
 * database, which the caller does not wait for.
 */
import { Star } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { isObject, type JsonObject } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { type Snippet, snippets } from '../records/content.ts'

interface SnippetPickerProps {
  workspaceId: string
  onPick: (block: { type: string; content: JsonObject }) => void
  onClose: () => void
}

/**
 * How many snippets show before somebody asks for all of them.
 */
const few = 6

/** The saved blocks of the workspace; the one that is pressed goes into the email. */
export function SnippetPicker({ workspaceId, onPick, onClose }: SnippetPickerProps) {
  const { query } = snippets.useList(workspaceId)
  const [search, setSearch] = useState('')
  const [showsAll, setShowsAll] = useState(false)
  // Passes the block on first and counts second, so a slow count does not delay the email. It does
  // not close the sheet; that is left to the caller.
  const pick = (snippet: Snippet) => {
    // An object goes through unchanged. Anything else becomes a text block's content: "Hello"
    // turns into a text of "Hello", and null into an empty one.
    const content: unknown = snippet.content
    onPick({
      type: snippet.block_type,
      content: isObject(content) ? content : { text: String(content ?? '') },
    })
    // That it was counted matters less than that it is there.
    void write({
      run: () => callDatabase('heraldo_use_snippet', { p_id: snippet.id }),
      changes: ['heraldo_content_snippets'],
      failure: false,
    })
  }
  // The sheet is open for as long as it is rendered, so the caller closes it by no longer
  // rendering it.
  return (
    <Sheet open onOpenChange={onClose} title="Snippets">
      <DialogBody>
        <Input
          aria-label="Search snippets"
          placeholder="Search…"
          value={search}
          onValueChange={setSearch}
        />
        <QueryView query={query}>
          {(list) => {
            // Searches names and tags over the whole list before it is cut, so a match that stood
            // in tenth place is still found.
            const found = list.filter(({ name, tags }) => matchesSearch(search, [name, ...tags]))
            // With eight matches, six are shown and the button offers all eight. Once pressed, the
            // full view also holds for later searches, until the sheet is opened anew.
            const shown = showsAll ? found : found.slice(0, few)
            return (
              <>
                {found.length === 0 && (
                  <p className="py-6 text-center text-muted-foreground">
                    {search ? 'No matches' : 'No snippets saved yet'}
                  </p>
                )}
                <ul className="divide-y">
                  {shown.map((snippet) => (
                    <li key={snippet.id}>
                      <button
                        type="button"
                        className="flex w-full items-center gap-2 py-2 text-left hover:bg-muted"
                        onClick={() => pick(snippet)}
                      >
                        <span className="min-w-0 flex-1 truncate">{snippet.name}</span>
                        <Badge>{snippet.category}</Badge>
                        <span className="text-muted-foreground text-xs">{snippet.usage_count}</span>
                        {snippet.is_favorite && (
                          <Star aria-label="Favourite" className="size-3.5" />
                        )}
                      </button>
                    </li>
                  ))}
                </ul>
                {!showsAll && found.length > few && (
                  <Button variant="ghost" onClick={() => setShowsAll(true)}>
                    Show all {found.length} snippets
                  </Button>
                )}
              </>
            )
          }}
        </QueryView>
      </DialogBody>
    </Sheet>
  )
}
